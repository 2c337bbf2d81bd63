/*
 * Checks how a change to one date of a task spreads to its other date, its repeat rule, its
 * reminders, its place in the planner and the tasks that depend on it. Each test takes a fresh
 * store with one task from aTask, calls the update methods with that store, and reads back the
 * attributes or the list of updates. Small helpers write the dates in the forms in which they are
 * picked and stored.
 */
import dayjs from 'dayjs';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { taskPermissions } from '../../shared/derive/permissions';
import { Events } from '../base/halvoran/events';
import type { Task } from '../model/task';
import { MemoryStore } from './memory_store';

/**
 * A day without a time is stored as midnight UTC in every time zone, so only its date part has
 * meaning.
 */
const day = (text: string) => ({ date: `2026-${text}T00:00:00.000Z`, hasTime: false });
/** What a picker reports for a local time such as "03-09 15:00", or for a day alone. */
const picked = (text: string) => ({ date: dayjs(`2026-${text}`), hasTime: text.includes(':') });
/**
 * The text is read as local time, so the resulting instant depends on the zone in force at the
 * moment of the call.
 */
const time = (text: string) => ({ date: dayjs(`2026-${text}`).toISOString(), hasTime: true });
const dates = (task: Task) => [task.get('startAt'), task.get('dueAt')];

/**
 * The store is returned under two names, as the update methods take it as entityManager.
 * Attributes are spread last, so a test can replace the assignment or the permissions.
 */
function aTask(attributes: Partial<Task['attributes']> = {}, settings = {}) {
  const store = new MemoryStore({ _id: 'me', settings });
  const assigned = [{ userId: 'me', byUserId: 'me' }];
  const permissions = taskPermissions(assigned, 'me');
  return {
    entityManager: store,
    store,
    task: store.put('TASK', { _id: 'task', assigned, permissions, ...attributes }),
  };
}

afterEach(() => {
  // Without this the last stubbed zone would stay in force for the tests that follow.
  vi.unstubAllEnvs();
});

// The zones lie ahead of UTC, on it and behind it. In Tokyo the picked 03-08 is the instant
// 03-07T15:00Z, yet the day stored must still be 03-08.
describe.each(['Asia/Tokyo', 'UTC', 'America/New_York'])('in %s', (zone) => {
  it('stores the picked day, and lets the due date follow a start that passes it', () => {
    // The zone must be set before any date is built, since the helpers read local time.
    vi.stubEnv('TZ', zone);
    const { task, entityManager } = aTask({ dueAt: day('03-09') });
    task.updateStartAt({ startAt: picked('03-08'), entityManager });
    expect(dates(task)).toEqual([day('03-08'), day('03-09')]);
    // The due date is the same day but has no time, so it takes the last minute of that day to
    // stay after 15:00.
    task.updateStartAt({ startAt: picked('03-09 15:00'), entityManager });
    expect(dates(task)).toEqual([time('03-09 15:00'), time('03-09 23:59')]);
    // In the other direction the start follows a due date that falls before it, and loses its
    // time.
    task.updateDueAt({ dueAt: picked('03-07'), entityManager });
    expect(dates(task)).toEqual([day('03-07'), day('03-07')]);
    task.updateStartAt({ startAt: null, entityManager });
    expect(dates(task)).toEqual([null, day('03-07')]);
  });
});

it('sets both dates in order, and keeps the repeat rule that comes with the due date', () => {
  const { task, entityManager } = aTask();
  const repeats = { type: 'WEEK', frequency: 2 } as const;
  // The due date picked lies before the start, so it is moved to the end of the start's day; the
  // repeat rule then begins at that corrected date, not at the picked one.
  task.updateStartAndDueAt({
    startAt: picked('03-09 10:00'),
    dueAt: { ...picked('03-08'), repeats },
    entityManager,
  });
  expect(dates(task)).toEqual([time('03-09 10:00'), time('03-09 23:59')]);
  expect(task.get('repeats')).toEqual({ ...repeats, start: time('03-09 23:59') });
  // A due date picked without a repeat rule clears the rule held so far.
  task.updateDueAt({ dueAt: picked('03-10'), entityManager });
  expect(task.get('repeats')).toBeNull();
});

