import { archiveStamps } from '../../../shared/derive/archive';
import {
  lastUpdatedStamps,
  linkedProjectChange,
  taskPositionPatches,
  visibilityAfterArchive,
} from '../../../shared/derive/board';
import { updatePatch } from '../../../shared/derive/change';
import { unfilePatches } from '../../../shared/derive/folder';
import { tasksAfterMembersChange } from '../../../shared/derive/project_members';
import { keepersOf } from '../../../shared/derive/task_people';
import { missingIn } from '../../../shared/missing_in';
import type { BoardMember } from '../../../shared/protocol/fields/entries';
import type { ProjectPermissionGroup } from '../../../shared/protocol/fields/project';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityKind } from '../../../shared/protocol/kinds';
import { type BoardKind, type Entity, type Held, held, isBoard, type Step } from '../entity';
import { projectHappenings, writeFeed } from '../feed';
import { noteOnBoard } from '../former';
import { lostByLimiting } from '../limited_sight';
import { notifyOfBoard } from '../notify';
import { introduce, tellGivenNames } from '../people';
import { acquaintingPatches } from '../presented';
import { homeOf, isContent } from '../rights';
import {
  isMember,
  limitedMembers,
  memberIds,
  readersOf,
  readersOfBoard,
  readersOnBoard,
  seesAssignedOnly,
  sightOf,
} from '../sight';
import type { Work } from '../work';

type Member = Readonly<BoardMember<ProjectPermissionGroup>>;

export function afterBoard(work: Work, step: Step<BoardKind>): void {
  const { kind, before, after } = step;
  if (kind === 'PROJECT') writeFeed(work, null, after._id, projectHappenings(work, step.before, step.after));
  tellGivenNames(work, before, after);
  if (!before) return;
  for (const userId of missingIn(memberIds(after), memberIds(before))) noteOnBoard(work, after._id, userId);
  tellMembers(work, held<BoardKind>(kind, after), before);
  tellEvents(work, held<BoardKind>(kind, after), before);
  const folderIds = unfileWhereHidden(work, held<BoardKind>(kind, after), before);
  if (after.deleted) {
    if (!before.deleted) afterBoardDeletion(work, step, folderIds);
    return;
  }
  if (before.deleted) afterBoardReturn(work, held<BoardKind>(kind, after));
  // A linked task board has its stamps from its map.
  if (after.archived !== before.archived && after.archivedAt === before.archivedAt) {
    work.update(kind, after._id, archiveStamps(after.archived, work.actor), { isWhole: true });
  }
  if (step.kind === 'PROJECT' && step.before) afterProject(work, step.before, step.after);
  if (kind === 'PAPER') afterPaper(work, before, step.after);
}

/** Who came, went or got another role is told; the members of a map's task board hear it of the map. */
function tellMembers(work: Work, board: Held<BoardKind>, before: Step<BoardKind>['after']): void {
  const { members } = board.entity;
  if (members === before.members || (board.kind === 'PROJECT' && board.entity.parentBoardId)) return;
  const old = new Map(before.members.map((member) => [member.userId, member.permissionGroup]));
  const added = members.filter(({ userId }) => !old.has(userId)).map(({ userId }) => userId);
  introduceMembers(work, board, added);
  notifyOfBoard(work, board, added, 'MEMBER_ADDED');
  const left = missingIn(memberIds(board.entity), memberIds(before));
  notifyOfBoard(work, board, left, 'MEMBER_REMOVED');
  for (const { userId, permissionGroup } of members) {
    const former = old.get(userId);
    if (former && former !== permissionGroup) {
      notifyOfBoard(work, board, [userId], 'MEMBER_PERMISSION_GROUP_UPDATED', { permissionGroup });
    }
  }
}

/** A visitor who becomes a member and the others hold each other as strangers so far. Those who stay visitors see who is new. */
function introduceMembers(work: Work, { entity }: Held<BoardKind>, added: readonly string[]): void {
  const visitors = added.length ? work.linkedIds('USER.publicBoard', entity._id) : [];
  if (!visitors.length) return;
  const members = memberIds(entity);
  const joining = visitors.filter((id) => added.includes(id));
  for (const id of joining.length ? members : []) {
    const user = work.find('USER', id);
    const others = (joining.includes(id) ? members : joining).filter((userId) => userId !== id);
    if (user) work.tell(others, 'UPDATE_ENTITY', { type: 'USER', id, patches: acquaintingPatches(user) });
  }
  for (const id of added) {
    const user = work.find('USER', id);
    if (user) introduce(work, user, readersOfBoard(work, entity));
  }
}

