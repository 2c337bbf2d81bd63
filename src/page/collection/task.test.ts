/*
 * Covers how a task collection filters, orders, groups and pages its tasks, above all where days
 * begin and end for people in different time zones. Tasks are written as an object from id to
 * attributes, and results are reduced to strings of ids, so one comparison checks both membership
 * and order. Tests that depend on today set the zone and the clock first; both are put back after
 * each test.
 */
import dayjs from 'dayjs';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Task } from '../model/task';
import { MemoryStore } from './memory_store';
import { CollectionTask } from './task';

type Attributes = Partial<Task['attributes']>;
/**
 * The keys become the ids, and their order in the object becomes the order of the collection.
 */
const tasksOf = (records: Record<string, Attributes>): CollectionTask =>
  new CollectionTask(Object.entries(records).map(([_id, attributes]) => new Task({ _id, ...attributes })));
const ids = (tasks: CollectionTask): string => tasks.pluck('_id').join(' ');
/**
 * A date without a time is stored as midnight UTC with hasTime false, whatever the zone of the
 * person.
 */
const day = (text: string) => ({ date: `${text}T00:00:00.000Z`, hasTime: false });
/**
 * Reads the text in the current time zone, so it has to be called after that zone has been set.
 */
const time = (local: string) => ({ date: dayjs(local).toISOString(), hasTime: true });
const grouped = (groups: Record<string, CollectionTask>) =>
  Object.fromEntries(Object.entries(groups).map(([key, tasks]) => [key, ids(tasks)]));

