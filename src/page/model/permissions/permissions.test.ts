/*
 * Checks what the permission functions answer for boards, tasks, board items, comments, assignees
 * and a user's own boards. Small builders make plain objects with just the parts that the
 * functions read, so no store or model is needed. The asking user is mostly 'me', and `createdBy`,
 * `addedBy` or the assignees decide whether a thing is theirs. Maps are often set at a short path
 * and asked at a longer one, which tests the fallback to the wider entry as well.
 */
import { describe, expect, it } from 'vitest';
import type { PermissionMap, PermissionValue } from '../../../shared/protocol/permissions';
import type { TaskRight } from '../../../shared/protocol/rights';
import {
  calculateTaskPermission,
  getOwnerPermissions,
  getPaperItemCommentPermissionResult,
  getPaperItemPermissionReason,
  getPaperItemPermissionResult,
  getTaskPermissionReason,
  hasPermission,
  hasProjectBoardItemPermission,
  hasTaskCommentPermission,
  hasTaskPermission,
} from './permissions';

/**
 * Without an argument there is no `permissions` key at all, which stands for a board whose map is
 * absent.
 */
const holder = (permissions?: PermissionMap) => ({ attributes: permissions ? { permissions } : {} });
/**
 * Persisted unless told otherwise; the exemption for a creator's new task needs `isPersisted` to
 * be false.
 */
const aTask = (createdBy: string, permissions?: PermissionMap, isPersisted = true) => ({
  attributes: { createdBy, ...(permissions && { permissions }) },
  isPersisted: () => isPersisted,
});

// 'LOGGED_IN_USER' fails in every column because neither the creator nor the author step turns it
// into 'YES'; `mayUnassign` is what reads it.
describe.each<[PermissionValue, boolean, boolean, boolean, boolean]>([
  // value, outright, as the task's creator, as somebody else, as the comment's author
  ['YES', true, true, true, true],
  ['NO', false, false, false, false],
  ['CREATED_BY', false, true, false, false],
  ['ADDED_BY', false, false, false, true],
  ['LOGGED_IN_USER', false, false, false, false],
])('the value %s', (value, outright, asCreator, asOther, asAuthor) => {
  // The only entry is 'project', four levels above the path asked for, so each answer depends on
  // the lookup falling back to it.
  const board = holder({ project: { value } });
  const path = 'task/update/comments/remove';

  it('allows what it should on a board', () => {
    expect(hasPermission(`project/${path}`, board.attributes.permissions)).toBe(outright);
    expect(hasTaskPermission(path, aTask('me'), board, 'me')).toBe(asCreator);
    expect(hasTaskPermission(path, aTask('other'), board, 'me')).toBe(asOther);
    // The task belongs to 'other', so only having written the comment can win the right here.
    expect(hasTaskCommentPermission(path, aTask('other'), board, { addedBy: 'me' }, 'me')).toBe(asAuthor);
  });
});

it("judges a task by its board's map, and by its own only without a board", () => {
  const task = aTask('me', { task: { value: 'YES' }, 'task/reminder': { value: 'NO', reason: 'NOT_ALLOWED' } });
  const board = holder({ project: { value: 'NO', reason: 'PROJECT_ARCHIVED' } });
  // The board's refusal wins although the task's own map says 'YES' and 'me' created it.
  expect(hasTaskPermission('task/update/name', task, board, 'me')).toBe(false);
  expect(getTaskPermissionReason('task/update/name', task, board)).toBe('PROJECT_ARCHIVED');
  expect(hasTaskPermission('task/update/name', task, undefined, 'me')).toBe(true);
  // The name lacks the 'task/' prefix, so it is looked up as 'task/reminder/create' and meets the
  // 'task/reminder' entry before the wider 'task'.
  expect(getTaskPermissionReason('reminder/create', task, undefined)).toBe('NOT_ALLOWED');
});

it('leaves a task without a map to its creator until the service has answered', () => {
  // Each later line changes one condition of this case: the task is persisted, somebody else made
  // it, or there is a board.
  expect(hasTaskPermission('task/update/name', aTask('me', undefined, false), undefined, 'me')).toBe(true);
  expect(hasTaskPermission('task/update/name', aTask('me'), undefined, 'me')).toBe(false);
  expect(hasTaskPermission('task/update/name', aTask('other', undefined, false), undefined, 'me')).toBe(false);
  expect(hasTaskPermission('task/update/name', aTask('me', undefined, false), holder(), 'me')).toBe(false);
});

it('tells why an item of somebody else is refused', () => {
  const map = holder({
    paper: { value: 'CREATED_BY' },
    'paper/paperItem/update/comments': { value: 'ADDED_BY' },
  });
  const item = { attributes: { createdBy: 'me' } };
  expect(getPaperItemPermissionResult('paperItem/update', item, map, 'me')).toEqual({ value: 'YES' });
  expect(getPaperItemPermissionResult('paperItem/update', item, map, 'other').reason).toBe('NOT_CREATED_BY');
  // No user is passed: the reason is worked out as for somebody who is not the creator, even for
  // an item of one's own.
  expect(getPaperItemPermissionReason('paperItem/update', item, map)).toBe('NOT_CREATED_BY');
  // The nearer 'ADDED_BY' entry counts here, not the 'CREATED_BY' on 'paper'.
  expect(getPaperItemCommentPermissionResult('paperItem/update/comments/remove', map, false)).toEqual({
    value: 'NO',
    reason: 'NOT_ADDED_BY',
  });
  expect(hasProjectBoardItemPermission('projectBoardItem/update', item, holder(), 'me')).toBe(false);
});

it('works out only the rights that follow the assignees', () => {
  const ask = (permissionName: TaskRight, ...userIds: string[]) =>
    calculateTaskPermission({
      permissionName,
      task: { attributes: { assigned: userIds.map((userId) => ({ userId })) } },
      user: { id: 'me' },
    });
  expect(ask('task/update/assigned/remove', 'me')).toEqual({ value: 'NO', reason: 'NOT_ALLOWED' });
  expect(ask('task/update/assigned/remove')).toEqual({ value: 'YES' });
  expect(ask('task/update/zones', 'other')).toEqual({ value: 'NO', reason: 'NOT_ASSIGNED_TASK' });
  // Undefined means that the right doesn't depend on assignees, not that it is refused.
  expect(ask('task/update/name', 'me')).toBeUndefined();
});

it("takes the service's maps for the user's own boards, and makes them while there are none", () => {
  const user = { attributes: { defaultPermissions: { archivedPaper: { paper: { value: 'NO' as const } } } } };
  expect(getOwnerPermissions(user, 'PAPER', { archived: true })).toEqual({ paper: { value: 'NO' } });
  // The user's maps hold only 'archivedPaper', so 'normalPaper' comes from the built-in defaults.
  expect(hasPermission('paper/update', getOwnerPermissions(user, 'PAPER', {}))).toBe(true);
  const linked = getOwnerPermissions(undefined, 'PROJECT', { archived: true, parentBoardId: 'map' });
  expect(hasPermission('project/update/archived', linked)).toBe(false);
});