/** What has happened to the board as a whole; of a map's task board only what does not come with the map. */
function tellEvents(work: Work, board: Held<BoardKind>, before: Step<BoardKind>['after']): void {
  const { name, archived, deleted, visibility } = board.entity;
  const members = memberIds(board.entity);
  if (visibility !== before.visibility) notifyOfBoard(work, board, members, 'VISIBILITY_UPDATED');
  if (board.kind === 'PROJECT' && board.entity.parentBoardId) return;
  if (name !== before.name) notifyOfBoard(work, board, members, 'NAME_UPDATED', { oldName: before.name });
  if (archived !== before.archived) notifyOfBoard(work, board, members, archived ? 'ARCHIVED' : 'UNARCHIVED');
  if (deleted !== before.deleted) notifyOfBoard(work, board, members, deleted ? 'DELETED' : 'UNDELETED');
}

/** Whoever no longer sees the board has it in no folder either. Answers the folders in which it was. */
function unfileWhereHidden(work: Work, board: Held<BoardKind>, before: Step<BoardKind>['after']): string[] {
  const { _id: entityId, members, visibility, deleted } = board.entity;
  if (members === before.members && visibility === before.visibility && deleted === before.deleted) return [];
  const left = new Set(missingIn(memberIds(board.entity), memberIds(before)));
  const isHidden = ({ createdBy = '' }: Entity<'FOLDER'>): boolean =>
    left.has(createdBy) || sightOf(work, board, createdBy) === 'no';
  const folders = work.linked('FOLDER.document', entityId).filter(isHidden);
  work.apply(
    folders.map((folder) => ({
      type: 'FOLDER',
      id: folder._id,
      patches: unfilePatches(folder, { entityType: board.kind, entityId }),
    })),
  );
  return folders.map(({ _id }) => _id);
}

/** What the deletion of a board takes apart: no link leads to what is deleted. */
interface TakenApart {
  folderIds: string[];
  /** The task board that goes with its map. */
  projectIds: string[];
  /** Those that stay without the board. */
  tasks: { id: string; groupId: string | null }[];
}

/** What stands on a deleted board is out of sight with it, and back when the deletion is undone. */
function afterBoardDeletion(work: Work, step: Step<BoardKind>, folderIds: string[]): void {
  const id = step.after._id;
  const projects = step.kind === 'PAPER' ? work.linked('PROJECT.parentBoardId', id) : [];
  const board = step.kind === 'PROJECT' ? step.after : undefined;
  const tasks = board ? shownOnMaps(work, board) : [];
  const apart: TakenApart = {
    folderIds,
    projectIds: projects.map(({ _id }) => _id),
    tasks: tasks.map(({ _id, groupId }) => ({ id: _id, groupId })),
  };
  work.storage.writeRecord('deleted-board', id, JSON.stringify(apart));
  for (const projectId of apart.projectIds) work.update('PROJECT', projectId, [updatePatch('deleted', true)]);
  if (board) for (const task of tasks) takeOffDeleted(work, task, board);
}

/**
 * Branches may show tasks of any board: those tasks stay, without a board. But only on the maps of its members: anybody can make a
 * branch that names a task. The branches of a deleted map show nothing.
 */
function shownOnMaps(work: Work, board: Entity<'PROJECT'>): Entity<'TASK'>[] {
  const members = new Set(memberIds(board));
  const maps = new Map<string, boolean>();
  const isMembers = (paperId: string): boolean => {
    const paper = maps.has(paperId) ? undefined : work.find('PAPER', paperId);
    if (!maps.has(paperId)) maps.set(paperId, !!paper && readersOfBoard(work, paper).some((id) => members.has(id)));
    return maps.get(paperId) ?? false;
  };
  return work
    .linked('TASK.projectId', board._id)
    .filter(({ _id }) => work.linked('PAPER_ITEM.linked', _id).some(({ paperId }) => isMembers(paperId)));
}

/** Those who see the branch still hold the task: whose it isn't any more is told so. */
function takeOffDeleted(work: Work, task: Entity<'TASK'>, board: Entity<'PROJECT'>): void {
  const { _id: id } = task;
  const saw = readersOnBoard(work, task, board);
  const keepers = keepersOf(task, saw, work.actor.userId);
  const patches = [updatePatch('projectId', null), updatePatch('groupId', null), updatePatch('keepers', keepers)];
  const after = work.update('TASK', id, patches);
  const seeing = new Set(readersOf(work, held('TASK', after)));
  const lost = saw.filter((userId) => !seeing.has(userId));
  work.tell(lost, 'DELETE_ENTITY', { type: 'TASK', id, version: after.version });
}

