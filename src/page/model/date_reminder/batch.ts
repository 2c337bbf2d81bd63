import { isRemindedByTime, isStartReplaced, remindedDate } from '../../../shared/derive/date_reminder';
import type {
  DateReminderData,
  DateReminderFields,
  DateReminderType,
} from '../../../shared/protocol/fields/date_reminder';
import { type Patch, patchedAttributes } from '../../../shared/protocol/patch';
import type { CollectionDateReminder } from '../../collection/date_reminder';
import type { EntityStore } from '../../collection/entities';
import type { DateReminder } from '../date_reminder';
import { hasTaskPermission } from '../permissions/permissions';
import type { Task } from '../task';
import { createRemindBeforeUpdatePatches, generateAttributes } from './util';

export interface NewReminder {
  type: DateReminderType;
  data?: DateReminderData;
}

interface TaskChange {
  task: Task;
  patches: readonly Patch[];
  /** For new important dates. Those for a new start or due date come by themselves. */
  newReminders?: readonly NewReminder[];
  entityManager: EntityStore;
}

const patchedTask = (task: Task, patches: readonly Patch[]): Task['attributes'] => ({
  ...task.attributes,
  ...patchedAttributes(task.attributes, patches),
});

/**
 * Changes the task together with the signed-in user's reminders of its dates: all of it reaches the service, or nothing.
 * Answers whether it was done.
 */
export function updateWithReminders({ task, patches, newReminders = [], entityManager }: TaskChange): boolean {
  // Judged before the task changes: the rules that follow its change adjust the local reminders, and then nothing would
  // be left to send.
  const after = patchedTask(task, patches);
  const adjusted = adjustedReminders(task, after, entityManager);
  const added = [...remindersOfNewDates(task, after, entityManager), ...newReminders];
  const batchId = entityManager.beginBatch();
  const update = (entity: Task | DateReminder, changes: readonly Patch[]): boolean =>
    entityManager.addBatchItemOrRollback({
      batchId,
      addItem: () => entityManager.updateEntity({ entity, patches: changes, batchId }),
    });
  const isDone =
    update(task, patches) &&
    added.every((reminder) => createDefaultReminder(task, reminder, batchId, entityManager)) &&
    adjusted.every(({ reminder, changes }) => update(reminder, changes));
  if (isDone) entityManager.commitBatch({ batchId });
  return isDone;
}

/** Reminds the person of the dates that a task was made with. */
export function remindOfFirstDates(task: Task, entityManager: EntityStore): void {
  for (const type of ['TASK_START', 'TASK_DUE'] as const) {
    const attributes = defaultReminder(task, { type }, entityManager);
    if (attributes) entityManager.addEntity({ entityType: 'DATE_REMINDER', attributes });
  }
}

/** None when the person wants none, or the task has no such date or, on a template, no reminders at all. */
function defaultReminder(
  task: Task,
  reminder: NewReminder,
  entityManager: EntityStore,
): DateReminderFields | undefined {
  const { user } = entityManager;
  if (!user || user.getSetting('createDefaultDateReminders') === false) return undefined;
  const board = task.getProject(task.get('projectId'), entityManager);
  if (!hasTaskPermission('dateReminder/create', task, board, user.id)) return undefined;
  return generateAttributes({ ...reminder, entityId: task.id, user, entityManager });
}

function createDefaultReminder(
  task: Task,
  reminder: NewReminder,
  batchId: string,
  entityManager: EntityStore,
): boolean {
  const attributes = defaultReminder(task, reminder, entityManager);
  if (!attributes) return true;
  return entityManager.addBatchItemOrRollback({
    batchId,
    addItem: () => entityManager.addEntity({ entityType: 'DATE_REMINDER', attributes, batchId }),
  });
}

const remindersOf = (userId: string, task: Task, entityManager: EntityStore): CollectionDateReminder =>
  entityManager.getCollection('DATE_REMINDER').filterByEntityId(task.id).filterByUserId(userId);

/** For the start and the due date that the task has only now. A due date that replaces a start goes on with the reminders of that. */
function remindersOfNewDates(task: Task, after: Task['attributes'], entityManager: EntityStore): NewReminder[] {
  const { user } = entityManager;
  if (!user) return [];
  const { startAt, dueAt } = task.attributes;
  const goesOn =
    isStartReplaced(task.attributes, after) &&
    !remindersOf(user.id, task, entityManager).filterByType('TASK_START').isEmpty();
  const added: NewReminder[] = [];
  if (!startAt && after.startAt) added.push({ type: 'TASK_START' });
  if (!dueAt && after.dueAt && !goesOn) added.push({ type: 'TASK_DUE' });
  return added;
}

/** The user's reminders whose date gains or loses its time by the change. */
function adjustedReminders(task: Task, after: Task['attributes'], entityManager: EntityStore) {
  const { user } = entityManager;
  if (!user) return [];
  return remindersOf(user.id, task, entityManager).models.flatMap((reminder) => {
    const { type, data } = reminder.attributes;
    const former = remindedDate(task.attributes, type, data);
    const date = remindedDate(after, type, data);
    if (!former || !date || isRemindedByTime(former) === isRemindedByTime(date)) return [];
    const changes = createRemindBeforeUpdatePatches({ reminder, user, date });
    return changes.length ? [{ reminder, changes }] : [];
  });
}
