import { isEqual, isRecord } from '../../shared/json';
import { updatePatch } from '../../shared/derive/change';
import { boardPermissions, folderPermissions, taskPermissions } from '../../shared/derive/permissions';
import { lookupPermission } from '../../shared/permissions';
import type { EntityKind } from '../../shared/protocol/kinds';
import { matches, type Patch } from '../../shared/protocol/patch';
import type { PermissionMap, PermissionResult } from '../../shared/protocol/permissions';
import type { Right, RightOn } from '../../shared/protocol/rights';
import { type Board, type BoardKind, type Entity, type Held, held, isBoard } from './entity';
import { denied, invalid, notFound, Refusal } from './refusal';
import { isMember, type Lookup, ownerOf, sightOf } from './sight';

/** The words under which a kind stands in permission paths. */
const words = {
  PROJECT: 'project',
  PAPER: 'paper',
  PROJECT_BOARD: 'projectBoard',
  TASK: 'task',
  GROUP: 'group',
  DEPENDENCY: 'dependency',
  PAPER_ITEM: 'paperItem',
  PROJECT_BOARD_ITEM: 'projectBoardItem',
} as const;

/** The rights map that goes out with the entity; none for what its board decides over. */
export function permissionsFor(one: Held, userId: string): PermissionMap | undefined {
  if (isBoard(one)) return boardPermissions(one.kind, one.entity, userId);
  if (one.kind === 'FOLDER') return folderPermissions();
  return one.kind === 'TASK' && !one.entity.projectId ? taskPermissions(one.entity.assigned, userId) : undefined;
}

/** "/members/_p0" that adds becomes "members/add": the form in which rights name a change. */
export function changePath({ op, path, _p0 }: Patch): string {
  const [, ...segments] = path.split('/');
  const named = segments.flatMap((segment) => {
    if (!segment.startsWith('_p')) return segment;
    if (op === 'ADD') return 'add';
    if (op === 'REMOVE') return 'remove';
    return _p0?.matchObject ? 'update' : [];
  });
  return named.join('/');
}

interface Listed {
  userId?: unknown;
  addedBy?: unknown;
}

/** The elements of the list that a patch picks or adds. */
export function concerned(entity: Entity, { op, path, value, _p0 }: Patch): Listed[] {
  const list: unknown = Reflect.get(entity, path.split('/')[1] ?? '');
  const elements: unknown[] = Array.isArray(list) ? list : [];
  const { matchObject } = _p0 ?? {};
  const picked = matchObject ? elements.filter((element) => matches(element, matchObject)) : [];
  return [...picked, ...(op === 'ADD' ? [value] : [])].filter(isRecord);
}

function isAllowed({ value }: PermissionResult, entity: Entity, userId: string, patch?: Patch): boolean {
  switch (value) {
    case 'YES':
      return true;
    case 'NO':
      return false;
    case 'CREATED_BY':
      return 'createdBy' in entity && entity.createdBy === userId;
    case 'ADDED_BY':
      return !!patch && concerned(entity, patch).every(({ addedBy }) => addedBy === userId);
    case 'LOGGED_IN_USER': {
      if (!patch) return false;
      const entries = concerned(entity, patch);
      if (entries.length === 0) return (patch.op === 'REMOVE' ? patch._p0?.matchValue : patch.value) === userId;
      return entries.every((entry) => entry.userId === userId);
    }
  }
}

/** A path that a patch names may be any text: what no right is named after follows the nearest one above. */
const nearestRight = (path: string, map: PermissionMap): PermissionResult => lookupPermission(path as Right, map);

const rightOn = (board: Held<BoardKind>, path: string, userId: string): PermissionResult =>
  nearestRight(`${words[board.kind]}/${path}`, boardPermissions(board.kind, board.entity, userId));

/** Refuses what the rights map of a board says no to. */
export function requireRight(board: Held<BoardKind>, path: RightOn<BoardKind>, userId: string, entity?: Entity): void {
  requirePath(board, path, userId, entity);
}

function requirePath(
  board: Held<BoardKind>,
  path: string,
  userId: string,
  entity: Entity = board.entity,
  patch?: Patch,
): void {
  const result = rightOn(board, path, userId);
  if (!isAllowed(result, entity, userId, patch)) throw denied(result.reason);
}

export function requireSight(lookup: Lookup, one: Held, userId: string): void {
  const sight = sightOf(lookup, one, userId);
  // Its id follows from theirs: whether two people have a chat is for nobody else to know.
  if (sight === 'no' && one.kind === 'DISCUSSION' && one.entity.type === 'ONE_TO_ONE') throw notFound();
  if (sight === 'no') throw denied();
  if (sight === 'password') throw new Refusal(403, 'PUBLIC_PASSWORD_REQUIRED');
}

