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
import { missingIn } from '../../../shared/missing_in';
import type { BoardMember } from '../../../shared/protocol/fields/entries';
import type { ProjectPermissionGroup } from '../../../shared/protocol/fields/project';
import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityKind } from '../../../shared/protocol/kinds';
import { type BoardKind, type Entity, type Held, held, isBoard, type Step } from '../entity';
import { projectHappenings, writeFeed } from '../feed';
import { lostByLimiting } from '../limited_sight';
import { notifyOfBoard } from '../notify';
import { homeOf, isContent } from '../rights';
import { isMember, limitedMembers, memberIds, seesAssignedOnly, sightOf } from '../sight';
import type { Work } from '../work';

type Member = Readonly<BoardMember<ProjectPermissionGroup>>;

export function afterBoard(work: Work, step: Step<BoardKind>): void {
  const { kind, before, after } = step;
  if (kind === 'PROJECT') writeFeed(work, null, after._id, projectHappenings(work, step.before, step.after));
  if (!before) return;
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
  tellAddresses(work, board, added);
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

/** A visitor who becomes a member holds the others without their addresses so far. */
function tellAddresses(work: Work, { entity }: Held<BoardKind>, added: readonly string[]): void {
  if (!added.length) return;
  const visitors = work.linked('USER.publicBoard', entity._id).flatMap(({ _id }) => (added.includes(_id) ? _id : []));
  for (const id of visitors.length ? memberIds(entity) : []) {
    const patches = [updatePatch('email', work.find('USER', id)?.email ?? '')];
    work.tell(
      visitors.filter((userId) => userId !== id),
      'UPDATE_ENTITY',
      { type: 'USER', id, patches },
    );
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
function afterBoardDeletion(work: Work, { kind, after }: Step<BoardKind>, folderIds: string[]): void {
  const id = after._id;
  const projects = kind === 'PAPER' ? work.linked('PROJECT.parentBoardId', id) : [];
  // Branches may show tasks of any board: those tasks stay, without a board. The branches of a deleted map show nothing.
  const isShown = ({ _id }: Entity<'TASK'>): boolean =>
    work.linked('PAPER_ITEM.linked', _id).some(({ paperId }) => work.find('PAPER', paperId));
  const tasks = kind === 'PROJECT' ? work.linked('TASK.projectId', id).filter(isShown) : [];
  const apart: TakenApart = {
    folderIds,
    projectIds: projects.map(({ _id }) => _id),
    tasks: tasks.map(({ _id, groupId }) => ({ id: _id, groupId })),
  };
  work.storage.writeRecord('deleted-board', id, JSON.stringify(apart));
  for (const projectId of apart.projectIds) work.update('PROJECT', projectId, [updatePatch('deleted', true)]);
  const patches = [updatePatch('projectId', null), updatePatch('groupId', null)];
  work.apply(tasks.map((task) => ({ type: 'TASK', id: task._id, patches })));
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
