/*
 * Pins which face the frog panel chooses, one row per situation, asked at noon of 9 May 2026. A
 * row gives the fields of the stored frog, or none, with the person's answers and the kind that
 * chooseFace must return.
 */
import { expect, test } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import { chooseFace, type FrogAnswers } from './frogs';

/**
 * A time without a zone is read as local, so 23:50 and 00:10 fall on two days in the machine's own
 * zone, as localDayOf needs.
 */
const at = (localTime: string): string => new Date(localTime).toISOString();
const [yesterday, morning, noon] = [at('2026-05-08T23:50'), at('2026-05-09T00:10'), at('2026-05-09T12:00')];

test.each<[string, object | undefined, FrogAnswers, string]>([
  ['there is none', undefined, {}, 'pick'],
  ['the question is put off', undefined, { putOffUntil: at('2026-05-09T12:15') }, 'empty'],
  ['that time has passed', undefined, { putOffUntil: morning }, 'pick'],
  ['it is of today', { createdAt: morning }, {}, 'task'],
  ['it is of yesterday', { createdAt: yesterday }, { stillWorkingOn: '2026-05-08' }, 'reminder'],
  ['that was answered today', { createdAt: yesterday }, { stillWorkingOn: '2026-05-09' }, 'task'],
  ['it was eaten today', { completedAt: morning }, {}, 'eaten'],
  ['it was eaten yesterday', { completedAt: yesterday }, {}, 'pick'],
  ['its task was deleted', { createdAt: yesterday, taskId: 'gone' }, {}, 'pick'],
  ['its task went to others', { createdAt: morning, taskId: 'given' }, {}, 'pick'],
])('the face of the frog when %s', (_name, frog, answers, kind) => {
  // The task named given has no assignment, so ann's frog on it counts as none.
  const store = new MemoryStore({ _id: 'ann' });
  const task = store.put('TASK', { assigned: [{ userId: 'ann', byUserId: 'ann' }] });
  store.put('TASK', { _id: 'given' });
  if (frog) store.put('FROG', { taskId: task.id, ...frog });
  expect(chooseFace(store, answers, noon).kind).toBe(kind);
});
