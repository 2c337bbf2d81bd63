import type { BoardFields, BoardMember } from '../protocol/fields/entries';
import type { PublicPermissions } from '../protocol/fields/paper';
import type { TaskFields } from '../protocol/fields/task';
import type { EntityFields } from '../protocol/kinds';
import type {
  DefaultPermissions,
  PermissionMap,
  PermissionReason,
  PermissionResult,
  PermissionValue,
} from '../protocol/permissions';
import type { Right } from '../protocol/rights';

/** Where the rights on a kind of board, and on what stands there, begin. */
const roots = {
  PROJECT: { root: 'project', item: 'project/task', useTemplate: 'project/importTemplateIntoProject' },
  PAPER: { root: 'paper', item: 'paper/paperItem', useTemplate: 'paper/importTemplateIntoPaper' },
  PROJECT_BOARD: {
    root: 'projectBoard',
    item: 'projectBoard/projectBoardItem',
    useTemplate: 'projectBoard/importTemplateIntoProjectBoard',
  },
} as const satisfies Record<string, Record<string, Right>>;
export type BoardKind = keyof typeof roots;
export type BoardType = NonNullable<EntityFields[BoardKind]['type']>;

/** What of a board decides over its readers' rights. */
export interface BoardRights extends Partial<
  Pick<
    BoardFields,
    'archived' | 'createdBy' | 'defaultPermissionGroupAddMembers' | 'defaultPermissionGroupDeleteEntities'
  >
> {
  members: readonly Pick<BoardMember, 'userId' | 'permissionGroup'>[];
  ownerUserId?: string | null;
  type?: BoardType | null;
  /** A map's task board follows its map. */
  parentBoardId?: string | null;
  publicPermissions?: PublicPermissions;
}

const yes: PermissionResult = { value: 'YES' };
const no = (reason: PermissionReason): PermissionResult => ({ value: 'NO', reason });
const own = (value: PermissionValue): PermissionResult => ({ value });
const notInGroup = no('PERMISSION_GROUP');

/** A setting of the board as a right of its ordinary members. */
const bySetting = (value: PermissionValue = 'YES'): PermissionResult => (value === 'NO' ? notInGroup : { value });

/** A key of an object can be any text; the first of a pair is a right that somebody may ask for. */
type Entry = readonly [Right, PermissionResult];
const mapOf = (entries: readonly Entry[]): PermissionMap => Object.fromEntries(entries);

/** What one person may do on a board and with what stands on it. */
export function boardPermissions(kind: BoardKind, board: BoardRights, userId: string): PermissionMap {
  const role = roleOf(board, userId);
  const map = mapOf(board.archived ? archivedRights(kind, role) : rightsOf(kind, board, role));
  const { root, item, useTemplate } = roots[kind];
  const refuse = (...paths: Right[]): void => {
    for (const path of paths) {
      for (const key of Object.keys(map)) if (key.startsWith(`${path}/`)) delete map[key];
      map[path] = no(`${kind}_TYPE`);
    }
  };
  if (board.type?.endsWith('TEMPLATE')) {
    refuse(`${root}/update/archived`, `${item}/update/attachments`, `${item}/update/comments`);
    // Work begins on the board that is made of it: there its tasks are open.
    if (kind === 'PROJECT') {
      refuse('project/task/update/status', 'project/task/update/percentComplete');
      refuse('project/reminder', 'project/dateReminder');
    }
    // Whoever sees a template may start from it: that changes nothing on it.
    map[useTemplate] = yes;
  }
  if (board.type === 'INBOX') refuse(`${root}/update/archived`, `${root}/update/deleted`, `${root}/update/visibility`);
  // Archiving, deleting or renaming the map does the same to its task board.
  if (board.parentBoardId) refuse(`${root}/update/archived`, `${root}/update/deleted`, `${root}/update/name`);
  return map;
}

type Role = 'ADMIN' | 'DEFAULT' | 'READ_ONLY' | 'ASSIGNED_TASKS' | 'VISITOR';

function roleOf({ members, ownerUserId, createdBy }: BoardRights, userId: string): Role {
  if ((ownerUserId ?? createdBy) === userId) return 'ADMIN';
  const group = members.find((member) => member.userId === userId)?.permissionGroup;
  switch (group) {
    case 'ADMIN':
    case 'DEFAULT':
    case 'ASSIGNED_TASKS':
      return group;
    case undefined:
      return 'VISITOR';
    default:
      return 'READ_ONLY';
  }
}

function archivedRights(kind: BoardKind, role: Role): Entry[] {
  const { root } = roots[kind];
  const archived: Entry = [root, no(`${kind}_ARCHIVED`)];
  if (role === 'VISITOR') return [archived];
  const ofAdmin: Entry[] = [
    [`${root}/update/archived`, yes],
    [`${root}/update/deleted`, yes],
  ];
  return [archived, ...readingRights(kind), ...(role === 'ADMIN' ? ofAdmin : [])];
}

/** What every member may do, however little else. */
function readingRights(kind: BoardKind): Entry[] {
  const { root } = roots[kind];
  return [
    // Whoever was put on a board gets off it alone, also when it is archived.
    [`${root}/update/members/remove`, own('LOGGED_IN_USER')],
    [`${root}/export`, yes],
    ...(kind === 'PROJECT' ? [['project/taskFeedItem/read', yes] as const] : []),
  ];
}

