import type { TaskFields } from '../protocol/fields/task';
import type { UserDate } from '../protocol/fields/user_date';
import { compareUserDates, dayOfUserDate, endsWithDay, onDay, withTimeFlag } from '../user_dates';

/**
 * The end that goes with a new start: on its own calendar day with the start's time flag, but never before the start. One that ends with
 * its day then ends with that of the start.
 */
export function endForStart(start: UserDate, end: UserDate, timeZone: string): UserDate {
  const isPassed = endsWithDay(end, timeZone) && compareUserDates(end, start, timeZone) < 0;
  const kept = isPassed ? onDay(end, dayOfUserDate(start, timeZone), timeZone) : end;
  const aligned = withTimeFlag(kept, start.hasTime, 'end', timeZone);
  return compareUserDates(aligned, start, timeZone) < 0 ? { date: start.date, hasTime: start.hasTime } : aligned;
}

/**
 * The start that goes with a new end: on its own calendar day with the end's time flag, but never after the end. Where that ends with its
 * day, the start keeps its time on the same day.
 */
export function startForEnd(end: UserDate, start: UserDate, timeZone: string): UserDate {
  const aligned = withTimeFlag(start, end.hasTime, 'start', timeZone);
  if (compareUserDates(aligned, end, timeZone) <= 0) return aligned;
  if (endsWithDay(end, timeZone)) return onDay(aligned, dayOfUserDate(end, timeZone), timeZone);
  return { date: end.date, hasTime: end.hasTime };
}

/** The dates that people see: a milestone has only its due date, or else the start that it has kept. */
export const shownDates = ({
  milestone,
  startAt,
  dueAt,
}: Readonly<Pick<TaskFields, 'milestone' | 'startAt' | 'dueAt'>>): Pick<TaskFields, 'startAt' | 'dueAt'> =>
  milestone ? { startAt: null, dueAt: dueAt ?? startAt } : { startAt, dueAt };

export const isSameUserDate = (a: UserDate | null | undefined, b: UserDate | null | undefined): boolean =>
  a && b ? a.hasTime === b.hasTime && Date.parse(a.date) === Date.parse(b.date) : !a === !b;