export type ContentKind = 'TASK' | 'GROUP' | 'DEPENDENCY' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM';
const contentKinds: readonly EntityKind[] = ['TASK', 'GROUP', 'DEPENDENCY', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM'];
export const isContent = (one: Held): one is Held<ContentKind> => contentKinds.includes(one.kind);

/** What hangs on others of its kind, and the field that names its board. */
export const homeOfItem = { PAPER_ITEM: 'paperId', PROJECT_BOARD_ITEM: 'projectBoardId' } as const;
type ItemKind = keyof typeof homeOfItem;

export function homeId({ kind, entity }: Held<ContentKind>): [BoardKind, string | null] {
  if (kind === 'PAPER_ITEM') return ['PAPER', entity.paperId];
  if (kind === 'PROJECT_BOARD_ITEM') return ['PROJECT_BOARD', entity.projectBoardId];
  return ['PROJECT', entity.projectId];
}

/** The board by whose map changes of the entity are judged; none for a task without one. */
export function homeOf(lookup: Lookup, one: Held<ContentKind>): Held<BoardKind> | undefined {
  const [kind, id] = homeId(one);
  if (!id) return undefined;
  const board = lookup.find(kind, id);
  if (!board) throw notFound();
  return held(kind, board);
}

/** Whether the user may put the entity where it says it stands. */
export function requireCreation(lookup: Lookup, one: Held<ContentKind>, userId: string): void {
  const home = homeOf(lookup, one);
  if (home) {
    requireSight(lookup, home, userId);
    requireRight(home, `${words[one.kind]}/create`, userId, one.entity);
  } else if (one.kind !== 'TASK' && one.kind !== 'DEPENDENCY') {
    throw invalid(`${one.kind} without a board`);
  }
}

/** What goes to another board is lost to the first: that takes the right to delete it there, and to make it here. */
export function requireMove(lookup: Lookup, before: Held<ContentKind>, after: Held<ContentKind>, userId: string): void {
  if (homeId(before)[1] === homeId(after)[1]) return;
  requireContentChange(lookup, before, [updatePatch('deleted', true)], userId);
  requireCreation(lookup, after, userId);
}

/** Whether the user may take the item to this board. */
export function mayMove(lookup: Lookup, item: Held<ItemKind>, boardId: string, userId: string): boolean {
  const moved = { ...item.entity, [homeOfItem[item.kind]]: boardId } as Entity<ItemKind>;
  try {
    requireMove(lookup, item, held<ItemKind>(item.kind, moved), userId);
    return true;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

/** Tells of what stands on the same board whether the user may delete it; nothing when that is so of everything. */
export function deletableBeside(
  lookup: Lookup,
  one: Held<ContentKind>,
  userId: string,
): ((entity: Entity) => boolean) | undefined {
  const home = homeOf(lookup, one);
  const result = home && rightOn(home, `${words[one.kind]}/update/deleted`, userId);
  return !result || result.value === 'YES' ? undefined : (entity) => isAllowed(result, entity, userId);
}

/** Judges every patch of a change of something that stands on a board, or of a task without one. */
export function requireContentChange(
  lookup: Lookup,
  one: Held<ContentKind>,
  patches: readonly Patch[],
  userId: string,
): void {
  const home = homeOf(lookup, one);
  const { kind, entity } = one;
  if (home) {
    for (const patch of patches) {
      requirePath(home, `${words[kind]}/update/${changePath(patch)}`, userId, entity, patch);
    }
  } else if (kind === 'TASK') {
    const map = taskPermissions(entity.assigned, userId);
    for (const patch of patches) {
      const result = nearestRight(`task/update/${changePath(patch)}`, map);
      if (!isAllowed(result, entity, userId, patch)) throw denied(result.reason);
    }
  }
}

/** Judges every patch of a change of a board itself; its members by what they become. */
export function requireBoardChange(
  board: Held<BoardKind>,
  patches: readonly Patch[],
  members: Board['members'],
  userId: string,
): void {
  const others = patches.filter(({ path }) => path.split('/')[1] !== 'members');
  for (const patch of others) requirePath(board, `update/${changePath(patch)}`, userId, board.entity, patch);
  if (others.length === patches.length) return;
  requireMemberChange(board, members, userId);
  // Whoever may only read may leave, and write nothing else into the list.
  const isLeaving = isMember(board.entity, userId) && !isMember({ members }, userId);
  if (!isLeaving) requireRight(board, 'update', userId);
}

/** The right to give a member this role. */
export const mayChangeRoles = (board: Held<BoardKind>, userId: string): boolean =>
  memberRight(board, 'update/permissionGroup', userId).value === 'YES';

export const mayEndCaptureMode = (map: Held<'PAPER'>, userId: string): boolean =>
  rightOn(map, 'update/captureMode', userId).value === 'YES';

type MemberDeed = 'add' | 'remove' | 'update' | 'update/permissionGroup';
const memberRight = (board: Held<BoardKind>, path: MemberDeed, userId: string): PermissionResult =>
  rightOn(board, `update/members/${path}`, userId);

/**
 * Judges a list of members by what it has become, however the patches were put: who is new, who is gone and who has
 * another role. The owner stays, as an administrator.
 */
function requireMemberChange(board: Held<BoardKind>, after: Board['members'], userId: string): void {
  const before = board.entity.members;
  const old = new Map(before.map((member) => [member.userId, member]));
  const ids = new Set(after.map((member) => member.userId));
  if (ids.size !== after.length) throw invalid('members');
  const require = (path: MemberDeed, memberId: string): void => {
    const { value, reason } = memberRight(board, path, userId);
    if (value !== 'YES' && !(value === 'LOGGED_IN_USER' && memberId === userId)) throw denied(reason);
  };
  for (const member of before) {
    if (ids.has(member.userId)) continue;
    if (member.userId === ownerOf(board.entity)) throw denied();
    require('remove', member.userId);
  }
  for (const member of after) {
    const former = old.get(member.userId);
    if (!former) require('add', member.userId);
    else if (!isEqual({ ...former, permissionGroup: member.permissionGroup }, member)) require('update', member.userId);
    if (former ? former.permissionGroup === member.permissionGroup : member.permissionGroup !== 'ADMIN') continue;
    if (member.userId === ownerOf(board.entity) || !mayChangeRoles(board, userId)) throw denied('PERMISSION_GROUP');
  }
}