function rightsOf(kind: BoardKind, board: BoardRights, role: Role): Entry[] {
  const { root, item } = roots[kind];
  const ownComments: Entry[] = [
    [`${item}/update/comments/update/text`, own('ADDED_BY')],
    [`${item}/update/comments/remove`, own('ADDED_BY')],
  ];
  const mayDelete = bySetting(board.defaultPermissionGroupDeleteEntities);
  switch (role) {
    case 'ADMIN':
      return [[root, yes], ...ownComments];
    case 'DEFAULT':
      return [
        [root, yes],
        ...ownComments,
        [`${root}/update/archived`, notInGroup],
        [`${root}/update/deleted`, notInGroup],
        [`${root}/update/visibility`, notInGroup],
        [`${root}/update/members/update/permissionGroup`, notInGroup],
        [`${root}/update/defaultPermissionGroupAddMembers`, notInGroup],
        [`${root}/update/defaultPermissionGroupDeleteEntities`, notInGroup],
        [`${root}/update/members/remove`, own('LOGGED_IN_USER')],
        [`${root}/update/members/add`, bySetting(board.defaultPermissionGroupAddMembers)],
        [`${item}/update/deleted`, mayDelete],
        ...(kind === 'PROJECT' ? [['project/group/update/deleted', mayDelete] as const] : []),
        // It hides the members' ideas from each other.
        ...(kind === 'PAPER' ? [['paper/update/captureMode', notInGroup] as const] : []),
      ];
    case 'READ_ONLY':
    case 'ASSIGNED_TASKS':
      return [
        [root, notInGroup],
        [`${root}/update/presentation/followers/add`, own('LOGGED_IN_USER')],
        [`${root}/update/presentation/followers/remove`, own('LOGGED_IN_USER')],
        ...readingRights(kind),
        ...(kind === 'PROJECT' ? rightsOfAssignees(role, mayDelete, ownComments) : []),
      ];
    case 'VISITOR':
      return [[root, notInGroup], ...(kind === 'PAPER' ? visitorRights(board.publicPermissions, ownComments) : [])];
  }
}

function rightsOfAssignees(role: Role, mayDelete: PermissionResult, ownComments: readonly Entry[]): Entry[] {
  // Whoever was given a task may give it back.
  if (role !== 'ASSIGNED_TASKS') return [['project/task/update/assigned/remove', own('LOGGED_IN_USER')]];
  return [
    ['project/task/update', yes],
    ['project/task/update/assigned/remove', yes],
    ['project/task/update/deleted', mayDelete],
    ['project/reminder', yes],
    ['project/dateReminder', yes],
    ...ownComments,
  ];
}

const visitorRights = (allowed: PublicPermissions | undefined, ownComments: readonly Entry[]): Entry[] => [
  ['paper/paperItem/create', allowed?.addBranch ? yes : notInGroup],
  // A branch is made first and named afterwards.
  ['paper/paperItem/update', allowed?.addBranch ? own('CREATED_BY') : notInGroup],
  ['paper/paperItem/update/comments', allowed?.comment ? yes : notInGroup],
  ['paper/paperItem/update/reactions', allowed?.vote ? yes : notInGroup],
  ...(allowed?.comment ? ownComments : []),
];

type Assigned = readonly Readonly<Pick<TaskFields['assigned'][number], 'userId'>>[];

/** The rights on a task without a board that depend on who is assigned to it. */
export const assignmentPermissions = {
  'task/update/assigned/remove': (assigned: Assigned): PermissionResult =>
    assigned.length === 1 ? no('NOT_ALLOWED') : yes,
  'task/update/zones': (assigned: Assigned, userId: string): PermissionResult =>
    assigned.some((entry) => entry.userId === userId) ? yes : no('NOT_ASSIGNED_TASK'),
} as const satisfies Partial<Record<Right, unknown>>;
export type AssignmentPermission = keyof typeof assignmentPermissions;

/** What the task's creator and assignees may do with a task that stands on no board. */
export const taskPermissions = (assigned: Assigned, userId: string): PermissionMap =>
  recalculatedTaskPermissions(
    mapOf([
      ['task', yes],
      ['task/update/comments/remove', own('ADDED_BY')],
    ]),
    assigned,
    userId,
  );

/** The map with the entries that follow the assignees brought up to date. */
export const recalculatedTaskPermissions = (
  map: Readonly<PermissionMap>,
  assigned: Assigned,
  userId: string,
): PermissionMap => ({
  ...map,
  'task/update/assigned/remove': assignmentPermissions['task/update/assigned/remove'](assigned),
  'task/update/zones': assignmentPermissions['task/update/zones'](assigned, userId),
});

export const folderPermissions = (): PermissionMap => ({ folder: yes });

/** The owner's rights on what the service has not answered for yet. */
export function defaultPermissions(): DefaultPermissions {
  const owner = 'owner';
  const of = (kind: BoardKind, board: Partial<BoardRights> = {}): PermissionMap =>
    boardPermissions(kind, { members: [], ownerUserId: owner, ...board }, owner);
  const template = { type: 'TEMPLATE' } as const;
  const archived = { archived: true };
  const linked = { parentBoardId: 'map' };
  return {
    normalProject: of('PROJECT'),
    templateProject: of('PROJECT', template),
    normalProjectWithParentBoard: of('PROJECT', linked),
    archivedProject: of('PROJECT', archived),
    archivedProjectWithParentBoard: of('PROJECT', { ...archived, ...linked }),
    normalPaper: of('PAPER'),
    templatePaper: of('PAPER', template),
    archivedPaper: of('PAPER', archived),
    normalProjectBoard: of('PROJECT_BOARD'),
    templateProjectBoard: of('PROJECT_BOARD', template),
    archivedProjectBoard: of('PROJECT_BOARD', archived),
    folder: folderPermissions(),
  };
}
