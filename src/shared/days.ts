/*
 * Calendar days and instants, reckoned in a given time zone (an IANA name such as "Asia/Tokyo").
 * A day is text "YYYY-MM-DD", an instant ISO text in UTC with milliseconds: both compare as text.
 */

export const minuteMs = 60_000;
export const hourMs = 60 * minuteMs;
export const dayMs = 24 * hourMs;

/** The calendar ends here: a year with more digits, or with a sign, would not sort as text. */
export const lastDay = '9999-12-31';
const [firstMs, lastMs] = [Date.parse('0000-01-01T00:00:00.000Z'), Date.parse(`${lastDay}T23:59:59.999Z`)];

/** The instant as text, the one form in which times are stored and sent. Nothing lies beyond the calendar's ends. */
export const toInstant = (ms: number): string => new Date(Math.min(Math.max(ms, firstMs), lastMs)).toISOString();

const instant = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d\.\d{3}Z$/;
export const isInstant = (value: unknown): value is string => typeof value === 'string' && instant.test(value);

/** Midnight UTC of the day, in milliseconds. */
const dayToMs = (day: string): number => Date.parse(`${day}T00:00:00.000Z`);
const msToDay = (ms: number): string => toInstant(ms).slice(0, 10);

const formatters = new Map<string, Intl.DateTimeFormat>();

/** What the clocks of the zone show at the instant, read as though they stood in UTC. Slow: some microseconds. */
function readWallClock(ms: number, timeZone: string): number {
  let formatter = formatters.get(timeZone);
  if (!formatter) {
    formatter = new Intl.DateTimeFormat('en-US', {
      timeZone,
      hourCycle: 'h23',
      era: 'short',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    });
    formatters.set(timeZone, formatter);
  }
  const parts: Record<string, string> = {};
  for (const { type, value } of formatter.formatToParts(ms)) parts[type] = value;
  const number = (name: string): number => Number(parts[name]);
  const year = parts['era'] === 'BC' ? 1 - number('year') : number('year');
  const wall = new Date(0);
  wall.setUTCFullYear(year, number('month') - 1, number('day'));
  wall.setUTCHours(number('hour'), number('minute'), number('second'), ((ms % 1000) + 1000) % 1000);
  return wall.getTime();
}

const readOffset = (ms: number, timeZone: string): number => readWallClock(ms, timeZone) - ms;

/** For each zone the offset of each UTC day that has only one; null for days on which the clocks change. */
const offsetsByZone = new Map<string, Map<number, number | null>>();

/** How far the zone's clocks are ahead of UTC at the instant, in milliseconds. */
export function offsetMs(ms: number, timeZone: string): number {
  let offsets = offsetsByZone.get(timeZone);
  if (!offsets) offsetsByZone.set(timeZone, (offsets = new Map()));
  const day = Math.floor(ms / dayMs);
  let offset = offsets.get(day);
  if (offset === undefined) {
    const first = readOffset(day * dayMs, timeZone);
    offset = first === readOffset((day + 1) * dayMs - 1, timeZone) ? first : null;
    offsets.set(day, offset);
  }
  return offset ?? readOffset(ms, timeZone);
}

/**
 * The instant at which the zone's clocks show the given time. A time that comes twice gives its first instant,
 * one that is skipped the instant as much after the change as the time stands after the last one before it.
 */
function fromWallClock(wallMs: number, timeZone: string): number {
  const before = offsetMs(wallMs - dayMs, timeZone);
  if (offsetMs(wallMs - before, timeZone) === before) return wallMs - before;
  const after = offsetMs(wallMs + dayMs, timeZone);
  return offsetMs(wallMs - after, timeZone) === after ? wallMs - after : wallMs - before;
}

export function isTimeZone(value: unknown): value is string {
  if (typeof value !== 'string' || value === '') return false;
  try {
    new Intl.DateTimeFormat('en-US', { timeZone: value });
    return true;
  } catch {
    return false;
  }
}

/** The calendar day on which the instant falls. */
export function dayOf(instant: string | number, timeZone: string): string {
  const ms = typeof instant === 'number' ? instant : Date.parse(instant);
  return msToDay(ms + offsetMs(ms, timeZone));
}

/** The time of day "HH:mm" at the instant. */
export function timeOf(instant: string | number, timeZone: string): string {
  const ms = typeof instant === 'number' ? instant : Date.parse(instant);
  return toInstant(ms + offsetMs(ms, timeZone)).slice(11, 16);
}

/** The instant of a time of day, given in milliseconds since midnight as clocks show it. */
export const instantAt = (day: string, msOfDay: number, timeZone: string): string =>
  toInstant(fromWallClock(dayToMs(day) + msOfDay, timeZone));

/** The first moment of the day: midnight, or later where the clocks skip it. */
export const startOfDay = (day: string, timeZone: string): string => instantAt(day, 0, timeZone);

export const addDays = (day: string, count: number): string => msToDay(dayToMs(day) + count * dayMs);

/** How many days `to` lies after `from`. */
export const daysBetween = (from: string, to: string): number => Math.round((dayToMs(to) - dayToMs(from)) / dayMs);

/** 1 for Monday to 7 for Sunday. */
export const weekdayOf = (day: string): number => new Date(dayToMs(day)).getUTCDay() || 7;

/** The Monday of the day's week. */
export const startOfWeek = (day: string): string => addDays(day, 1 - weekdayOf(day));

export const startOfMonth = (day: string): string => `${day.slice(0, -2)}01`;

/** The same day of another month; a day that this month lacks becomes its last one. */
export function addMonths(day: string, count: number): string {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number);
  const at = (monthIndex: number, dayOfMonth: number): number =>
    new Date(0).setUTCFullYear(year, monthIndex, dayOfMonth);
  return msToDay(Math.min(at(month - 1 + count, date), at(month + count, 0)));
}
