import { limits } from '../../../shared/protocol/limits';
import type { Held } from '../entity';
import { invalid, Refusal } from '../refusal';
import { type ContentKind, homeId, isContent, mayMove } from '../rights';
import { isInTree, placeOf } from '../rules/trees';
import type { Work } from '../work';

/** The others of its kind that the entity hangs on. */
function referencesOf({ kind, entity }: Held<ContentKind>): (string | null)[] {
  if (kind === 'PAPER_ITEM') return [entity.parentId, entity.sourceId, entity.targetId, ...entity.categoryMembers];
  return kind === 'GROUP' || kind === 'PROJECT_BOARD_ITEM' ? [entity.parentId] : [];
}

/**
 * Refuses new references to what stands on another board. One to an id that nobody has yet passes: a batch may name a
 * holder before it makes it. So whatever follows references keeps to its board as well.
 */
export function requireReferences(work: Work, before: Held<ContentKind> | undefined, after: Held<ContentKind>): void {
  const old = new Set(before && referencesOf(before));
  const [, boardId] = homeId(after);
  for (const id of referencesOf(after)) {
    const other = old.has(id) ? undefined : work.get(id);
    if (!other || (isContent(other) && homeId(other)[1] === boardId)) continue;
    if (!isParentThatLeft(work, after, other)) throw invalid('reference to another board');
  }
}

/** Two people can move things into each other: the later move does not take place. */
export function requireNoRing(work: Work, before: Held<ContentKind>, after: Held<ContentKind>): void {
  if (!isInTree(before) || !isInTree(after) || before.entity.parentId === after.entity.parentId) return;
  const { isRing, passed } = placeOf(work, after);
  // Moved onto what hung on it and is deleted, it stays where it is, as with any move that a deletion has overtaken.
  if (isRing) throw passed.length ? new Refusal(404, 'DELETED') : new Refusal(409, 'MOVED_MEANWHILE');
}

/** Counted with what hangs below. Who moves something up, out of a tree that is too deep already, may do so. */
export function requireRoomBelow(work: Work, before: Held<ContentKind> | undefined, after: Held<ContentKind>): void {
  if (!isInTree(after) || (before && isInTree(before) && before.entity.parentId === after.entity.parentId)) return;
  const parentOf = (id: string): string | null => {
    const other = work.get(id);
    return other && isInTree(other) ? other.entity.parentId : null;
  };
  const countAbove = (one: Held): number => {
    let count = 0;
    for (let id = isInTree(one) ? one.entity.parentId : null; id && count <= limits.levels; id = parentOf(id)) count++;
    return count;
  };
  const above = countAbove(after);
  let levels = above;
  for (let ids = [after.entity._id]; ids.length && levels <= limits.levels; levels++) {
    ids = work.storage.findIds({ name: `${after.kind}.parentId`, value: ids });
  }
  if (levels > limits.levels && !(before && countAbove(before) > above)) throw new Refusal(413, 'TOO_DEEP');
}

/** Somebody may add to a branch without knowing yet that it has gone to another map: the new one follows it there. */
function isParentThatLeft(work: Work, child: Held, parent: Held): boolean {
  if (child.kind !== 'PAPER_ITEM' || parent.kind !== 'PAPER_ITEM') return false;
  const { _id, deleted, paperId } = parent.entity;
  return _id === child.entity.parentId && !deleted && mayMove(work, child, paperId, work.actor.userId);
}
