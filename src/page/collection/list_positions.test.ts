/*
 * Checks the order in which tasks, categories, checklist items and the items of maps and boards
 * are shown, and the places calculated for what is added or moved. Each test fills a fresh store,
 * asks for a list and compares its ids as one text, so "dab" means d, then a, then b. Some
 * calculations also write to the store, to part members that share a place, so the tests read the
 * order again afterwards.
 */
import { describe, expect, it } from 'vitest';
import * as positions from '../model/list_positions/list_positions';
import type { Task } from '../model/task';
import { MemoryStore } from './memory_store';

const step = positions.LIST_POSITION_INCREMENT;

function aBoard() {
  const entityManager = new MemoryStore({ _id: 'me' });
  const board = entityManager.put('PROJECT', { _id: 'board', members: [] });
  // While a board isn't loaded, its next places are null, so most tests need this.
  board.loaded = true;
  // The given attributes are spread last, so a test can replace the board or the assignment, as
  // with an empty list for a task that nobody has.
  const aTask = (_id: string, attributes: Partial<Task['attributes']>) =>
    entityManager.put('TASK', { _id, projectId: 'board', assigned: [{ userId: 'me', byUserId: 'me' }], ...attributes });
  return { entityManager, board, aTask, projectId: 'board' };
}
/** Nobody else gives the same place. */
function expectAfter(last: number, place: number | null): void {
  // Both limits are strict. For a last place of 9, neither 9 nor 9 + step will do, and a null
  // place fails as well.
  expect(place).toBeGreaterThan(last);
  expect(place).toBeLessThan(last + step);
}
/**
 * There is no separator, so an id of two letters runs into its neighbours.
 */
const ids = (list: Iterable<{ id: string }>): string => [...list].map(({ id }) => id).join('');

describe('the order of a board', () => {
  it('holds what is in sight, equal positions by id', () => {
    const { entityManager, projectId, aTask } = aBoard();
    entityManager.put('GROUP', { _id: 'old', projectId, archived: true });
    aTask('d', { projectListPosition: 5 });
    aTask('b', { projectListPosition: 9 });
    aTask('a', { projectListPosition: 9 });
    aTask('c', { projectListPosition: null });
    aTask('e', { projectListPosition: 1, groupId: 'old' });
    aTask('f', { projectListPosition: 1, projectId: 'other' });
    // d stands at 5, before a and b, which share 9 and go by id. Left out are c without a
    // position, e in an archived category and f on another board.
    expect(ids(positions.getProjectOrderedTasks({ projectId, taskAttribute: 'groupId', entityManager }))).toBe('dab');
    expectAfter(9, positions.calculateNextTaskGroupListPosition({ projectId, entityManager }));
    // No task here has a place by urgency, so the count starts from 0 and not from 9.
    expectAfter(0, positions.calculateNextTaskUrgencyListPosition({ projectId, entityManager }));
    // Leaving out a, which is the one that moves, d at 5 and b at 9 are the neighbours: (5 + 9) /
    // 2 = 7.
    const place = { projectId, previousTaskId: 'd', nextTaskId: 'b', ignoreTaskId: 'a', entityManager };
    expect(positions.calculateTaskGroupListPosition(place)).toBe(7);
  });

  it('is not known before the board is loaded', () => {
    const { entityManager, projectId, board } = aBoard();
    // A loaded board without categories starts at 0; null is kept for "not known yet".
    expect(positions.calculateNextGroupListPosition({ projectId, entityManager })).toBe(0);
    board.loaded = false;
    expect(positions.calculateNextGroupListPosition({ projectId, entityManager })).toBeNull();
    expect(positions.calculateNextTaskGroupListPosition({ projectId, entityManager })).toBeNull();
  });
});

