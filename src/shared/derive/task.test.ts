import { describe, expect, test } from 'vitest';
import { type RepeatRule, type Status, taskDefaults } from '../protocol/fields/task';
import type { EntityRecord } from '../protocol/kinds';
import { patchedAttributes } from '../protocol/patch';
import { membersOnly, patchesAfterAssignment } from './task_people';
import { nextRepeatDay, nextTaskOf } from './task_repeat';
import { patchesAfterStatusChange, statusOfProgress, statusPatches } from './task_status';

const aTaskRecord = (given: Partial<EntityRecord<'TASK'>> = {}): EntityRecord<'TASK'> => ({
  _id: 'task',
  version: 1,
  createdAt: '2026-01-01T00:00:00.000Z',
  deleted: false,
  deletedBy: null,
  deletedAt: null,
  ...taskDefaults(),
  ...given,
});

const acting = { userId: 'ann', now: '2026-03-04T10:00:00.000Z' };

const applied = (task: ReturnType<typeof aTaskRecord>, status: Status): Record<string, unknown> => ({
  ...task,
  ...patchedAttributes({ ...task }, [
    ...statusPatches(task, status),
    ...patchesAfterStatusChange(task.status, status, acting),
  ]),
});

describe('status', () => {
  const done = aTaskRecord({
    status: 'COMPLETED',
    percentComplete: 100,
    completedAt: '2026-03-01T00:00:00.000Z',
    completedBy: 'bob',
    congrats: [{ userId: 'cid', addedAt: '2026-03-01T00:00:00.000Z' }],
  });

  test('a completed task is done, stamped and no longer repeats', () => {
    const task = aTaskRecord({
      percentComplete: 40,
      repeats: { type: 'DAY', frequency: 1, start: { date: '2026-03-04T00:00:00.000Z', hasTime: false } },
    });
    expect(applied(task, 'COMPLETED')).toMatchObject({
      percentComplete: 100,
      completedAt: acting.now,
      completedBy: 'ann',
      archivedAt: null,
      repeats: null,
    });
  });

  test('archiving keeps who completed the task; taking it up again forgets both', () => {
    const archived = applied(done, 'ARCHIVED');
    expect(archived).toMatchObject({ completedBy: 'bob', archivedBy: 'ann', archivedAt: acting.now, congrats: [] });
    expect(applied(aTaskRecord(archived), 'IN_PROGRESS')).toMatchObject({
      completedBy: null,
      completedAt: null,
      archivedBy: null,
      percentComplete: 100,
    });
  });

  test.each<[Status, number, boolean, Status | undefined]>([
    ['IN_PROGRESS', 100, false, 'COMPLETED'],
    ['IN_PROGRESS', 100, true, 'ARCHIVED'],
    ['COMPLETED', 100, true, undefined],
    ['ON_HOLD', 0, false, 'NOT_STARTED'],
    ['NOT_STARTED', 0, false, undefined],
    ['COMPLETED', 50, false, 'IN_PROGRESS'],
    ['IN_PROGRESS', 50, false, undefined],
  ])('%s at %i %% (archived when done: %s) becomes %s', (status, percentComplete, isArchivedWhenDone, next) => {
    expect(statusOfProgress(aTaskRecord({ status }), percentComplete, isArchivedWhenDone)).toBe(next);
  });
});

describe('people', () => {
  const assigned = (...ids: string[]) => ids.map((userId) => ({ userId, byUserId: 'ann', addedAt: acting.now }));

  test('who is newly assigned follows the task, once', () => {
    const before = aTaskRecord({ assigned: assigned('ann'), followers: [{ userId: 'bob' }] });
    const after = { ...before, assigned: assigned('ann', 'bob', 'cid') };
    const { followers } = patchedAttributes({ ...after }, patchesAfterAssignment(before, after));
    expect(followers).toEqual([{ userId: 'bob' }, { userId: 'cid' }]);
  });

  test('on another board only its members stay', () => {
    const task = aTaskRecord({ assigned: assigned('ann', 'bob'), followers: [{ userId: 'cid' }, { userId: 'bob' }] });
    expect(patchedAttributes({ ...task }, membersOnly(task, ['bob', 'dan']))).toEqual({
      assigned: assigned('bob'),
      followers: [{ userId: 'bob' }],
    });
  });
});

