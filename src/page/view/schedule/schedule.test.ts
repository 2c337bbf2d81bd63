import { afterEach, describe, expect, test, vi } from 'vitest';
import { scheduleFields } from '../../../shared/derive/list_position';
import { userDateOfDay } from '../../../shared/user_dates';
import { MemoryStore } from '../../collection/memory_store';
import { moveToDay } from './move_to_day';
import { weekOf } from './weeks';

afterEach(() => vi.unstubAllEnvs());

test.each([
  ['2026-05-04', '2026-05-04', 'This Week', 7],
  ['2026-05-04', '2026-05-10', 'This Week', 1],
  ['2026-05-11', '2026-05-10', 'Next Week', 7],
  ['2026-05-04', '2026-04-01', '4 May - 10 May', 7],
  ['2026-12-28', '2026-12-01', '28 Dec 2026 - 3 Jan 2027', 7],
])('the week of %s, seen on %s, is "%s" with %i days', (monday, today, title, dayCount) => {
  const week = weekOf(monday, today);
  expect([week.title, week.days.length]).toEqual([title, dayCount]);
});

describe.each([
  ['Asia/Tokyo', '2026-02-10T00:00:00.000Z', '2026-03-31T00:00:00.000Z'],
  // Across the change to summer time.
  ['America/New_York', '2026-02-10T14:00:00.000Z', '2026-03-31T13:00:00.000Z'],
])('in %s', (zone, nineBefore, nineAfter) => {
  const day = '2026-03-31';
  const timed = (date: string) => ({ date, hasTime: true });

  test.each([
    ['without a date gets that day', null, userDateOfDay(day)],
    ['without a time stays without', userDateOfDay('2026-02-10'), userDateOfDay(day)],
    ['at nine stays at nine', timed(nineBefore), timed(nineAfter)],
  ])('a task %s', (_name, before, after) => {
    vi.stubEnv('TZ', zone);
    const entityManager = new MemoryStore({ _id: 'ann' });
    for (const viewBy of ['startAt', 'dueAt'] as const) {
      const task = entityManager.put('TASK', { [viewBy]: before });
      moveToDay(task, { entityManager, viewBy, day });
      expect([task.get(viewBy), task.hasScheduleListPosition('ann', viewBy)]).toEqual([after, true]);
    }
  });
});

test('a repeat rule follows the due date, and goes with it; the start stays', () => {
  const entityManager = new MemoryStore({ _id: 'ann' });
  const [startAt, dueAt] = [userDateOfDay('2026-03-01'), userDateOfDay('2026-03-02')];
  const task = entityManager.put('TASK', { startAt, dueAt, repeats: { type: 'WEEK', frequency: 2, start: dueAt } });
  moveToDay(task, { entityManager, viewBy: 'dueAt', day: '2026-03-06' });
  expect(task.get('repeats')).toEqual({ type: 'WEEK', frequency: 2, start: userDateOfDay('2026-03-06') });
  moveToDay(task, { entityManager, viewBy: 'dueAt', day: null });
  expect(task.attributes).toMatchObject({ startAt, dueAt: null, repeats: null });
});

test.each(['startAt', 'dueAt'] as const)('a milestone has one date, also where the planner goes by %s', (viewBy) => {
  vi.stubEnv('TZ', 'UTC');
  const entityManager = new MemoryStore({ _id: 'ann' });
  const at = (date: string) => ({ date: `2026-03-${date}:00:00.000Z`, hasTime: true });
  const task = entityManager.put('TASK', { milestone: true, startAt: at('05T09'), dueAt: at('05T17') });
  const schedule = { ann: { [scheduleFields[viewBy]]: 100 } };
  const assigned = [{ userId: 'ann', byUserId: 'ann' }];
  entityManager.put('TASK', { _id: 'above', assigned, [viewBy]: at('02T09'), schedule });
  moveToDay(task, { entityManager, viewBy, day: '2026-03-02', previousTaskId: 'above' });
  expect(task.get('dueAt')).toEqual(at('02T17'));
  moveToDay(task, { entityManager, viewBy, day: null });
  expect(task.attributes).toMatchObject({ startAt: null, dueAt: null });
});
