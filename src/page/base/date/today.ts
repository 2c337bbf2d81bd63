import { calculateServerTime } from '../server_time/server_time';

export const twoDigits = (value: number): string => String(value).padStart(2, '0');

/** The calendar day "YYYY-MM-DD" that clocks here show at the instant. Quick enough for thousands of messages. */
export function localDayOf(instant: string | Date): string {
  const date = new Date(instant);
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export const today = (): string => localDayOf(calculateServerTime());

/** The name of the computer's time zone, for reckoning that needs to be told. */
export const localTimeZone = (): string => new Intl.DateTimeFormat().resolvedOptions().timeZone;