describe('repetition', () => {
  const day = (date: string) => ({ date: `${date}T00:00:00.000Z`, hasTime: false });
  const rule = (type: RepeatRule['type'], frequency = 1, start = '2026-01-31'): RepeatRule => ({
    type,
    frequency,
    start: day(start),
  });

  test.each<[string, RepeatRule, string]>([
    ['2026-03-06', rule('DAY', 3), '2026-03-09'],
    ['2026-03-06', rule('WEEKDAY'), '2026-03-09'],
    ['2026-03-05', rule('WEEKDAY', 3), '2026-03-10'],
    ['2026-03-06', rule('WEEK', 2), '2026-03-20'],
    ['2026-01-31', rule('MONTH'), '2026-02-28'],
    ['2026-02-28', rule('MONTH'), '2026-03-31'],
    ['2024-02-29', rule('YEAR', 1, '2024-02-29'), '2025-02-28'],
    ['2026-03-06', rule('DAY', 0), '2026-03-07'],
  ])('after %s comes the next turn of %o', (from, repeats, next) => {
    expect(nextRepeatDay(from, repeats, 'UTC')).toBe(next);
  });

  test('the next task keeps the time of day and the distance of its dates across a change of the clocks', () => {
    const task = aTaskRecord({
      status: 'COMPLETED',
      percentComplete: 100,
      startAt: day('2026-03-27'),
      dueAt: { date: '2026-03-28T08:00:00.000Z', hasTime: true },
      repeats: rule('WEEK', 1, '2026-03-28'),
      subtasks: [{ _id: 's', addedBy: 'ann', addedAt: acting.now, name: 'a', status: 'COMPLETED', listPosition: 1 }],
    });
    let count = 0;
    const next = nextTaskOf(task, {
      now: '2026-03-28T09:00:00.000Z',
      timeZone: 'Europe/Berlin',
      newId: () => `new-${count++}`,
    });
    expect(next).toMatchObject({
      status: 'NOT_STARTED',
      percentComplete: 0,
      startAt: day('2026-04-03'),
      dueAt: { date: '2026-04-04T07:00:00.000Z', hasTime: true },
      repeats: task.repeats,
      subtasks: [{ name: 'a', status: 'NOT_STARTED' }],
    });
    expect(next?._id).not.toBe(task._id);
  });

  test('turns that are over are left out', () => {
    const task = aTaskRecord({ dueAt: day('2026-02-01'), repeats: rule('WEEK', 1, '2026-02-01') });
    const next = nextTaskOf(task, { now: acting.now, timeZone: 'UTC', newId: () => 'new' });
    expect(next?.dueAt).toEqual(day('2026-03-08'));
  });

  test.for([
    ['MONTH', '2025-12-31', '2026-01-01', ['2026-02-01', '2026-03-01']],
    ['MONTH', '2025-12-31', '2026-01-29', ['2026-02-28', '2026-03-29']],
    ['MONTH', '2025-12-31', '2026-02-28', ['2026-03-31', '2026-04-30']],
    ['YEAR', '2025-12-31', '2026-01-01', ['2027-01-01', '2028-01-01']],
  ] as const)('a rule of every %s from %s leaves nothing out once the due date has followed to %s', (row) => {
    const [type, start, due, turns] = row;
    let task = aTaskRecord({ dueAt: day(due), repeats: rule(type, 1, start) });
    for (const turn of turns) {
      task = nextTaskOf(task, { now: '2026-01-01T09:00:00.000Z', timeZone: 'UTC', newId: () => 'new' }) ?? task;
      expect(task.dueAt).toEqual(day(turn));
    }
  });

  test.for([
    ['DAY', '2026-03-06'],
    ['WEEKDAY', '2026-03-04'],
    ['WEEK', '2026-03-09'],
  ] as const)('a rule of every third %s keeps its beat over weeks that are over', ([type, due]) => {
    const task = aTaskRecord({ dueAt: day('2026-01-05'), repeats: rule(type, 3, '2026-01-05') });
    const next = nextTaskOf(task, { now: '2026-03-04T09:00:00.000Z', timeZone: 'UTC', newId: () => 'new' });
    expect(next?.dueAt).toEqual(day(due));
  });
});
