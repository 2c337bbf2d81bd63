import { addDays, addMonths, dayOf, daysBetween, lastDay, weekdayOf } from '../days';
import { dateReminderDefaults, type DateReminderFields } from '../protocol/fields/date_reminder';
import type { RepeatRule, Subtask } from '../protocol/fields/task';
import type { UserDate } from '../protocol/fields/user_date';
import type { EntityRecord } from '../protocol/kinds';
import { dayOfUserDate, onDay, shiftUserDate } from '../user_dates';

type TaskRecord = EntityRecord<'TASK'>;

/** What the next task of a repeating one is made with. */
export interface RepeatContext {
  /** The time of completion. */
  now: string;
  timeZone: string;
  newId: () => string;
}

const monthsBetween = (from: string, to: string): number => {
  const count = (day: string): number => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7));
  return count(to) - count(from);
};

function addWeekdays(day: string, count: number): string {
  let reached = day;
  for (let left = count; left > 0 && reached < lastDay;) {
    reached = addDays(reached, 1);
    if (weekdayOf(reached) <= 5) left--;
  }
  return reached;
}

const frequencyOf = ({ frequency }: RepeatRule): number => Math.min(Math.max(1, Math.trunc(frequency) || 1), 1000);

/** The day after `day` on which the rule has its next turn. Turns end with the calendar. */
export function nextRepeatDay(day: string, rule: RepeatRule, timeZone: string): string | undefined {
  const next = stepOfRule(day, rule, timeZone);
  return next === lastDay ? undefined : next;
}

/** The first turn after `day` that is not before `today`. */
function comingTurn(day: string, today: string, rule: RepeatRule, timeZone: string): string | undefined {
  let turn = nextRepeatDay(day, rule, timeZone);
  if (turn !== undefined && turn < today && rule.type !== 'MONTH' && rule.type !== 'YEAR') {
    // These come round again after so many weeks: centuries needn't be walked day by day.
    const round = 7 * frequencyOf(rule);
    turn = addDays(turn, Math.floor(daysBetween(turn, today) / round) * round);
  }
  while (turn !== undefined && turn < today) turn = nextRepeatDay(turn, rule, timeZone);
  return turn;
}

/** Months are counted from the rule's first day, so that the 31st comes back after a shorter month. */
function turnInMonths(day: string, months: number, rule: RepeatRule, timeZone: string): string {
  const first = dayOfUserDate(rule.start, timeZone);
  return addMonths(first, monthsBetween(first, day) + months);
}

/** A due date that only followed the start date has left its rule behind. Before the rule's turn in that month, it is the new first day. */
function caughtUp(rule: RepeatRule, dueAt: UserDate, timeZone: string): RepeatRule {
  const day = dayOfUserDate(dueAt, timeZone);
  const isBehind = ['MONTH', 'YEAR'].includes(rule.type) && day < turnInMonths(day, 0, rule, timeZone);
  return isBehind ? { ...rule, start: dueAt } : rule;
}

function stepOfRule(day: string, rule: RepeatRule, timeZone: string): string | undefined {
  const every = frequencyOf(rule);
  switch (rule.type) {
    case 'DAY':
      return addDays(day, every);
    case 'WEEKDAY':
      return addWeekdays(day, every);
    case 'WEEK':
      return addDays(day, 7 * every);
    case 'MONTH':
      return turnInMonths(day, every, rule, timeZone);
    case 'YEAR':
      return turnInMonths(day, 12 * every, rule, timeZone);
    case 'NEVER':
      return undefined;
  }
}

/** The checklist of a task that is made from another one, with nothing done yet. */
export const untickedCopy = (subtasks: readonly Subtask[], newId: () => string): Subtask[] =>
  subtasks.map((subtask) => ({ ...subtask, _id: newId(), status: 'NOT_STARTED' }));

/**
 * The task that takes the place of a completed one by its repeat rule: the same work, not yet done, with its dates moved
 * to the next turn that is not over yet. None when the task doesn't repeat.
 */
export function nextTaskOf(task: Readonly<TaskRecord>, context: RepeatContext): TaskRecord | undefined {
  const { dueAt } = task;
  if (!task.repeats || !dueAt) return undefined;
  const { timeZone, newId } = context;
  const repeats = caughtUp(task.repeats, dueAt, timeZone);
  const today = dayOf(context.now, timeZone);
  const dueDay = dayOfUserDate(dueAt, timeZone);
  const day = comingTurn(dueDay, today, repeats, timeZone);
  if (day === undefined) return undefined;
  const days = daysBetween(dueDay, day);
  const moved = (date: UserDate): UserDate => shiftUserDate(date, days, timeZone);

  return {
    ...task,
    _id: newId(),
    version: 1,
    createdAt: context.now,
    status: 'NOT_STARTED',
    percentComplete: 0,
    completedAt: null,
    completedBy: null,
    archivedAt: null,
    archivedBy: null,
    congrats: [],
    congratsSeen: {},
    comments: [],
    zones: {},
    userIdEditingRichNotes: null,
    subtasks: untickedCopy(task.subtasks, newId),
    importantDates: task.importantDates.map((entry) => ({
      ...entry,
      _id: newId(),
      startAt: moved(entry.startAt),
      endAt: entry.endAt && moved(entry.endAt),
    })),
    startAt: task.startAt && moved(task.startAt),
    dueAt: onDay(dueAt, day, timeZone),
    repeats,
  };
}

/** The reminders that follow the dates of a task, for the same dates of another one that is made from it. */
export function remindersOfCopy(
  reminders: readonly Readonly<DateReminderFields>[],
  task: Readonly<TaskRecord>,
  copy: Readonly<TaskRecord>,
): DateReminderFields[] {
  const newIds = new Map(task.importantDates.map(({ _id }, index) => [_id, copy.importantDates[index]?._id]));
  return reminders.map(({ type, userId, data, remindBeforeDuration, remindBeforeType, remindBeforeAtTime }) => {
    const importantDateId = newIds.get(data.importantDateId ?? '');
    return {
      ...dateReminderDefaults(),
      createdBy: userId,
      type,
      entityId: copy._id,
      userId,
      data: importantDateId ? { importantDateId } : {},
      remindBeforeDuration,
      remindBeforeType,
      remindBeforeAtTime,
    };
  });
}
