import type { Held } from '../entity';
import { invalid } from '../refusal';
import { type ContentKind, homeId, isContent, mayMove } from '../rights';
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

/** Somebody may add to a branch without knowing yet that it has gone to another map: the new one follows it there. */
function isParentThatLeft(work: Work, child: Held, parent: Held): boolean {
  if (child.kind !== 'PAPER_ITEM' || parent.kind !== 'PAPER_ITEM') return false;
  const { _id, deleted, paperId } = parent.entity;
  return _id === child.entity.parentId && !deleted && mayMove(work, child.entity, paperId, work.actor.userId);
}