it('shows the tasks of several boards board by board, also those of anybody', () => {
  const { entityManager, aTask } = aBoard();
  entityManager.put('PROJECT', { _id: 'second', ownerUserId: 'me' });
  // The index from map becomes the place of the board: "second" gets 0 and "board" gets 1.
  entityManager.user?.set({
    projectSettings: ['second', 'board'].map((projectId, listPosition) => ({ projectId, listPosition })),
    publicProjects: [{ projectId: 'board', addedAt: '' }],
  });
  aTask('a', { projectListPosition: 1 });
  aTask('b', { projectListPosition: 2, projectId: 'second' });
  aTask('c', { projectListPosition: 3 });
  for (const userId of ['me', 'anybody']) {
    // The task b has place 2, between 1 and 3, yet comes first: the order of the boards goes
    // before the places of the tasks.
    expect(ids(positions.getAllOrderedTasks({ userId, taskAttribute: 'groupId', entityManager }))).toBe('bac');
  }
});

it('orders the categories of one parent, or of the whole board', () => {
  const { entityManager, projectId } = aBoard();
  entityManager.put('GROUP', { _id: 'a', projectId, listPosition: null });
  entityManager.put('GROUP', { _id: 'b', projectId, listPosition: 8 });
  entityManager.put('GROUP', { _id: 'c', projectId, listPosition: 4, parentId: 'b' });
  // Only places count here, so c at 4 comes before its own parent b at 8, and a without a place
  // comes last.
  expect(ids(positions.getProjectOrderedGroups({ projectId, entityManager }))).toBe('cba');
  expect(ids(positions.getProjectOrderedGroups({ projectId, parentId: 'b', entityManager }))).toBe('c');
  // The highest place is 8, and the one that is null doesn't count. A category goes exactly one
  // step further, while a task is only expected within that step.
  expect(positions.calculateNextGroupListPosition({ projectId, entityManager })).toBe(8 + step);
});

it('gathers the planner from boards in sight, and orders a zone by hand or by due date', () => {
  const { entityManager, aTask } = aBoard();
  entityManager.put('PROJECT', { _id: 'template', type: 'TEMPLATE' });
  entityManager.put('PROJECT', { _id: 'archived', archived: true });
  const inZone = (listPosition: number, zone: 'NOW' | 'LATER' = 'NOW') => ({ zones: { me: { zone, listPosition } } });
  const dueAt = (day: string) => ({ date: `2026-03-${day}T00:00:00.000Z`, hasTime: false });
  // Places and dates are set against each other: by hand b (1) comes before a (2), by date a (1
  // March) before b (2 March).
  aTask('a', { ...inZone(2), dueAt: dueAt('01') });
  aTask('b', { ...inZone(1), dueAt: dueAt('02'), projectId: null });
  // Each of the tasks from here to f has one reason to be missing from the list: another zone, a
  // template, an archived board, or nobody assigned. Their place 0 would put them first if they
  // were let in.
  aTask('c', inZone(0, 'LATER'));
  aTask('d', { ...inZone(0), projectId: 'template' });
  aTask('e', { ...inZone(0), projectId: 'archived' });
  aTask('f', { ...inZone(0), assigned: [] });
  const list = { zone: 'NOW', userId: 'me', entityManager } as const;
  expect(ids(positions.getZoneOrderedTasks(list))).toBe('ba');
  expect(ids(positions.getZoneOrderedTasks({ ...list, orderTasksBy: 'date' }))).toBe('ab');
  expectAfter(2, positions.calculateNextTaskZoneListPosition(list));
  // Planned by a program that gives no places.
  aTask('aa', { zones: { me: { zone: 'NOW' } }, permissions: { task: { value: 'YES' } }, projectId: null });
  // Reads as b, a, aa: the task without a place comes last.
  expect(ids(positions.getZoneOrderedTasks(list))).toBe('baaa');
  const next = positions.calculateNextTaskZoneListPosition(list);
  // By now aa has a place in the store, though none was given above. It lies after a's 2, and the
  // next free place lies after it in turn. Were it still missing, the 0 would fail the check.
  const placed = entityManager.getCollection('TASK').get('aa')?.getZones('me')?.listPosition ?? 0;
  expectAfter(2, placed);
  expectAfter(placed, next);
});

