import type { UserDate } from '../protocol/fields/user_date';
import { compareUserDates, dayOfUserDate, userDateOfDay, withTimeFlag } from '../user_dates';

/**
 * The end that goes with a new start: on its own calendar day with the start's time flag, but never before the start. One that was a
 * whole day ends with its day, or with that of the start.
 */
export function endForStart(start: UserDate, end: UserDate, timeZone: string): UserDate {
  const isPassed = !end.hasTime && compareUserDates(end, start, timeZone) < 0;
  const kept = isPassed ? userDateOfDay(dayOfUserDate(start, timeZone)) : end;
  const aligned = withTimeFlag(kept, start.hasTime, 'end', timeZone);
  return compareUserDates(aligned, start, timeZone) < 0 ? { date: start.date, hasTime: start.hasTime } : aligned;
}

/** The start that goes with a new end: on its own calendar day with the end's time flag, but never after the end. */
export function startForEnd(end: UserDate, start: UserDate, timeZone: string): UserDate {
  const aligned = withTimeFlag(start, end.hasTime, 'start', timeZone);
  return compareUserDates(aligned, end, timeZone) > 0 ? { date: end.date, hasTime: end.hasTime } : aligned;
}

export const isSameUserDate = (a: UserDate | null | undefined, b: UserDate | null | undefined): boolean =>
  a && b ? a.hasTime === b.hasTime && Date.parse(a.date) === Date.parse(b.date) : !a === !b;
