import dayjs, { type Dayjs } from 'dayjs';
import { i18n } from '../../../shared/i18n/current';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { calculateServerTime } from '../server_time/server_time';

/** What an instant may be given as. */
export type Instant = string | number | Date | Dayjs;

/** A chosen date on its way from a picker: `date` is a local value. */
export interface LocalDate {
  date: Instant;
  hasTime?: boolean;
  hideTime?: boolean;
}

/** Local value through the platform's own parser, many times quicker than the date library's. */
export const createMomentFast = (instant: string | number | Date): Dayjs => dayjs(new Date(instant));

const toLocal = (instant: Instant): Dayjs => (dayjs.isDayjs(instant) ? instant.local() : createMomentFast(instant));

/** Now by the service's clock, as the stamps in records are; `today()` tells the day that goes with it. */
export const localNow = (): Dayjs => dayjs(calculateServerTime());

/** Midnight UTC of the calendar day that the value shows in its own mode: days so compare as numbers. */
const dayNumber = (value: Dayjs): number => Date.UTC(value.year(), value.month(), value.date());

/** With a time the local instant; without one the chosen day in UTC mode, the same in every time zone. */
export const getMomentDateFromUserDate = (userDate: LocalDate | null | undefined): Dayjs | null =>
  userDate ? momentOf(userDate) : null;

const momentOf = (userDate: LocalDate): Dayjs =>
  userDate.hasTime ? toLocal(userDate.date) : dayjs.utc(userDate.date.valueOf());

/** The form in which a picked date is stored: without a time midnight UTC of its calendar day. */
export function createUserDateFromLocalDate<T extends LocalDate>(picked: T): Omit<T, keyof LocalDate> & UserDate {
  const { date, hasTime = false } = picked;
  const value = dayjs.isDayjs(date) ? date : createMomentFast(date);
  const stored = new Date(hasTime ? value.valueOf() : dayNumber(value));
  return { ...picked, date: stored.toISOString(), hasTime };
}

/** "Today", "Tomorrow" or, where asked for, "Yesterday"; nothing for other days. */
export function getDateString({
  momentDate,
  momentNow,
  negative = false,
}: {
  momentDate: Dayjs;
  momentNow: Dayjs;
  negative?: boolean;
}): string | undefined {
  const days = (dayNumber(momentDate) - dayNumber(momentNow)) / 86_400_000;
  if (days === -1 && negative) return i18n.getSingular('Yesterday');
  if (days === 0) return i18n.getSingular('Today');
  return days === 1 ? i18n.getSingular('Tomorrow') : undefined;
}

/** The format with the year, unless it is the present one. */
const withYear = (format: string, value: Dayjs, now: Dayjs): string =>
  value.year() === now.year() ? format : `${format} YYYY`;

/** `nth` writes the day as an ordinal: 5th Mar. */
export function formatUserDate(userDate: LocalDate, nth = false): string {
  const value = momentOf(userDate);
  const now = localNow();
  const isTimeShown = userDate.hasTime === true && userDate.hideTime !== true;
  const word = getDateString({ momentDate: value, momentNow: now });
  if (word !== undefined) return isTimeShown ? `${word} ${i18n.formatDate(value, 'HH:mm')}` : word;
  const format = withYear(nth ? 'Do MMM' : 'D MMM', value, now);
  return i18n.formatDate(value, isTimeShown ? `${format} HH:mm` : format);
}

export const formatUserDateTime = (userDate: LocalDate): string => i18n.formatDate(momentOf(userDate), 'HH:mm');

export function formatUserDateRange(start: LocalDate, end: LocalDate, nth = false): string {
  const first = formatUserDate(start, nth);
  const isSameDay = isDateSameDay(momentOf(start), momentOf(end), start.hasTime);
  if (!isSameDay) return `${first} - ${formatUserDate(end, nth)}`;
  return start.hasTime ? `${first} - ${formatUserDateTime(end)}` : first;
}

/** For stamps, such as when a file was added: Yesterday 18:04. */
export function getFormattedDateShort(instant: Instant): string {
  const value = toLocal(instant);
  const now = localNow();
  const word = getDateString({ momentDate: value, momentNow: now, negative: true });
  if (word !== undefined) return `${word} ${i18n.formatDate(value, 'HH:mm')}`;
  return i18n.formatDate(value, `${withYear('D MMM', value, now)} HH:mm`);
}

/** Between the days of a chat. */
export function getFormattedDateDiscussionHeader(instant: Instant): string {
  const value = toLocal(instant);
  return i18n.formatDate(value, withYear('dddd Do MMMM', value, localNow()));
}

export function getFormattedScheduleColumnHeader(instant: Instant): string {
  const value = toLocal(instant);
  const word = getDateString({ momentDate: value, momentNow: localNow() });
  return word === undefined ? i18n.formatDate(value, 'ddd Do') : `${word} ${i18n.formatDate(value, 'Do')}`;
}

/** The period under which a task stands in the columns of people and of completed tasks. */
export function getFormattedMyPeopleColumnGroupHeader(instant: Instant): string {
  const value = toLocal(instant);
  const now = localNow();
  const word = getDateString({ momentDate: value, momentNow: now, negative: true });
  if (word !== undefined) return word;
  const week = now.startOf('isoWeek');
  const month = now.startOf('month');
  const isSince = (start: Dayjs): boolean => value.valueOf() >= start.valueOf();
  if (isSince(week)) return i18n.formatDate(value, 'dddd Do MMMM');
  if (isSince(week.subtract(1, 'week'))) return i18n.getSingular('Last Week');
  if (isSince(month)) return i18n.getSingular('This Month');
  if (isSince(month.subtract(1, 'month'))) return i18n.getSingular('Last Month');
  return i18n.formatDate(value, value.year() === now.year() ? 'MMMM' : 'MMMM, YYYY');
}

export const getFormattedCompletedColumnGroupHeader = getFormattedMyPeopleColumnGroupHeader;

/** What a comparison counts: instants, or calendar days as each value shows them in its own mode. */
const numberOf = (value: Dayjs, hasTime: boolean | undefined): number => (hasTime ? value.valueOf() : dayNumber(value));

/** Whether the value lies between start and end, both included. */
export const compareDates = (start: Dayjs, end: Dayjs, value: Dayjs, hasTime?: boolean): boolean =>
  isSameDateOrAfter(start, value, hasTime) && isSameDateOrBefore(end, value, hasTime);

export const isSameDateOrBefore = (reference: Dayjs, value: Dayjs, hasTime?: boolean): boolean =>
  numberOf(value, hasTime) <= numberOf(reference, hasTime);

export const isSameDateOrAfter = (reference: Dayjs, value: Dayjs, hasTime?: boolean): boolean =>
  numberOf(value, hasTime) >= numberOf(reference, hasTime);

/** With a time, whether the instant falls on the day of the value compared with. */
export function isDateSameDay(value: Dayjs, compared: Dayjs, hasTime?: boolean): boolean {
  if (!hasTime) return dayNumber(value) === dayNumber(compared);
  return dayNumber(compared.isUTC() ? value.utc() : value.local()) === dayNumber(compared);
}

export const isDateSameTime = (value: Dayjs, compared: Dayjs, hasTime?: boolean): boolean =>
  numberOf(value, hasTime) === numberOf(compared, hasTime);

/** The next five-minute mark, always later than now: the time that pickers offer. */
export function get5MinuteInterval(): Dayjs {
  const next = localNow().add(1, 'minute');
  return next
    .minute(Math.ceil(next.minute() / 5) * 5)
    .second(0)
    .millisecond(0);
}