it('shows the schedule of a person by hand, and of everybody by date', () => {
  const { entityManager, aTask } = aBoard();
  const day = (text: string) => ({ date: `2026-03-${text}T00:00:00.000Z`, hasTime: false });
  aTask('a', { dueAt: day('02'), schedule: { me: { dueAtListPosition: 1 } } });
  aTask('b', { dueAt: day('01'), schedule: { me: { dueAtListPosition: 2 } } });
  aTask('c', { dueAt: day('03'), assigned: [] });
  const order = (userId: string) =>
    ids(positions.getScheduleOrderedTasks({ userId, taskAttribute: 'dueAt', entityManager }));
  // For "me" the places 1 and 2 decide, although b is due before a. For "anybody" the dates
  // decide, and c is missing because it is assigned to no one; "nobody" finds just that task.
  expect(['me', 'anybody', 'nobody'].map(order)).toEqual(['ab', 'ba', 'c']);
});

it('keeps several tasks in order that get new dates one after another', () => {
  const { entityManager, aTask } = aBoard();
  const day = (text: string) => ({ date: `2026-03-${text}T00:00:00.000Z`, hasTime: false });
  aTask('a', { startAt: day('01'), schedule: { me: { listPosition: 0 } } });
  aTask('b', { startAt: day('09'), schedule: { me: { listPosition: 8 } } });
  const order = new positions.ScheduleOrder({ userId: 'me', taskAttribute: 'startAt', entityManager });
  // The order has to remember what it has placed, as c and d are not in the store. On the 5th, c
  // goes between 0 and 8, at 4; d goes after c, at (4 + 8) / 2 = 6; a leaves its old place 0 for
  // the 6th and goes after d, at (6 + 8) / 2 = 7.
  expect([order.place('c', day('05')), order.place('d', day('05')), order.place('a', day('06'))]).toEqual([4, 6, 7]);
});

it('parts tasks that share a place before another one goes between them', () => {
  const { entityManager, projectId, aTask } = aBoard();
  const permissions = { task: { value: 'YES' } } as const;
  const dueAt = { date: '2026-03-01T00:00:00.000Z', hasTime: false };
  const placed = {
    projectListPosition: 5,
    urgencyListPosition: 5,
    zones: { me: { zone: 'NOW', listPosition: 5 } },
    schedule: { me: { listPosition: null, dueAtListPosition: 5 } },
  } as const;
  // All four stand at 5 in each order, so at first only their ids keep them apart.
  for (const id of ['a', 'b', 'c', 'd']) aTask(id, { projectId: null, permissions, dueAt, ...placed });
  const place = { previousTaskId: 'a', nextTaskId: 'b', ignoreTaskId: 'd', entityManager };
  const scheduled = { userId: 'me', taskAttribute: 'dueAt', entityManager } as const;
  const [zone, schedule] = [{ zone: 'NOW', userId: 'me', entityManager } as const, { ...scheduled, ...place }];
  const task = entityManager.getCollection('TASK').get('d');
  // No number lies between 5 and 5, so this call also has to move the tasks around the gap. The
  // test itself sets only d, and with the others still at one place d could only come before or
  // after all of them.
  const zoned = positions.calculateTaskZoneListPosition({ ...zone, ...place });
  task?.set({ zones: { me: { zone: 'NOW', listPosition: zoned } } });
  expect(ids(positions.getZoneOrderedTasks(zone))).toBe('adbc');
  const dueAtListPosition = positions.calculateTaskScheduleListPosition(schedule);
  task?.set({ schedule: { me: { listPosition: null, dueAtListPosition } } });
  expect(ids(positions.getScheduleOrderedTasks(scheduled))).toBe('adbc');

  entityManager
    .getCollection('PROJECT')
    .get(projectId)
    ?.set({ permissions: { project: { value: 'YES' } } });
  // Until now the tasks belonged to no board; they join one so that the order by
  // projectListPosition can be tried with the same neighbours.
  for (const id of ['a', 'b', 'c', 'd']) entityManager.getCollection('TASK').get(id)?.set({ projectId });
  task?.set({ projectListPosition: positions.calculateTaskGroupListPosition({ ...place, projectId }) });
  expect(ids(positions.getProjectOrderedTasks({ projectId, taskAttribute: 'groupId', entityManager }))).toBe('adbc');
});

