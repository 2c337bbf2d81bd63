import { archiveStamps, patchesInArchivedCategory } from '../../../shared/derive/archive';
import { updatePatch } from '../../../shared/derive/change';
import { handedDownArchive, handedDownStyle } from '../../../shared/derive/group';
import { placeAfter } from '../../../shared/derive/list_position';
import { changesAfterDeletion, changesAfterMove, type PaperItemSource } from '../../../shared/derive/paper_item';
import { changesAfterElementDeletion, changesAfterElementMove } from '../../../shared/derive/project_board_item';
import { type Entity, held } from '../entity';
import { groupHappenings, writeFeed } from '../feed';
import { notifyOfItemComments } from '../notify_comments';
import { mayMove } from '../rights';
import { categoryOn } from '../sight';
import type { ChangeOptions, Work } from '../work';
import { bringBack, keepInSight, takeAlong } from './trees';

/** A category hands its style and its place in the archive down to those below it, level by level, and takes its tasks there. */
export function afterGroup(work: Work, before: Entity<'GROUP'> | undefined, after: Entity<'GROUP'>): void {
  writeFeed(work, null, after.projectId, groupHappenings(before, after));
  if (!before) {
    // Whoever made it may not hold the other categories, and without a place nothing could be put behind it.
    if (after.projectId && !Number.isFinite(after.listPosition)) {
      const count = work.storage.countEntities({ name: 'GROUP.projectId', value: after.projectId });
      const patches = [updatePatch('listPosition', placeAfter(count, after._id))];
      work.update('GROUP', after._id, patches, { isWhole: true });
    }
    followArchived(work, after);
    return;
  }
  const children = (): Entity<'GROUP'>[] =>
    work.linked('GROUP.parentId', after._id).filter(({ projectId }) => projectId === after.projectId);
  if (before.style !== after.style) {
    work.apply(children().map(({ _id }) => ({ type: 'GROUP', id: _id, patches: handedDownStyle(after) })));
  }
  const isElsewhere = before.parentId !== after.parentId || before.archived !== after.archived;
  if ((isElsewhere && followArchived(work, after)) || before.archived === after.archived) return;
  // A category below another has its stamps from there.
  const isHandedDown = after.archivedAt !== before.archivedAt;
  const stamped = isHandedDown
    ? after
    : work.update('GROUP', after._id, archiveStamps(after.archived, work.actor), { isWhole: true });
  work.apply(children().map(({ _id }) => ({ type: 'GROUP', id: _id, patches: handedDownArchive(stamped) })));
  if (!stamped.archived || !stamped.projectId) return;
  const tasks = work
    .linked('TASK.projectId', stamped.projectId, { to: '', holding: stamped._id })
    .filter(({ groupId }) => groupId === stamped._id);
  for (const { _id } of tasks) followCategory(work, _id);
}

/** A category below an archived one is in the archive with it. Answers whether it had to go there. */
export function followArchived(
  work: Work,
  { _id, archived, ...group }: Entity<'GROUP'>,
  options?: ChangeOptions,
): boolean {
  const met = new Set([_id]);
  let above = archived ? undefined : categoryOn(work, group.projectId, group.parentId);
  while (above && !above.archived && !met.has(above._id)) {
    met.add(above._id);
    above = categoryOn(work, above.projectId, above.parentId);
  }
  if (!above?.archived) return false;
  work.update('GROUP', _id, handedDownArchive(above), options);
  return true;
}

/**
 * One person may file a task while another moves it to a different board, where no category would show it, or while the category
 * is deleted.
 */
export function followCategory(work: Work, taskId: string, before?: Entity<'TASK'>): void {
  const { projectId, groupId, status } = work.require('TASK', taskId);
  const group = work.find('GROUP', groupId);
  if (!group) return;
  const { archived, archivedAt, archivedBy } = group;
  const acting = { userId: archivedBy ?? work.actor.userId, now: archivedAt ?? work.actor.now };
  const patches =
    group.projectId !== projectId
      ? [updatePatch('groupId', null)]
      : archived
        ? patchesInArchivedCategory(before, status, acting)
        : [];
  if (patches.length) work.update('TASK', taskId, patches, { isWhole: true });
}

/** The items of one map. Those of others may name them too, but nothing that happens here reaches there. */
export function paperItemsOf(work: Work, paperId: string): PaperItemSource {
  const here = (items: Entity<'PAPER_ITEM'>[]): Entity<'PAPER_ITEM'>[] =>
    items.filter((item) => item.paperId === paperId);
  return {
    childrenOf: (id) => here(work.linked('PAPER_ITEM.parentId', id)),
    relationshipsOf: (id) => here(work.linked('PAPER_ITEM.end', id)),
    categoriesOf: (id) => here(work.linked('PAPER_ITEM.categoryMember', id)),
  };
}

export function afterPaperItem(
  work: Work,
  before: Entity<'PAPER_ITEM'> | undefined,
  after: Entity<'PAPER_ITEM'>,
): void {
  if (before) {
    notifyOfItemComments(work, held('PAPER_ITEM', after), before);
    if (after.deleted && !before.deleted) {
      takeAlong(work, after._id, changesAfterDeletion(after._id, paperItemsOf(work, before.paperId)));
    }
    if (after.paperId !== before.paperId) {
      work.apply(changesAfterMove(after._id, after.paperId, paperItemsOf(work, before.paperId)), { isWhole: true });
    }
  }
  followParent(work, before, after);
  keepInSight(work, held('PAPER_ITEM', after), before);
  if (before?.deleted && !after.deleted) bringBack(work, after._id);
}

/**
 * A branch can go to another map while those below it are deleted, or while somebody who doesn't know of it yet puts new ones
 * there: they go where it is as soon as they come, or no map would show them.
 */
function followParent(work: Work, before: Entity<'PAPER_ITEM'> | undefined, after: Entity<'PAPER_ITEM'>): void {
  const { _id, deleted, parentId, paperId } = after;
  const comes = !deleted && (!before || before.deleted || before.parentId !== parentId);
  const home = comes ? work.find('PAPER_ITEM', parentId)?.paperId : undefined;
  if (home && home !== paperId && mayMove(work, held('PAPER_ITEM', after), home, work.actor.userId)) {
    work.update('PAPER_ITEM', _id, [updatePatch('paperId', home)]);
  }
}

export function afterElement(
  work: Work,
  before: Entity<'PROJECT_BOARD_ITEM'> | undefined,
  after: Entity<'PROJECT_BOARD_ITEM'>,
): void {
  const { _id, deleted, projectBoardId } = after;
  if (before) {
    const childrenOf = (id: string): Entity<'PROJECT_BOARD_ITEM'>[] =>
      work.linked('PROJECT_BOARD_ITEM.parentId', id).filter((child) => child.projectBoardId === before.projectBoardId);
    notifyOfItemComments(work, held('PROJECT_BOARD_ITEM', after), before);
    if (deleted && !before.deleted) takeAlong(work, _id, changesAfterElementDeletion(_id, childrenOf));
    if (projectBoardId !== before.projectBoardId) {
      work.apply(changesAfterElementMove(_id, projectBoardId, childrenOf), { isWhole: true });
    }
  }
  keepInSight(work, held('PROJECT_BOARD_ITEM', after), before);
  if (before?.deleted && !deleted) bringBack(work, _id);
}
