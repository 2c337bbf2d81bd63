import { remindersAfterTaskChange } from '../../../shared/derive/date_reminder';
import type { Dependency } from '../../model/dependency';
import type { Task } from '../../model/task';
import type { RuledRun } from './ruled_run';
import { changeLocally } from './local_change';

/** The signed-in user's reminders go with a date that is gone, and are adjusted to one that gained or lost its time. */
function adjustReminders(
  task: Task,
  attribute: 'startAt' | 'dueAt' | 'importantDates',
  { entityManager }: RuledRun,
): void {
  const { user } = entityManager;
  if (!user) return;
  const reminders = entityManager.getCollection('DATE_REMINDER');
  const own = reminders.filterByEntityId(task.id).filterByUserId(user.id);
  // Only this date: each of the others has its own event.
  const before = { ...task.attributes, [attribute]: task.previous(attribute) };
  const records = own.models.map(({ attributes }) => attributes);
  for (const { id, patches } of remindersAfterTaskChange(before, task.attributes, records, () =>
    user.get('settings'),
  )) {
    const reminder = reminders.get(id);
    if (reminder) changeLocally(entityManager, reminder, patches);
  }
}

/**
 * Dates depend on the time zone of the person who changed them. What follows from somebody else's change comes from the service,
 * which knows it.
 */
function shiftDependants(task: Task | undefined, { entityManager }: RuledRun): void {
  if (entityManager.isWithinOwnEdit) task?.updateLocalDependantTasks(entityManager);
}

export function onChangeTaskStartAt(task: Task, run: RuledRun): void {
  adjustReminders(task, 'startAt', run);
  shiftDependants(task, run);
}

export function onChangeTaskDueAt(task: Task, run: RuledRun): void {
  adjustReminders(task, 'dueAt', run);
  shiftDependants(task, run);
}

export const onChangeTaskImportantDates = (task: Task, run: RuledRun): void =>
  adjustReminders(task, 'importantDates', run);

export function onAddDependency(dependency: Dependency, run: RuledRun): void {
  shiftDependants(run.entityManager.getCollection('TASK').get(dependency.get('predecessorTaskId')), run);
}