it('is the same for everybody where members share a place, in whatever order they have come', () => {
  // Places and times of creation are the same for all members, so only their ids are left to order
  // them.
  const given = { listPosition: 1024, projectListPosition: 5, createdAt: '2026-03-01T00:00:00.000Z' };
  const subtask = { ...given, addedBy: 'me', addedAt: '', name: '', status: 'NOT_STARTED' } as const;
  const inOrderOf = (arrival: readonly string[]): string[] => {
    const { entityManager, projectId, aTask } = aBoard();
    for (const _id of arrival) {
      // Each screen has laid its branches out by itself.
      const relative = { x: 200, y: 50 * arrival.indexOf(_id) };
      entityManager.put('PAPER_ITEM', { ...given, _id, type: 'node', paperId: 'map', parentId: 'idea', relative });
      entityManager.put('PROJECT_BOARD_ITEM', {
        ...given,
        _id,
        type: 'note',
        projectBoardId: 'sheet',
        parentId: 'list',
      });
      entityManager.put('GROUP', { ...given, _id, projectId });
      aTask(_id, { ...given, subtasks: arrival.map((id) => ({ ...subtask, _id: id })) });
    }
    // One text for each kind of list; checklist items have _id instead of id, so they are mapped
    // first.
    return [
      ids(entityManager.getCollection('PAPER_ITEM').childrenOf('idea')),
      ids(entityManager.getCollection('PROJECT_BOARD_ITEM').childrenOf('list')),
      ids(positions.getProjectOrderedGroups({ projectId, entityManager })),
      ids(positions.getProjectOrderedTasks({ projectId, taskAttribute: 'groupId', entityManager })),
      ids((entityManager.getCollection('TASK').get('a')?.getOrderedSubtasks() ?? []).map(({ _id: id }) => ({ id }))),
    ];
  };
  expect(inOrderOf(['a', 'b', 'c'])).toEqual(Array(5).fill('abc'));
  // A list that kept the order of arrival, or went by the y of the branches, would give "cab"
  // here.
  expect(inOrderOf(['c', 'a', 'b'])).toEqual(Array(5).fill('abc'));
});

it('parts categories and checklist items that share a place before another one goes between them', () => {
  const { entityManager, projectId, board, aTask } = aBoard();
  board.set({ permissions: { 'project/group/update': { value: 'YES' } } });
  for (const _id of ['a', 'b', 'c']) entityManager.put('GROUP', { _id, projectId, listPosition: 8 });
  // No next category is named, so b has to be found as the one after a once c is ignored.
  const listPosition = positions.calculateGroupListPosition({
    projectId,
    previousGroupId: 'a',
    ignoreGroupId: 'c',
    entityManager,
  });
  entityManager.getCollection('GROUP').get('c')?.set({ listPosition });
  expect(ids(positions.getProjectOrderedGroups({ projectId, entityManager }))).toBe('acb');

  const item = { addedBy: 'me', addedAt: '', name: '', status: 'NOT_STARTED', listPosition: 8 } as const;
  const task = aTask('t', { subtasks: ['a', 'b', 'c'].map((_id) => ({ ...item, _id })) });
  const place = { taskId: 't', previousSubtaskId: 'a', ignoreSubtaskId: 'c', entityManager };
  const between = positions.calculateSubtaskListPosition(place);
  // Both items began at 8, with no room between them. Their places are read after the calculation
  // because it has to move them apart; c itself isn't written, only its new place is compared.
  expect(task.getSubtask('a')?.listPosition).toBeLessThan(between);
  expect(task.getSubtask('b')?.listPosition).toBeGreaterThan(between);
});