it('makes one reminder for a new date, in one batch with it, unless the user wants none', () => {
  const { task, store, entityManager } = aTask();
  task.updateStartAt({ startAt: picked('03-09'), entityManager });
  // The second change finds a reminder already there; the match below also checks the length of
  // the list, so another one would fail.
  task.updateStartAt({ startAt: picked('03-10'), entityManager });
  expect(store.getCollection('DATE_REMINDER').models.map(({ attributes }) => attributes)).toMatchObject([
    { type: 'TASK_START', entityId: 'task', userId: 'me', remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' },
  ]);
  expect(store.updates[0]).toMatchObject({ batchId: 'batch-1' });

  const quiet = aTask({}, { createDefaultDateReminders: false });
  quiet.task.updateDueAt({ dueAt: picked('03-09'), entityManager: quiet.store });
  expect(quiet.store.getCollection('DATE_REMINDER')).toHaveLength(0);
});

it('makes no second reminder for the date of a milestone that had only a start', () => {
  const { task, store, entityManager } = aTask({ milestone: true, startAt: day('03-08') });
  store.put('DATE_REMINDER', { type: 'TASK_START', entityId: 'task', userId: 'me' });
  task.updateDueAt({ dueAt: picked('03-09'), entityManager });
  expect(store.getCollection('DATE_REMINDER')).toHaveLength(1);
});

it('sends the reminders that a date without its time needs, though a local rule has adjusted them already', () => {
  const { task, store, entityManager } = aTask({ startAt: time('03-08 09:00'), dueAt: time('03-09 09:00') });
  const reminder = store.put('DATE_REMINDER', { type: 'TASK_DUE', entityId: 'task', userId: 'me' });
  // This reminder belongs to someone else and must not appear among those sent.
  store.put('DATE_REMINDER', { type: 'TASK_DUE', entityId: 'task', userId: 'other' });
  // The listener changes the reminder while the task is being updated, so the reminder already
  // holds '09:00' locally. The value must be sent all the same, because this change never went to
  // the server.
  task.on('change:dueAt', () => {
    const patches = [{ op: 'UPDATE' as const, path: '/remindBeforeAtTime', value: '09:00' }];
    store.updateEntity({ entity: reminder, patches, sendToServer: false });
  });
  task.updateStartAt({ startAt: picked('03-08'), entityManager });
  // Leaves out the update of the task itself and that of the listener, which passes no batchId.
  const sent = store.updates.filter(({ entity, batchId }) => entity !== task && batchId);
  expect(sent).toMatchObject([{ entity: reminder, patches: [{ value: 1 }, { value: 'DAYS' }, { value: '09:00' }] }]);
});

it('places the task in the planner by its date, or where it was dropped', () => {
  const { task, store, entityManager } = aTask();
  const assigned = task.get('assigned');
  // Positions don't follow the dates throughout: 'c' is earlier than 'b' but stands after it.
  for (const [_id, text, listPosition] of [
    ['a', '03-05', 100],
    ['b', '03-07', 200],
    ['c', '03-06', 300],
  ] as const) {
    store.put('TASK', { _id, assigned, startAt: day(text), schedule: { me: { listPosition } } });
  }
  const place = (): unknown => task.get('schedule')['me']?.listPosition;
  task.updateStartAt({ startAt: picked('03-05'), entityManager });
  // The place is halfway between 'a' at 100, which has the same date, and 'b' at 200, which is
  // later.
  expect(place()).toBe(150);
  task.updateStartAt({ startAt: picked('03-04'), entityManager });
  expect(place()).toBeLessThan(100);
  // A given previous task outweighs the date: halfway between 'b' at 200 and 'c' at 300 is 250.
  task.updateStartAt({ startAt: picked('03-04'), previousTaskId: 'b', entityManager });
  expect(place()).toBe(250);
});

it('adds and changes further dates, whose start never comes after their end', () => {
  const { task, store, entityManager } = aTask();
  // When an entry is added, the end wins: the start is pulled back from 03-09 to 03-08. When only
  // the start is changed later, the end follows it instead.
  const attributes = { id: 'fair', notes: ' Fair ', startAt: picked('03-09'), endAt: picked('03-08') };
  task.addImportantDate({ entityManager, attributes });
  const entry = () => task.get('importantDates')[0];
  expect(entry()).toEqual({ _id: 'fair', notes: 'Fair', startAt: day('03-08'), endAt: day('03-08') });
  expect(store.getCollection('DATE_REMINDER').first()?.getDate(store)).toEqual(day('03-08'));

  const change = { entityManager, importantDateId: 'fair' };
  task.updateImportantDate({ ...change, updates: { startAt: picked('03-10 12:00') } });
  expect(entry()).toMatchObject({ startAt: time('03-10 12:00'), endAt: time('03-10 23:59') });
  expect(store.getCollection('DATE_REMINDER').first()?.get('remindBeforeType')).toBe('MINUTES');
  // An empty object as the end clears it, while the start, not mentioned, is kept.
  task.updateImportantDate({ ...change, updates: { endAt: {}, notes: 'Later' } });
  expect(entry()).toEqual({ _id: 'fair', notes: 'Later', startAt: time('03-10 12:00'), endAt: null });
});

describe('dependent tasks', () => {
  function aBoard(autoUpdateDependantTaskDates = true) {
    const { task, store } = aTask({ projectId: 'board', dueAt: day('03-10') });
    store.put('PROJECT', { _id: 'board', autoUpdateDependantTaskDates });
    // The start lies before the predecessor's due date of 03-10, so it moves to the day after,
    // 03-11; the due date moves by the same two days, from 03-12 to 03-14.
    const next = store.put('TASK', { _id: 'next', projectId: 'board', startAt: day('03-09'), dueAt: day('03-12') });
    const link = { projectId: 'board', predecessorTaskId: 'task', successorTaskId: 'next' };
    const dependency = store.put('DEPENDENCY', { _id: 'link', ...link });
    return { task, store, next, dependency };
  }

  it('move silently and on this client only, and one event names them', () => {
    const { task, store, next } = aBoard();
    const told = vi.fn();
    const changed = vi.fn();
    Events.on('dependantTasksUpdated', told);
    next.on('change', changed);
    task.updateLocalDependantTasks(store);
    // Events is shared between tests, so the handler has to be taken off again.
    Events.off('dependantTasksUpdated', told);
    expect(dates(next)).toEqual([day('03-11'), day('03-14')]);
    expect(told).toHaveBeenCalledExactlyOnceWith(['next']);
    expect(changed).not.toHaveBeenCalled();
    expect(store.updates).toMatchObject([{ entity: next, sendToServer: false, silent: true }]);
  });

  it('stay on a board that doesn’t ask for it', () => {
    const { task, store } = aBoard(false);
    task.updateLocalDependantTasks(store);
    expect(store.updates).toEqual([]);
  });

  it('are linked once, and never in a circle', () => {
    const { task, store, next, dependency } = aBoard();
    const third = store.put('TASK', { _id: 'third', projectId: 'board' });
    expect(task.canAddTaskAsSuccessor('next', store)).toBe(false);
    expect(next.canAddTaskAsSuccessor('task', store)).toBe(false);
    expect(task.canAddTaskAsSuccessor('', store)).toBe(false);
    // A link from 'third' to 'task' only lengthens the chain that leads on to 'next', and closes
    // no circle.
    expect(third.canAddTaskAsSuccessor('task', store)).toBe(true);
    const dependencies = store.getCollection('DEPENDENCY');
    const back = { projectId: 'board', predecessorTaskId: 'next', successorTaskId: 'task' };
    // The reverse link would close a circle with the existing one; with that one ignored, as when
    // it is being replaced, nothing is left to close.
    expect(dependencies.checkCreatingCyclicDependency({ ...back, ignoreDependencyId: dependency.id })).toBe(false);
    expect(dependencies.filterByStartOrEndTask('next').models).toEqual([dependency]);
  });
});
