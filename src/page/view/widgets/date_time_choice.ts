import dayjs, { type Dayjs } from 'dayjs';
import { endForStart, startForEnd } from '../../../shared/derive/task_dates';
import type { RepeatRule } from '../../../shared/protocol/fields/task';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { userDateOfDay } from '../../../shared/user_dates';
import { localTimeZone, today } from '../../base/date/today';
import { localNow } from '../../base/date/util';
import type { TimeOfDay } from './time_template';

export type Repeats = Pick<RepeatRule, 'type' | 'frequency'>;

/** What a date picker reports. */
export interface DateTimeChoice {
  /** A local value to the minute, at midnight when it has no time; null when the date was cleared. */
  date: Dayjs | null;
  hasTime: boolean;
  repeats: Repeats | null;
  /** Only where a note can be written. */
  notes?: string;
  /** What was left as it stood when the panel opened: somebody else may have changed it since. */
  kept?: { date: boolean; notes: boolean };
  /** The button that saved it. */
  target?: HTMLElement;
}

/** The dates on both sides of the one that is edited. Like it, each is local with a time and in UTC mode without. */
export interface RelatedDates {
  minDateChange?: Dayjs | null | undefined;
  maxDateChange?: Dayjs | null | undefined;
}

/** The calendar day that a value shows in its own mode. */
export const dayText = (value: Dayjs): string => value.format('YYYY-MM-DD');

export const timeOf = (value: Dayjs): TimeOfDay => ({ hour: value.hour(), minute: value.minute() });

export const localDate = (day: string, time?: TimeOfDay): Dayjs =>
  time ? dayjs(day).hour(time.hour).minute(time.minute) : dayjs(day);

/** The classes of a day in the span between two others; the span is negative when it runs backwards. */
export function rangeMarks(day: string, from: string, to: string): string[] {
  const [first, last] = from < to ? [from, to] : [to, from];
  if (first === last || day < first || day > last) return [];
  const marks = { first: day === first, range: true, negative: to < from, last: day === last };
  return Object.entries(marks).flatMap(([name, isSet]) => (isSet ? name : []));
}

export function dayMarks(day: string, selected: string, { minDateChange, maxDateChange }: RelatedDates): string {
  return [
    ...(minDateChange ? rangeMarks(day, dayText(minDateChange), selected) : []),
    ...(maxDateChange ? rangeMarks(day, selected, dayText(maxDateChange)) : []),
  ].join(' ');
}

/** Whether the related date will have to move. Times count only where both have one. */
export function passesRelated(day: string, time: TimeOfDay | undefined, related: RelatedDates): boolean {
  const after = (other: Dayjs): number =>
    time && !other.isUTC() ? localDate(day, time).diff(other) : day.localeCompare(dayText(other));
  const { minDateChange, maxDateChange } = related;
  return Boolean((minDateChange && after(minDateChange) < 0) || (maxDateChange && after(maxDateChange) > 0));
}

/** Where the related date goes that has to move. */
export function movedRelated(
  day: string,
  time: TimeOfDay | undefined,
  { minDateChange, maxDateChange }: RelatedDates,
): UserDate | undefined {
  const related = minDateChange ?? maxDateChange;
  if (!related || !passesRelated(day, time, { minDateChange, maxDateChange })) return undefined;
  const chosen = time ? { date: localDate(day, time).toISOString(), hasTime: true } : userDateOfDay(day);
  const follow = minDateChange ? startForEnd : endForStart;
  return follow(chosen, { date: related.toISOString(), hasTime: !related.isUTC() }, localTimeZone());
}

export const isPast = (day: string, time: TimeOfDay | undefined): boolean =>
  time ? localDate(day, time).diff(localNow()) <= -1000 : day < today();
