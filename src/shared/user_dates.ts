import { addDays, dayMs, dayOf, daysBetween, hourMs, instantAt, minuteMs, offsetMs, startOfDay, timeOf } from './days';
import type { UserDate } from './protocol/fields/user_date';

/** The day that a person chose: the local day of a date with a time, the stored one of a date without. */
export const dayOfUserDate = (userDate: UserDate, timeZone: string): string =>
  userDate.hasTime ? dayOf(userDate.date, timeZone) : userDate.date.slice(0, 10);

/** A day as a date without a time. */
export const userDateOfDay = (day: string): UserDate => ({ date: `${day}T00:00:00.000Z`, hasTime: false });

/** The time at which a due date that is a whole day ends. */
export const endOfDay = { hour: 23, minute: 59 } as const;
const endText = `${endOfDay.hour}:${endOfDay.minute}`;

/**
 * Whether an end has all of its day, by the clocks of whoever changes dates: it has no time, or only that of the day's end. It is no
 * instant to copy: it moves by whole days, and what follows it begins on the next one.
 */
export const endsWithDay = ({ date, hasTime }: UserDate, timeZone: string): boolean =>
  !hasTime || timeOf(date, timeZone) === endText;

/**
 * The same by anybody's clocks, for those who read a date without knowing who chose it: time zones are quarters of an hour apart, and
 * people choose times in steps of five minutes.
 */
export const endsWithSomeDay = ({ date, hasTime }: Readonly<Pick<UserDate, 'date' | 'hasTime'>>): boolean =>
  !hasTime || new Date(date).getUTCMinutes() % 15 === endOfDay.minute % 15;

/** The same calendar day, with or without a time. A start that gains one begins with its day, and an end ends with it. */
export function withTimeFlag(userDate: UserDate, hasTime: boolean, side: 'start' | 'end', timeZone: string): UserDate {
  if (userDate.hasTime === hasTime) return { date: userDate.date, hasTime };
  const day = dayOfUserDate(userDate, timeZone);
  if (!hasTime) return userDateOfDay(day);
  const msOfEnd = endOfDay.hour * hourMs + endOfDay.minute * minuteMs;
  return { date: side === 'start' ? startOfDay(day, timeZone) : instantAt(day, msOfEnd, timeZone), hasTime };
}

/** Below 0 when `a` is earlier. Instants count only between two dates with a time; otherwise the calendar days do. */
export function compareUserDates(a: UserDate, b: UserDate, timeZone: string): number {
  if (a.hasTime && b.hasTime) return Date.parse(a.date) - Date.parse(b.date);
  return daysBetween(dayOfUserDate(b, timeZone), dayOfUserDate(a, timeZone));
}

/** Moves the date by calendar days; a time of day stays what the clocks show. */
export function shiftUserDate(userDate: UserDate, days: number, timeZone: string): UserDate {
  return onDay(userDate, addDays(dayOfUserDate(userDate, timeZone), days), timeZone);
}

/** The date on another calendar day, at the same time of day. */
export function onDay(userDate: UserDate, day: string, timeZone: string): UserDate {
  if (!userDate.hasTime) return userDateOfDay(day);
  const ms = Date.parse(userDate.date);
  const msOfDay = (((ms + offsetMs(ms, timeZone)) % dayMs) + dayMs) % dayMs;
  return { date: instantAt(day, msOfDay, timeZone), hasTime: true };
}