beforeEach(() => {
  // Only Date is replaced; timeouts and intervals keep running for real.
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

describe('the filter bar', () => {
  const assigned = [{ userId: 'me', byUserId: 'me' }];
  const zones = { me: { zone: 'NOW' } } as const;
  const tasks = tasksOf({
    a: { status: 'ON_HOLD', tags: ['x', 'y'], assigned, name: 'Milk' },
    b: { tags: ['x'], assigned, zones, projectId: 'board', importance: 'HIGH' },
    c: { startAt: day('2026-03-04'), zones, notes: 'no milk', size: 'LARGE' },
  });

  // Rows that keep everything show what sets no condition: an empty list, a false flag, or zones
  // without a loggedInUserId. The two status flags must both hold, which no task can satisfy. The
  // name nobody stands for unassigned tasks, and keywords ignore case and search names and notes.
  // Task c counts as unscheduled despite its zone because it is not assigned to me. With start:
  // null, a and b remain, so a task without a size passes as MEDIUM.
  test.each([
    [{ users: [], statusOnHold: false, zones: ['NOW'] }, 'a b c'],
    [{ statusOnHold: true, statusNotStarted: true }, ''],
    [{ users: ['me', 'nobody'] }, 'a b c'],
    [{ users: ['me', 'ann'], usersOperator: 'AND' }, ''],
    [{ tags: ['x', 'y'], tagsOperator: 'AND' }, 'a'],
    [{ tags: ['x'], tagsOperator: 'NEITHER' }, ''],
    [{ keywords: ['MILK'] }, 'a c'],
    [{ zones: [Task.UnscheduledZone], loggedInUserId: 'me' }, 'a c'],
    [{ projects: ['board'], importances: ['HIGH', 'VHIGH'] }, 'b'],
    [{ start: null, sizes: ['MEDIUM'] }, 'a b'],
    [{ start: '4 Mar 2026' }, 'c'],
    [{ due: '4 Mar 2026' }, ''],
  ])('%o keeps "%s"', (state, kept) => {
    // The rows have different shapes, and their operators are inferred as plain strings, so they
    // need a cast to the state's type.
    expect(ids(tasks.filterByState(state as Parameters<typeof tasks.filterByState>[0]))).toBe(kept);
  });

  test('that is empty leaves the collection as it is', () => {
    // Compares identity: without conditions the same collection comes back, not a copy.
    expect(tasks.filterByState({})).toBe(tasks);
  });
});

describe.each(['Asia/Tokyo', 'UTC', 'America/New_York'])('days in %s', (zone) => {
  beforeEach(() => {
    // Must come before the clock is set, as eight in the morning is worked out in this zone.
    vi.stubEnv('TZ', zone);
    vi.setSystemTime(dayjs('2026-03-04T08:00').toDate());
  });
  // A function and not a constant, because the timed entries depend on the zone, which is set only
  // when a test begins. The times sit right at both edges of the day: a minute before midnight and
  // midnight itself.
  const dates = () => ({
    past: day('2026-02-01'),
    yesterday: time('2026-03-03T23:59'),
    day: day('2026-03-04'),
    early: time('2026-03-04T00:00'),
    late: time('2026-03-04T23:59'),
    next: day('2026-03-05'),
    after: time('2026-03-05T00:00'),
  });
  // The extra task none has no date and shows where such tasks end up.
  const dated = (attribute: 'startAt' | 'dueAt') =>
    tasksOf(
      Object.fromEntries([...Object.entries(dates()).map(([id, date]) => [id, { [attribute]: date }]), ['none', {}]]),
    );

  test('are the user’s own', () => {
    const today = dayjs('2026-03-04T12:00');
    expect(ids(dated('startAt').filterByStartAt(today.startOf('day'), today.endOf('day')))).toBe('day early late');
    // Due today includes what is overdue, while the range for starts above keeps strictly to the
    // day.
    expect(ids(dated('dueAt').filterByDueAtToday())).toBe('past yesterday day early late');
    // Earlier starts are gathered under today, so past and yesterday appear there. Tasks without a
    // start are in no group.
    expect(grouped(dated('startAt').groupByStartAt())).toEqual({
      20260304: 'past yesterday day early late',
      20260305: 'next after',
    });
    // Overdue tasks get a group of their own under yesterday's key, even the one that was due
    // weeks ago.
    expect(grouped(dated('dueAt').groupByDueAt())).toEqual({
      20260303: 'past yesterday',
      20260304: 'day early late',
      20260305: 'next after',
    });
    // A task without a due date comes after all others.
    expect(ids(dated('dueAt').orderByDueAt())).toBe('past yesterday day early late next after none');
  });

  test('have a milestone on its date, whatever start it has kept', () => {
    const both = { startAt: day('2026-02-01'), dueAt: time('2026-03-06T23:00') };
    const tasks = tasksOf({ task: both, fair: { ...both, milestone: true } });
    // With the same dates, the ordinary task moves up to today because its start has passed, while
    // the milestone stands on its due date.
    expect(grouped(tasks.groupByStartAt())).toEqual({ 20260304: 'task', 20260306: 'fair' });
    expect(ids(tasks.filterByState({ start: '1 Feb 2026' }))).toBe('task');
    // This milestone has a start but no due date; the start then serves as its date for both the
    // order and the filter by due.
    const older = tasksOf({ none: {}, fair: { startAt: day('2026-03-05'), milestone: true } });
    expect(ids(older.orderByDueAt())).toBe('fair none');
    expect(ids(older.filterByState({ due: '5 Mar 2026' }))).toBe('fair');
  });

  test('gather no earlier work that was done before today', () => {
    const done = (date: string, completed: string): Attributes => ({
      startAt: day(date),
      dueAt: day(date),
      status: 'COMPLETED',
      completedAt: dayjs(completed).toISOString(),
    });
    // The minute of completion decides for earlier work: gone was finished just before midnight
    // and drops out, fresh at midnight and stays. The task early was completed before today, but
    // its own day is today, so it is kept.
    const tasks = tasksOf({
      gone: done('2026-03-03', '2026-03-03T23:59'),
      fresh: done('2026-03-03', '2026-03-04T00:00'),
      early: done('2026-03-04', '2026-03-02T12:00'),
    });
    expect(grouped(tasks.groupByStartAt())).toEqual({ 20260304: 'fresh early' });
    // By due date fresh goes to yesterday's group, like other work whose day has passed.
    expect(grouped(tasks.groupByDueAt())).toEqual({ 20260303: 'fresh', 20260304: 'early' });
  });

  test('hide a task only when it is completed on a day still to come', () => {
    const completed = (local: string): Attributes => ({
      status: 'COMPLETED',
      completedAt: dayjs(local).toISOString(),
    });
    // The clock stands at eight in the morning, so 23:00 is later but still today and remains
    // visible; midnight after it belongs to tomorrow.
    const tasks = tasksOf({ open: {}, done: completed('2026-03-04T23:00'), coming: completed('2026-03-05T00:00') });
    expect(ids(tasks.filterByNotCompleted())).toBe('open done');
    expect(tasks.models.map((task) => task.isCompletedAndHidden())).toEqual([false, false, true]);
    // With false as the second argument completed tasks go at once, even those of today.
    expect(ids(tasks.filterByNotCompleted(undefined, false))).toBe('open');
  });
});

describe('the archive', () => {
  // Task number n was archived n minutes before noon, except that all numbers listed in together
  // share the minute of the first. The ids are whole numbers, which objects list in rising order,
  // so the collection runs from newest to oldest.
  const archived = (count: number, together: readonly number[]) =>
    tasksOf(
      Object.fromEntries(
        Array.from({ length: count }, (_, index) => {
          const minute = together.includes(index + 1) ? together[0] : index + 1;
          const archivedAt = dayjs('2026-03-04T12:00:00.000Z')
            .subtract(minute ?? 0, 'minute')
            .toISOString();
          return [String(index + 1), { status: 'ARCHIVED', archivedAt } as const];
        }),
      ),
    );

  test('comes in pages that show each task once, however many were archived together', () => {
    // Tasks 20 to 23 share one minute, right where the first page of 20 would end.
    const tasks = archived(50, [20, 21, 22, 23]);
    const seen: string[] = [];
    let start: string | undefined = '2026-03-04T12:00:00.000Z';
    let page: CollectionTask;
    do {
      page = tasks.filterByArchivedAtLimit(start, 20);
      seen.push(...page.pluck('_id'));
      // The next page starts from the time of the last task seen. If a page ended amid tasks of
      // the same minute, that time could not tell the shown ones from the rest, and some would be
      // repeated or lost.
      start = page.last()?.get('archivedAt') ?? undefined;
    } while (page.more);
    expect(seen).toEqual(tasks.pluck('_id'));
  });

  test('gives one task more than asked for rather than a page for it alone', () => {
    // One task is left beyond the limit of 20, so the page takes all 21 and reports that no more
    // follow.
    const page = archived(21, []).filterByArchivedAtLimit('2026-03-04T12:00:00.000Z', 20);
    expect([page.length, page.more]).toEqual([21, false]);
  });
});

test('tasks of archived or unknown boards and categories go, free ones stay', () => {
  const store = new MemoryStore();
  store.put('PROJECT', { _id: 'open' });
  store.put('PROJECT', { _id: 'old', archived: true });
  store.put('GROUP', { _id: 'top', archived: true });
  // Not archived itself; it counts as archived through its parent.
  store.put('GROUP', { _id: 'below', parentId: 'top' });
  const tasks = tasksOf({
    free: {},
    open: { projectId: 'open' },
    old: { projectId: 'old' },
    done: { projectId: 'old', status: 'COMPLETED' },
    unknown: { projectId: 'gone' },
    below: { groupId: 'below' },
    lost: { groupId: 'gone' },
  });
  // Completed or not, tasks of the archived board go, and so does the one whose board is not in
  // the store.
  expect(ids(tasks.filterByNotInArchivedProject(store))).toBe('free open below lost');
  // With these two arguments both tasks of the board old come back, but an unknown board still
  // excludes its task.
  expect(ids(tasks.filterByNotInArchivedProject(store, true, ['old']))).toBe('free open old done below lost');
  expect(ids(tasks.filterByNotInArchivedGroup(store))).toBe('free open old done unknown');
});

test('orders put missing times first when they rise and last when they fall, and keep equal tasks in place', () => {
  const tasks = tasksOf({
    a: { completedAt: '2026-03-02T00:00:00.000Z', urgency: 'NORMAL' },
    b: { urgency: 'VHIGH' },
    c: { completedAt: '2026-03-01T00:00:00.000Z', urgency: 'NORMAL' },
    d: { urgency: 'VHIGH' },
  });
  // b and d have no completion time. They lead when the order rises and trail when it falls, and b
  // stands before d both times.
  expect([ids(tasks.orderByCompletedAt()), ids(tasks.orderByCompletedAt('desc'))]).toEqual(['b d c a', 'a c b d']);
  // The most urgent come first; a stays ahead of c because equals keep their order.
  expect(ids(tasks.orderByUrgency())).toBe('b d a c');
});

describe('tasks that people send each other', () => {
  const at = (date: number): string => dayjs(`2026-03-0${date}T12:00`).toISOString();
  const sent = (date: number) => [{ userId: 'ann', byUserId: 'me', addedAt: at(date) }];
  const view = {
    userIdsForProjectTasks: ['ann'],
    userIdsForProjectlessTasks: ['ann'],
    byUserIdsForProjectTasks: ['me'],
    byUserIdsForProjectlessTasks: ['me'],
  };
  // The task strange went to ann too, but bob sent it and not me, so it appears in none of the
  // results below.
  const tasks = tasksOf({
    first: { assigned: sent(1) },
    done: { assigned: sent(1), status: 'COMPLETED', completedAt: at(5) },
    mine: { createdBy: 'me', createdAt: at(3) },
    archived: { assigned: sent(2), status: 'ARCHIVED', archivedAt: at(6) },
    strange: {
      assigned: [{ userId: 'ann', byUserId: 'bob', addedAt: at(4) }],
      status: 'COMPLETED',
      completedAt: at(4),
    },
  });
  const entityManager = new MemoryStore();

  test('stand by the time they were sent or completed', () => {
    // The completed task stands by its completion on the fifth and so comes before first, which
    // was sent on the first: newest on top. The archived one is left out.
    expect(ids(tasks.getPeopleTasks({ ...view, entityManager, orderTasks: true }))).toBe('done first');
    // Counting creation as well brings in mine, whose third of the month falls between the other
    // two.
    expect(ids(tasks.getPeopleTasks({ ...view, entityManager, orderTasks: true, filterByCreatedAt: true }))).toBe(
      'done mine first',
    );
    // The archived task appears under the day it was sent, not the day it was archived, and mine
    // is missing because it was not sent to ann.
    expect(grouped(tasks.groupForPeopleView(view))).toEqual({
      20260301: 'first',
      20260302: 'archived',
      20260305: 'done',
    });
  });

  test('are found in a period by its ends as asked', () => {
    // The period begins at the exact moment of archiving, so the task is found only if the start
    // itself counts. It does by default, and the bracket in (] excludes it.
    const range = { periodStart: dayjs(at(6)), periodEnd: dayjs(at(7)), filterByArchived: true };
    expect(ids(tasks.getPeopleTasks({ ...view, entityManager, ...range }))).toBe('archived');
    expect(ids(tasks.getPeopleTasks({ ...view, entityManager, ...range, rangeInclusivity: '(]' }))).toBe('');
  });
});
