/*
 * Checks three collections of the in-memory store: reminders of dates, reminders of tasks and the
 * history of tasks. The records have ids of one letter, and joining these gives a short word that
 * shows both which records were found and in what order.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { MemoryStore } from './memory_store';

const ids = (list: Iterable<{ id: string }>): string => [...list].map(({ id }) => id).join('');
/**
 * Takes the day and the minute, so 08T09:00 means nine o'clock UTC on the eighth.
 */
const at = (date: string) => ({ remindAt: { date: `2026-03-${date}:00.000Z`, hasTime: true } });

afterEach(() => {
  // Puts the time zone back, so that a stub from one test does not shift the times of another.
  vi.unstubAllEnvs();
});

it('finds the reminders of a date, and those whose date has gone', () => {
  const store = new MemoryStore({ _id: 'me' });
  const startAt = { date: '2026-03-09T00:00:00.000Z', hasTime: false };
  store.put('TASK', { _id: 'task', startAt, importantDates: [{ _id: 'fair', notes: '', startAt, endAt: null }] });
  const important = (importantDateId: string) => ({ type: 'TASK_IMPORTANT_DATE' as const, data: { importantDateId } });
  const about = { entityId: 'task', userId: 'me' };
  store.put('DATE_REMINDER', { _id: 'a', ...about, type: 'TASK_START', ...at('08T09:00') });
  store.put('DATE_REMINDER', { _id: 'b', ...about, type: 'TASK_DUE' });
  store.put('DATE_REMINDER', { _id: 'c', ...about, ...important('fair'), ...at('07T09:00') });
  store.put('DATE_REMINDER', { _id: 'd', ...about, ...important('gone'), userId: 'other' });
  const reminders = store.getCollection('DATE_REMINDER');
  // Reminder a has the task's start and c an important date that the task lists. The task has no
  // due date for b, and d names an important date that is not there.
  expect(ids(reminders.filterByHasDate(store))).toBe('ac');
  expect(ids(reminders.filterByData({ importantDateId: 'gone' }))).toBe('d');
  // Empty data sets no condition, so all four come back.
  expect(ids(reminders.filterByData({}))).toBe('abcd');
  // Of the user's three, b has no time and comes first, then c on the seventh and a on the eighth.
  expect(ids(reminders.filterByUserId('me').orderByRemindAt())).toBe('bca');
});

it('leaves deleted reminders out of those of one task only', () => {
  const store = new MemoryStore();
  const gone = store.put('REMINDER', { _id: 'a', taskId: 'task', ...at('09T09:00') });
  store.put('REMINDER', { _id: 'b', taskId: 'task', ...at('08T09:00') });
  store.put('REMINDER', { _id: 'c', taskId: 'task' });
  const all = store.getCollection('REMINDER').filterByTaskIds(['task']);
  expect(ids(all.orderByRemindAt())).toBe('cba');
  // Deleting after the collection was taken shows that both queries read the current state: the
  // one for a single task drops a, the one for several keeps it.
  gone.set({ deleted: true });
  expect(ids(all.filterByTaskId('task'))).toBe('bc');
  expect(ids(all.filterByTaskIds(['task']))).toBe('abc');
});

it('reads a reminder without a time as its day, wherever the person is', () => {
  // A zone behind UTC is needed here: midnight UTC is still the evening before, so reading the day
  // as a moment would give the eighth, as the timed reminder below does.
  vi.stubEnv('TZ', 'America/New_York');
  const remindAt = { date: '2026-03-09T00:00:00.000Z', hasTime: false };
  const store = new MemoryStore();
  expect(store.put('REMINDER', { remindAt }).getRemindAt()?.format('D HH:mm')).toBe('9 00:00');
  const timed = store.put('REMINDER', { remindAt: { ...remindAt, hasTime: true } });
  expect(timed.getRemindAt()?.format('D HH:mm')).toBe('8 20:00');
});

it('lists the history newest first, whatever the order in which it came', () => {
  const store = new MemoryStore();
  const user = { _id: 'me' };
  store.put('TASK_FEED_ITEM', { _id: 'b', taskId: 'task', type: 'UPDATE_STATUS', data: { value: 'COMPLETED' }, user });
  store.put('TASK_FEED_ITEM', { _id: 'c', taskId: 'task', type: 'UPDATE_COMMENTS_ADD' });
  store.put('TASK_FEED_ITEM', { _id: 'a', taskId: 'task', type: 'UPDATE_STATUS', data: { value: 'ON_HOLD' }, user });
  store.put('TASK_FEED_ITEM', { _id: 'd', taskId: null, type: 'PROJECT_CREATE' });
  const feed = store.getCollection('TASK_FEED_ITEM');
  // They were put as b, c, a, d and carry no creation time, so here the ids decide, in falling
  // order.
  expect(ids(feed)).toBe('dcba');
  expect(ids(feed.filterByTaskId('task'))).toBe('cba');
  expect(ids(feed.filterByCreatedByUser('me'))).toBe('ba');
  // In the order d, c, b, a only b is a change of status to COMPLETED; a has the same type but
  // another value.
  expect(feed.models.map((item) => item.isTaskCompleted())).toEqual([false, false, true, false]);
});
