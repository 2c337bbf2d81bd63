import {
  type AssignmentPermission,
  assignmentPermissions,
  type BoardKind,
  type BoardType,
  defaultPermissions,
} from '../../../shared/derive/permissions';
import { forAuthor, forCreator, lookupPermission } from '../../../shared/permissions';
import {
  type DefaultPermissions,
  type PermissionMap,
  type PermissionReason,
  PermissionReasons,
  type PermissionResult,
  type PermissionValue,
  PermissionValues,
} from '../../../shared/protocol/permissions';
import type { OwnTaskRight, Right, RightOn, TaskRight } from '../../../shared/protocol/rights';

export { lookupPermission };
export const Values = PermissionValues;
export const Reasons = PermissionReasons;

type Permissions = Readonly<PermissionMap> | null | undefined;

/** A board with the signed-in user's rights on it. */
interface Board {
  readonly attributes: { readonly permissions?: PermissionMap };
}

interface Item {
  readonly attributes: { readonly createdBy?: string | null };
}

type Task = Board & Item & { isPersisted(): boolean };

type UserId = string | undefined;

export const getPermissionValue = (path: Right, map: Permissions): PermissionValue => lookupPermission(path, map).value;

export const getPermissionReason = (path: Right, map: Permissions): PermissionReason | undefined =>
  lookupPermission(path, map).reason;

/** Whether the path is allowed outright: rights to one's own things alone don't count. */
export const hasPermission = (path: Right, map: Permissions): boolean => getPermissionValue(path, map) === 'YES';

const isOfTaskItself = (name: TaskRight): name is OwnTaskRight => name.startsWith('task/');

/** The board's map decides over its tasks; only a task without a board has one of its own, with its reminders below it. */
function lookupTaskPermission(name: TaskRight, task: Task, board: Board | null | undefined): PermissionResult {
  if (board) return lookupPermission(`project/${name}`, board.attributes.permissions);
  return lookupPermission(isOfTaskItself(name) ? name : `task/${name}`, task.attributes.permissions);
}

const isCreator = ({ attributes }: Item, userId: UserId): boolean =>
  userId !== undefined && attributes.createdBy === userId;

/** The service sends a task's map with its answer: until then the task is its creator's alone. */
const isOwnNewTask = (task: Task, board: Board | null | undefined, userId: UserId): boolean =>
  !board && !task.attributes.permissions && !task.isPersisted() && isCreator(task, userId);

export function hasTaskPermission(
  name: TaskRight,
  task: Task,
  board: Board | null | undefined,
  userId: UserId,
): boolean {
  if (isOwnNewTask(task, board, userId)) return true;
  return forCreator(lookupTaskPermission(name, task, board), isCreator(task, userId)).value === 'YES';
}

/** Whether the user may take the task from this assignee; some may only do so from themselves. */
export function mayUnassign(task: Task, board: Board | null | undefined, assigneeId: string, userId: UserId): boolean {
  const right = 'task/update/assigned/remove';
  if (hasTaskPermission(right, task, board, userId)) return true;
  return assigneeId === userId && lookupTaskPermission(right, task, board).value === 'LOGGED_IN_USER';
}

export const getTaskPermissionReason = (
  name: TaskRight,
  task: Task,
  board: Board | null | undefined,
): PermissionReason | undefined => lookupTaskPermission(name, task, board).reason;

export function hasTaskCommentPermission(
  name: TaskRight,
  task: Task,
  board: Board | null | undefined,
  comment: { readonly addedBy: string },
  userId: UserId,
): boolean {
  if (isOwnNewTask(task, board, userId)) return true;
  const result = forCreator(lookupTaskPermission(name, task, board), isCreator(task, userId));
  return forAuthor(result, comment.addedBy === userId).value === 'YES';
}

const isAssignmentPermission = (name: TaskRight): name is AssignmentPermission =>
  Object.hasOwn(assignmentPermissions, name);

/** The rights on a task without a board that follow from its assignees; nothing for any other right. */
export function calculateTaskPermission({
  permissionName,
  task,
  user,
}: {
  permissionName: TaskRight;
  task: { readonly attributes: { readonly assigned: readonly { readonly userId: string }[] } };
  user: { readonly id: string };
}): PermissionResult | undefined {
  if (!isAssignmentPermission(permissionName)) return undefined;
  return assignmentPermissions[permissionName](task.attributes.assigned, user.id);
}

/** The questions about what stands on a board, which mind maps and whiteboards answer alike. */
function itemPermissions<Name>(pathOf: (name: Name) => Right) {
  const lookup = (name: Name, board: Board): PermissionResult =>
    lookupPermission(pathOf(name), board.attributes.permissions);
  const getResult = (name: Name, item: Item, board: Board, userId: UserId): PermissionResult =>
    forCreator(lookup(name, board), isCreator(item, userId));
  const getCommentResult = (name: Name, board: Board, isAuthor: boolean): PermissionResult =>
    forAuthor(lookup(name, board), isAuthor);
  return {
    getResult,
    has: (name: Name, item: Item, board: Board, userId: UserId): boolean =>
      getResult(name, item, board, userId).value === 'YES',
    /** What a refusal is due to, whoever asks. */
    getReason: (name: Name, _item: Item, board: Board): PermissionReason | undefined =>
      forCreator(lookup(name, board), false).reason,
    getCommentResult,
    hasComment: (name: Name, board: Board, isAuthor: boolean): boolean =>
      getCommentResult(name, board, isAuthor).value === 'YES',
  };
}

export const {
  getResult: getPaperItemPermissionResult,
  has: hasPaperItemPermission,
  getReason: getPaperItemPermissionReason,
  getCommentResult: getPaperItemCommentPermissionResult,
  hasComment: hasPaperItemCommentPermission,
} = itemPermissions((name: RightOn<'PAPER'>) => `paper/${name}`);

export const {
  getResult: getProjectBoardItemPermissionResult,
  has: hasProjectBoardItemPermission,
  getReason: getProjectBoardItemPermissionReason,
  getCommentResult: getProjectBoardItemCommentPermissionResult,
  hasComment: hasProjectBoardItemCommentPermission,
} = itemPermissions((name: RightOn<'PROJECT_BOARD'>) => `projectBoard/${name}`);

interface Owner {
  readonly attributes: { readonly defaultPermissions?: Partial<DefaultPermissions> };
}

/** The signed-in user's rights on something of their own that the service has not answered for yet. */
export const getDefaultPermissions = (user: Owner | undefined, name: keyof DefaultPermissions): PermissionMap =>
  user?.attributes.defaultPermissions?.[name] ?? defaultPermissions()[name];

const kindNames = { PROJECT: 'Project', PAPER: 'Paper', PROJECT_BOARD: 'ProjectBoard' } as const;

/** The same for a board that the user makes, archives or brings back. */
export function getOwnerPermissions(
  user: Owner | undefined,
  kind: BoardKind,
  board: { archived?: boolean; type?: BoardType; parentBoardId?: string | null },
): PermissionMap {
  const { archived = false, type, parentBoardId } = board;
  if (!archived && type === 'TEMPLATE') return getDefaultPermissions(user, `template${kindNames[kind]}`);
  const state = archived ? 'archived' : 'normal';
  return kind === 'PROJECT' && parentBoardId
    ? getDefaultPermissions(user, `${state}ProjectWithParentBoard`)
    : getDefaultPermissions(user, `${state}${kindNames[kind]}`);
}
