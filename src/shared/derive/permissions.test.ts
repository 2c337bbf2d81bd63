import { describe, expect, it } from 'vitest';
import { forCreator, lookupPermission } from '../permissions';
import type { PermissionMap } from '../protocol/permissions';
import type { BoardRight, ProjectRight, Right, RightOn, TaskRight } from '../protocol/rights';
import { boardPermissions, type BoardRights, defaultPermissions, taskPermissions } from './permissions';

const member = (userId: string, permissionGroup: string) => ({ userId, permissionGroup });
const board = (values: Partial<BoardRights> = {}): BoardRights => ({
  ownerUserId: 'owner',
  members: [
    member('owner', 'ADMIN'),
    member('ordinary', 'DEFAULT'),
    member('reader', 'READ_ONLY'),
    member('helper', 'ASSIGNED_TASKS'),
  ],
  ...values,
});
const ask = (path: Right, map: PermissionMap): string => {
  const { value, reason } = lookupPermission(path, map);
  return reason ? `${value} ${reason}` : value;
};

const either = 'paper' as 'paper' | 'project';
/** The compiler is what is tested here: each line is refused for what stands above it. */
export const refused: unknown[] = [
  // @ts-expect-error -- a misspelt field
  'project/task/update/projectListPositon' satisfies Right,
  // @ts-expect-error -- a misspelt word between
  'task/udpate/zones' satisfies TaskRight,
  // @ts-expect-error -- a misspelt entry of a list
  `${either}/update/members/ad` satisfies Right,
  // @ts-expect-error -- the field of another kind
  'task/update/boxShape' satisfies TaskRight,
  // @ts-expect-error -- what stands on another kind of board
  'paperItem/create' satisfies RightOn<'PROJECT'>,
  // @ts-expect-error -- the right to one kind of board, asked of any
  'importTemplateIntoPaper' satisfies BoardRight,
  // @ts-expect-error -- the board's own name is missing
  'update/name' satisfies Right,
  `${either}/update/members/add` satisfies Right,
];

describe('a lookup', () => {
  const map: PermissionMap = {
    project: { value: 'YES' },
    'project/task/update': { value: 'NO', reason: 'PERMISSION_GROUP' },
  };

  it('takes the nearest entry up the path', () => {
    expect(ask('project/task/update/assigned', map)).toBe('NO PERMISSION_GROUP');
    expect(ask('project/task/create', map)).toBe('YES');
  });

  it('refuses everything without a map, and fails on a path that the map knows nothing of', () => {
    expect(lookupPermission('project/task', undefined).value).toBe('NO');
    expect(() => lookupPermission('paper/update', map)).toThrow(
      'Could not get permission. permissionName=paper/update.',
    );
    // A patch can name anything.
    expect(() => lookupPermission('constructor' as Right, map)).toThrow('permissionName=constructor.');
  });
});

describe('rights on a task board', () => {
  const settings = {
    defaultPermissionGroupDeleteEntities: 'CREATED_BY',
    defaultPermissionGroupAddMembers: 'NO',
  } as const;
  it.each<[string, ProjectRight, string]>([
    ['owner', 'project/update/deleted', 'YES'],
    ['owner', 'project/task/update/comments/remove', 'ADDED_BY'],
    ['ordinary', 'project/task/update/name', 'YES'],
    ['ordinary', 'project/update/deleted', 'NO PERMISSION_GROUP'],
    ['ordinary', 'project/update/members/add', 'NO PERMISSION_GROUP'],
    ['ordinary', 'project/update/members/remove', 'LOGGED_IN_USER'],
    ['ordinary', 'project/task/update/deleted', 'CREATED_BY'],
    ['reader', 'project/task/update/name', 'NO PERMISSION_GROUP'],
    ['reader', 'project/task/update/assigned/remove', 'LOGGED_IN_USER'],
    ['reader', 'project/export', 'YES'],
    ['helper', 'project/task/update/name', 'YES'],
    ['helper', 'project/task/update/assigned/remove', 'YES'],
    ['helper', 'project/task/update/deleted', 'CREATED_BY'],
    ['helper', 'project/task/create', 'NO PERMISSION_GROUP'],
    ['stranger', 'project/export', 'NO PERMISSION_GROUP'],
  ])('%s: %s is %s', (userId, path, expected) => {
    expect(ask(path, boardPermissions('PROJECT', board(settings), userId))).toBe(expected);
  });
});

it('leaves an archived board readable, and only its admins may bring it back', () => {
  const map = (userId: string) => boardPermissions('PAPER', board({ archived: true }), userId);
  expect(ask('paper/paperItem/update', map('owner'))).toBe('NO PAPER_ARCHIVED');
  expect(ask('paper/update/archived', map('owner'))).toBe('YES');
  expect(ask('paper/update/archived', map('ordinary'))).toBe('NO PAPER_ARCHIVED');
  expect(ask('paper/export', map('reader'))).toBe('YES');
});

it('refuses on a template what only a board in use needs', () => {
  const map = boardPermissions('PROJECT', board({ type: 'TEMPLATE' }), 'owner');
  for (const path of [
    'project/update/archived',
    'project/task/update/attachments/add',
    'project/task/update/comments/remove',
    'project/task/update/status',
    'project/task/update/percentComplete',
    'project/reminder/create',
  ] as const)
    expect(ask(path, map)).toBe('NO PROJECT_TYPE');
  expect(ask('project/task/update/name', map)).toBe('YES');
});

it('gives visitors of a map what it allows them, each right by itself', () => {
  const map = (values: Partial<Record<'addBranch' | 'comment' | 'vote', boolean>>) =>
    boardPermissions(
      'PAPER',
      board({ publicPermissions: { addBranch: false, comment: false, vote: false, ...values } }),
      'visitor',
    );
  const branches = map({ addBranch: true });
  expect(ask('paper/paperItem/create', branches)).toBe('YES');
  expect(forCreator(lookupPermission('paper/paperItem/update/richText', branches), false).value).toBe('NO');
  expect(ask('paper/paperItem/update/comments/add', branches)).toBe('NO PERMISSION_GROUP');
  expect(ask('paper/paperItem/update/comments/add', map({ comment: true }))).toBe('YES');
  expect(ask('paper/paperItem/update/comments/remove', map({ comment: true }))).toBe('ADDED_BY');
  expect(ask('paper/paperItem/update/reactions', map({ vote: true }))).toBe('YES');
  expect(ask('paper/paperItem/create', map({ vote: true }))).toBe('NO PERMISSION_GROUP');
});

it('keeps the last assignee of a task without a board, and leaves planning to the assignees', () => {
  const map = (...userIds: string[]) =>
    taskPermissions(
      userIds.map((userId) => ({ userId })),
      'me',
    );
  expect(ask('task/update/assigned/remove', map('me'))).toBe('NO NOT_ALLOWED');
  expect(ask('task/update/assigned/remove', map('me', 'other'))).toBe('YES');
  expect(ask('task/update/zones', map('other'))).toBe('NO NOT_ASSIGNED_TASK');
});

it("lets a map's own task board follow the map", () => {
  const { normalProjectWithParentBoard, archivedProjectWithParentBoard, normalProject } = defaultPermissions();
  expect(ask('project/update/archived', normalProject)).toBe('YES');
  expect(ask('project/update/archived', normalProjectWithParentBoard)).toBe('NO PROJECT_TYPE');
  expect(ask('project/update/archived', archivedProjectWithParentBoard)).toBe('NO PROJECT_TYPE');
});