function afterBoardReturn(work: Work, board: Held<BoardKind>): void {
  const { _id: id } = board.entity;
  const text = work.readRecord('deleted-board', id);
  if (text === undefined) return;
  work.storage.writeRecord('deleted-board', id, undefined);
  const { folderIds, projectIds, tasks } = JSON.parse(text) as TakenApart;
  const filed = { entityType: board.kind, entityId: id };
  const patches = new PatchBuilder().add('documents', filed, filed).getPatches();
  const seeing = folderIds.filter((folderId) => {
    const owner = work.find('FOLDER', folderId)?.createdBy;
    return owner !== undefined && sightOf(work, board, owner) !== 'no';
  });
  work.apply(seeing.map((folderId) => ({ type: 'FOLDER', id: folderId, patches })));
  for (const projectId of projectIds) work.update('PROJECT', projectId, [updatePatch('deleted', false)]);
  // What has found another board meanwhile stays there.
  const waiting = tasks.filter((task) => work.find('TASK', task.id)?.projectId === null);
  work.apply(
    waiting.map(({ id: taskId, groupId }) => ({
      type: 'TASK',
      id: taskId,
      patches: [updatePatch('projectId', id), updatePatch('groupId', groupId)],
    })),
  );
}

function afterProject(work: Work, before: Entity<'PROJECT'>, after: Entity<'PROJECT'>): void {
  for (const userId of limitedMembers(after)) {
    if (isMember(before, userId) && !seesAssignedOnly(before, userId)) {
      work.hide(lostByLimiting(work, after._id, userId), userId);
    }
  }
  const roles = new Map(after.members.map(({ userId, permissionGroup }) => [userId, permissionGroup]));
  const changed = before.members.filter(({ userId, permissionGroup }) => roles.get(userId) !== permissionGroup);
  // Mostly it is one person, whose tasks are few among all.
  const holding = changed.length === 1 && changed[0] ? { holding: changed[0].userId } : {};
  const tasks = (): Entity<'TASK'>[] => work.linked('TASK.projectId', after._id, holding);
  work.apply(tasksAfterMembersChange(before, after, tasks), { isWhole: true });
}

function afterPaper(work: Work, before: Step<BoardKind>['after'], given: Entity<'PAPER'>): void {
  if (given.archived !== before.archived) {
    const patches = visibilityAfterArchive(given.archived);
    work.apply([{ type: 'PAPER', id: given._id, patches }], { isWhole: true });
  }
  const after = work.require('PAPER', given._id);
  const hadList = 'taskBarV2' in before && before.taskBarV2;
  if (after.taskBarV2 && !hadList) {
    work.apply(
      work.linked('PAPER_ITEM.paperId', after._id).map((item) => ({
        type: 'PAPER_ITEM',
        id: item._id,
        patches: taskPositionPatches(item.linkedEntities),
      })),
      { isWhole: true },
    );
  }
  for (const project of work.linked('PROJECT.parentBoardId', after._id)) {
    if (after.archived !== before.archived) work.apply([linkedProjectChange(after, 'archived', project._id)]);
    if (after.name !== before.name) work.apply([linkedProjectChange(after, 'name', project._id)]);
    const patches = memberPatches(project.members, after.members);
    if (patches.length) work.update('PROJECT', project._id, patches);
  }
}

/** The changes that give one board the members of another. */
function memberPatches(held: readonly Member[], wanted: readonly Member[]): Patch[] {
  const builder = new PatchBuilder();
  for (const userId of missingIn(memberIds({ members: wanted }), memberIds({ members: held }))) {
    builder.removeByObject('members', { userId });
  }
  const formerOf = new Map(held.map((entry) => [entry.userId, entry]));
  for (const member of wanted) {
    const { userId, permissionGroup } = member;
    const former = formerOf.get(userId);
    if (!former) builder.add('members', member, { userId });
    else if (former.permissionGroup !== permissionGroup) {
      builder.updateByObject('members', { userId }, 'permissionGroup', permissionGroup);
    }
  }
  return builder.getPatches();
}

function boardOf(work: Work, { kind, after }: Step): Held<BoardKind | 'FOLDER'> | undefined {
  const one = held<EntityKind>(kind, after);
  if (one.kind === 'FOLDER' || isBoard(one)) {
    // A rule may have changed the board since.
    const board = work.find(one.kind, after._id);
    return board && held<BoardKind | 'FOLDER'>(one.kind, board);
  }
  return isContent(one) ? homeOf(work, one) : undefined;
}

/** Notes who changed something in a board or folder last, without a new version. */
export function stampBoard(work: Work, step: Step): void {
  const board = boardOf(work, step);
  if (!board) return;
  const patches = lastUpdatedStamps(board.entity, work.actor);
  if (patches.length) work.update(board.kind, board.entity._id, patches, { isVersioned: false, isWhole: true });
}
