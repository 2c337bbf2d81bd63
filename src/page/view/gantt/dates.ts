import type { Dayjs } from 'dayjs';
import { dayMs, offsetMs, toInstant } from '../../../shared/days';
import type { TaskFields } from '../../../shared/protocol/fields/task';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { dayOfUserDate, endsWithDay, shiftUserDate, userDateOfDay, withTimeFlag } from '../../../shared/user_dates';
import type { Shift } from '../../kit/gantt/contracts';
import type { Span } from '../../kit/gantt/scale';

export type TaskDates = Pick<TaskFields, 'startAt' | 'dueAt'>;

/** Where a date lies on the chart: one without a time at the start of its day, the same in every time zone. */
export function chartTimeOf({ date, hasTime }: UserDate, timeZone: string): number {
  const ms = Date.parse(date);
  return (hasTime ? ms + offsetMs(ms, timeZone) : ms) / dayMs;
}

/** The date without a time for a day of the chart. */
export const dateOfDay = (day: number): UserDate => ({ date: toInstant(Math.floor(day) * dayMs), hasTime: false });

const dayOf = (date: Dayjs): number => Date.UTC(date.year(), date.month(), date.date()) / dayMs;

/** The days that were picked in a calendar, the last one included. */
export const spanOfRange = ({ startDate, endDate }: { startDate: Dayjs; endDate: Dayjs }): Span => ({
  start: dayOf(startDate),
  end: dayOf(endDate) + 1,
});

/** With both dates the span covers the day of the due date, whatever its time, and is one day long at least. */
export function spanOf({ startAt, dueAt }: TaskDates, timeZone: string): Span | undefined {
  const first = startAt ?? dueAt;
  if (!first) return undefined;
  const start = chartTimeOf(first, timeZone);
  if (!startAt || !dueAt) return { start, end: start };
  return { start, end: Math.max(start, Math.floor(chartTimeOf(dueAt, timeZone))) + 1 };
}

/** The dates after a bar was moved or one of its ends. A task with one date gets the other only when its bar is pulled longer. */
export function shiftDates({ startAt, dueAt }: TaskDates, shift: Shift, timeZone: string): TaskDates {
  const isPulled = shift.start !== shift.end;
  const start = startAt ?? (isPulled && dueAt ? startBeside(dueAt, timeZone) : null);
  const due = dueAt ?? (isPulled ? startAt : null);
  const moved = (date: UserDate | null, days: number): UserDate | null =>
    date && days ? shiftUserDate(date, days, timeZone) : date;
  return { startAt: moved(start, shift.start), dueAt: moved(due, shift.end) };
}

/** The start that a due date gets on its own day: with its time, if it has one, or with that day where it ends with it. */
const startBeside = (dueAt: UserDate, timeZone: string): UserDate =>
  endsWithDay(dueAt, timeZone)
    ? withTimeFlag(userDateOfDay(dayOfUserDate(dueAt, timeZone)), dueAt.hasTime, 'start', timeZone)
    : dueAt;

/** The first and the last day that were drawn over. */
export const datesOfDays = ({ start, end }: Span): { startAt: UserDate; dueAt: UserDate } => ({
  startAt: dateOfDay(start),
  dueAt: dateOfDay(end - 1),
});
