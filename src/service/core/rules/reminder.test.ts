import { expect, test } from 'vitest';
import { ann } from '../../test_people';
import { set } from '../../test_service';

test('a reminder for a day follows the clock of where the person is', async () => {
  await ann.update('USER', ann.userId, set('timezone', 'Europe/Berlin'));
  const dueAt = { date: '2030-01-10T00:00:00.000Z', hasTime: false };
  const entityId = await ann.createTask({ name: 'Call', dueAt });
  const remindBefore = { remindBeforeDuration: 0, remindBeforeType: 'DAYS', remindBeforeAtTime: '09:00' };
  const id = await ann.create('DATE_REMINDER', { type: 'TASK_DUE', entityId, data: {}, ...remindBefore });
  const reminder = async (): Promise<unknown> => (await ann.entity('date-reminders', id)).body['dateReminder'];
  expect(await reminder()).toMatchObject({ remindAt: { date: '2030-01-10T08:00:00.000Z' } });
  await ann.update('USER', ann.userId, set('timezone', 'America/New_York'));
  expect(await reminder()).toMatchObject({ remindAt: { date: '2030-01-10T14:00:00.000Z' }, processed: false });
});

test('nobody is reminded of the start that a milestone has kept, until it is a task again', async () => {
  const startAt = { date: '2030-01-10T09:00:00.000Z', hasTime: true };
  const entityId = await ann.createTask({ name: 'Opening', startAt, dueAt: startAt });
  const remindBefore = { remindBeforeDuration: 0, remindBeforeType: 'MINUTES', remindBeforeAtTime: null };
  const id = await ann.create('DATE_REMINDER', { type: 'TASK_START', entityId, data: {}, ...remindBefore });
  const reminder = async (): Promise<unknown> => (await ann.entity('date-reminders', id)).body['dateReminder'];
  await ann.update('TASK', entityId, set('milestone', true));
  expect(await reminder()).toMatchObject({ remindAt: null, deleted: false });
  await ann.update('TASK', entityId, set('milestone', false));
  expect(await reminder()).toMatchObject({ remindAt: { date: startAt.date }, processed: false });
});

test.each([
  ['a task', false],
  // As one was stored that had no due date when it was marked.
  ['a milestone', true],
])('the reminders of the only start of %s go on with the date of the milestone', async (_name, milestone) => {
  const startAt = { date: '2030-01-10T09:00:00.000Z', hasTime: true };
  const entityId = await ann.createTask({ name: 'Opening', startAt, dueAt: null, milestone });
  const remindBefore = { remindBeforeDuration: 3, remindBeforeType: 'DAYS', remindBeforeAtTime: null };
  const id = await ann.create('DATE_REMINDER', { type: 'TASK_START', entityId, data: {}, ...remindBefore });
  const reminder = async (): Promise<unknown> => (await ann.entity('date-reminders', id)).body['dateReminder'];
  expect(await reminder()).toMatchObject({ remindAt: { date: '2030-01-07T09:00:00.000Z' } });
  const dueAt = { date: '2030-01-20T00:00:00.000Z', hasTime: false };
  await ann.update('TASK', entityId, set('milestone', true), set('dueAt', dueAt));
  expect(await reminder()).toMatchObject({
    type: 'TASK_DUE',
    remindBeforeAtTime: '09:00',
    remindAt: { date: '2030-01-17T09:00:00.000Z' },
  });
});
