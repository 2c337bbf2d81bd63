import type { Dayjs } from 'dayjs';
import { dayMs, instantAt, offsetMs, toInstant } from '../../../shared/days';
import type { TaskFields } from '../../../shared/protocol/fields/task';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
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

/** It keeps the time that clocks show, also across a change of them. */
function later(date: UserDate, days: number, timeZone: string): UserDate {
  if (!days) return date;
  const time = chartTimeOf(date, timeZone);
  const day = dateOfDay(time + days);
  if (!date.hasTime) return day;
  const msOfDay = Math.round((time - Math.floor(time)) * dayMs);
  return { date: instantAt(day.date.slice(0, 10), msOfDay, timeZone), hasTime: true };
}

/** The dates after a bar was moved or one of its ends. A task with one date gets the other only when its bar is pulled longer. */
export function shiftDates({ startAt, dueAt }: TaskDates, shift: Shift, timeZone: string): TaskDates {
  const only = startAt ?? dueAt;
  // With the other's time, if it has one: both have a time or neither.
  const missing = shift.start === shift.end ? null : only;
  const [start, due] = [startAt ?? missing, dueAt ?? missing];
  return { startAt: start && later(start, shift.start, timeZone), dueAt: due && later(due, shift.end, timeZone) };
}

/** The first and the last day that were drawn over. */
export const datesOfDays = ({ start, end }: Span): { startAt: UserDate; dueAt: UserDate } => ({
  startAt: dateOfDay(start),
  dueAt: dateOfDay(end - 1),
});
