import { addDays, hourMs, instantAt, minuteMs, toInstant } from '../days';
import type { DateReminderData, DateReminderFields, DateReminderType } from '../protocol/fields/date_reminder';
import type { TaskFields } from '../protocol/fields/task';
import type { UserSettings } from '../protocol/fields/user';
import type { UserDate } from '../protocol/fields/user_date';
import type { EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import { dayOfUserDate, endsWithSomeDay, shiftUserDate } from '../user_dates';
import { type DerivedChange, updatePatch } from './change';

type RemindBefore = Pick<DateReminderFields, 'remindBeforeDuration' | 'remindBeforeType' | 'remindBeforeAtTime'>;
type TaskDates = Readonly<Pick<TaskFields, 'milestone' | 'startAt' | 'dueAt' | 'importantDates'>>;

const defaultAtTime = '09:00';

/**
 * Whether people are reminded by the time of a date, or by its day, at a time that they have chosen. A due date that only ends with its
 * day counts as the day.
 */
export const isRemindedByTime = (date: Readonly<Pick<UserDate, 'date' | 'hasTime'>>): boolean => !endsWithSomeDay(date);

/** How long before a date a person wants to be reminded, unless told otherwise for one reminder. */
export const defaultRemindBefore = (settings: Readonly<UserSettings>, hasTime: boolean): RemindBefore =>
  hasTime
    ? {
        remindBeforeDuration: settings.defaultRemindBeforeDuration ?? 10,
        remindBeforeType: settings.defaultRemindBeforeType ?? 'MINUTES',
        remindBeforeAtTime: null,
      }
    : {
        remindBeforeDuration: settings.defaultRemindBeforeAllDayDuration ?? 1,
        remindBeforeType: 'DAYS',
        remindBeforeAtTime: settings.defaultRemindBeforeAllDayAtTime ?? defaultAtTime,
      };

/**
 * What a reminder needs once its date has gained or lost its time. One that the person has set by hand keeps its days;
 * one that still has the default takes the default for the new kind of date.
 */
export function remindBeforePatches(
  reminder: Readonly<RemindBefore>,
  settings: Readonly<UserSettings>,
  hasTime: boolean,
): Patch[] {
  const isInDays = reminder.remindBeforeType === 'DAYS';
  const isForTime = reminder.remindBeforeAtTime === null;
  if (hasTime ? isForTime : isInDays && !isForTime) return [];
  const former = defaultRemindBefore(settings, isForTime);
  const next = defaultRemindBefore(settings, hasTime);
  const isByHand =
    reminder.remindBeforeDuration !== former.remindBeforeDuration ||
    reminder.remindBeforeType !== former.remindBeforeType ||
    reminder.remindBeforeAtTime !== former.remindBeforeAtTime;
  const wanted = isByHand && isInDays ? { ...reminder, remindBeforeAtTime: next.remindBeforeAtTime } : next;
  const fields = ['remindBeforeDuration', 'remindBeforeType', 'remindBeforeAtTime'] as const;
  return fields.filter((field) => wanted[field] !== reminder[field]).map((field) => updatePatch(field, wanted[field]));
}

/** The instant at which the reminder falls due. */
export function remindAtOf(reminder: Readonly<RemindBefore>, date: UserDate, timeZone: string): string {
  const { remindBeforeDuration: duration, remindBeforeType: type, remindBeforeAtTime: atTime } = reminder;
  if (!isRemindedByTime(date)) {
    const [hours = 0, minutes = 0] = (atTime ?? defaultAtTime).split(':').map(Number);
    const day = addDays(dayOfUserDate(date, timeZone), type === 'DAYS' ? -duration : 0);
    const atTimeOf = (which: string): string => instantAt(which, hours * hourMs + minutes * minuteMs, timeZone);
    // Further east, the end of a day lies in the next one. Nobody is reminded after it.
    const isTooLate = date.hasTime && atTimeOf(day) > date.date;
    return atTimeOf(isTooLate ? addDays(day, -1) : day);
  }
  if (type === 'DAYS') return shiftUserDate(date, -duration, timeZone).date;
  return toInstant(Date.parse(date.date) - duration * (type === 'HOURS' ? hourMs : minuteMs));
}

/**
 * The date of the task that a reminder of this type and data follows. A milestone may have kept a start beside its date: nobody is
 * reminded of that.
 */
export const remindedDate = (task: TaskDates, type: DateReminderType | null, data: DateReminderData): UserDate | null =>
  task.milestone && task.dueAt && type === 'TASK_START' ? null : heldDate(task, type, data);

function heldDate(task: TaskDates, type: DateReminderType | null, data: DateReminderData): UserDate | null {
  switch (type) {
    case 'TASK_START':
      return task.startAt;
    case 'TASK_DUE':
      return task.dueAt;
    case 'TASK_IMPORTANT_DATE':
      return task.importantDates.find(({ _id }) => _id === data.importantDateId)?.startAt ?? null;
    case null:
      return null;
  }
}

/** Whether a milestone gets its date in place of a start that the task had alone. The reminders of that start are then for this date. */
export const isStartReplaced = (before: TaskDates, after: TaskDates): boolean =>
  after.milestone && before.startAt !== null && before.dueAt === null && after.dueAt !== null;

/**
 * How the reminders of a task follow a change of its dates: they go with a removed start or due date, and are adjusted
 * when their date gains or loses its time.
 */
export function remindersAfterTaskChange(
  before: TaskDates,
  after: TaskDates,
  reminders: Iterable<Readonly<EntityRecord<'DATE_REMINDER'>>>,
  settingsOf: (userId: string) => Readonly<UserSettings>,
): DerivedChange<'DATE_REMINDER'>[] {
  const changes: DerivedChange<'DATE_REMINDER'>[] = [];
  const isReplaced = isStartReplaced(before, after);
  for (const reminder of reminders) {
    const { _id: id, type, data, userId } = reminder;
    const former = heldDate(before, type, data);
    if (reminder.deleted || !former) continue;
    const next = isReplaced && type === 'TASK_START' ? 'TASK_DUE' : type;
    const patches: Patch[] = next === type ? [] : [updatePatch('type', next)];
    const date = heldDate(after, next, data);
    if (date) {
      const isByTime = isRemindedByTime(date);
      if (next !== type || isByTime !== isRemindedByTime(former))
        patches.push(...remindBeforePatches(reminder, settingsOf(userId), isByTime));
    } else if (type !== 'TASK_IMPORTANT_DATE') patches.push(updatePatch('deleted', true));
    if (patches.length) changes.push({ type: 'DATE_REMINDER', id, patches });
  }
  return changes;
}
