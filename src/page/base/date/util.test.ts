import dayjs from 'dayjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  compareDates,
  createUserDateFromLocalDate,
  formatUserDate,
  formatUserDateRange,
  get5MinuteInterval,
  getFormattedDateDiscussionHeader,
  getFormattedDateShort,
  getFormattedMyPeopleColumnGroupHeader,
  getFormattedScheduleColumnHeader,
  getMomentDateFromUserDate,
  isDateSameDay,
  isSameDateOrAfter,
  isSameDateOrBefore,
} from './util';

const day = (text: string) => ({ date: `${text}T00:00:00.000Z`, hasTime: false });

/** Makes it this local time. */
function setNow(zone: string, local: string): void {
  vi.stubEnv('TZ', zone);
  expect(new Intl.DateTimeFormat().resolvedOptions().timeZone).toBe(zone);
  vi.setSystemTime(new Date(`${local}:00`));
}
/** A local time as a date with a time. */
const at = (local: string, hideTime?: boolean) => ({ date: new Date(local).toISOString(), hasTime: true, hideTime });

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

describe.each(['Asia/Tokyo', 'UTC', 'America/New_York'])('in %s', (zone) => {
  it.each([
    ['2026-03-06T08:00', '2026-03-06', 'Today'],
    ['2026-03-06T00:00', '2026-03-07', 'Tomorrow'],
    ['2026-03-06T23:59', '2026-03-05', '5 Mar'],
    ['2026-03-06T23:59', '2025-03-05', '5 Mar 2025'],
    ['2025-12-31T23:59', '2026-01-01', 'Tomorrow'],
    ['2026-01-01T00:00', '2025-12-31', '31 Dec 2025'],
    // The day on which New York's clocks go forward, and the one on which they go back.
    ['2026-03-08T23:30', '2026-03-09', 'Tomorrow'],
    ['2026-11-01T00:30', '2026-11-01', 'Today'],
  ])('at %s the day %s is shown as "%s"', (now, date, text) => {
    setNow(zone, now);
    expect(formatUserDate(day(date))).toBe(text);
  });

  it('stores the picked local day, and shows a picked time as it was', () => {
    setNow(zone, '2026-03-06T08:00');
    for (const local of ['2026-03-08T00:00', '2026-03-08T23:59', '2025-12-31T23:59', '2026-11-01T00:00']) {
      expect(createUserDateFromLocalDate({ date: dayjs(local) })).toEqual(day(local.slice(0, 10)));
    }
    const timed = createUserDateFromLocalDate({ date: dayjs('2026-03-09T14:00'), hasTime: true });
    expect(formatUserDate(timed, true)).toBe('9th Mar 14:00');
    expect(getMomentDateFromUserDate(timed)?.format('HH:mm')).toBe('14:00');
  });

  it('compares days as each value shows them', () => {
    setNow(zone, '2026-03-06T08:00');
    const the5th = dayjs.utc('2026-03-05');
    const lateOnThe5th = dayjs('2026-03-05T23:30');
    const the6th = dayjs('2026-03-06T00:00');
    expect([isSameDateOrAfter(lateOnThe5th, the5th), isSameDateOrBefore(lateOnThe5th, the5th)]).toEqual([true, true]);
    expect([isSameDateOrAfter(the6th, the5th), compareDates(the5th, the6th, lateOnThe5th)]).toEqual([false, true]);
    expect(isDateSameDay(lateOnThe5th, the6th, true)).toBe(false);
    expect(isSameDateOrAfter(lateOnThe5th, dayjs('2026-03-05T23:29'), true)).toBe(false);
  });
});

it('writes a range as short as its days allow', () => {
  setNow('Asia/Tokyo', '2026-03-06T08:00');
  expect(formatUserDateRange(day('2026-03-10'), day('2026-03-12'))).toBe('10 Mar - 12 Mar');
  expect(formatUserDateRange(day('2026-03-10'), day('2026-03-10'))).toBe('10 Mar');
  expect(formatUserDateRange(at('2026-03-06T09:00'), at('2026-03-06T17:30', true))).toBe('Today 09:00 - 17:30');
  expect(formatUserDateRange(at('2026-03-06T22:00'), at('2026-03-07T01:00'))).toBe('Today 22:00 - Tomorrow 01:00');
  expect(formatUserDate(at('2026-03-07T09:00', true))).toBe('Tomorrow');
});

it('heads stamps, chats and columns with the nearest words', () => {
  // A Thursday.
  setNow('America/New_York', '2026-03-26T12:00');
  const local = (text: string) => new Date(`${text}T18:04`).toISOString();
  expect(['2026-03-25', '2026-03-10', '2025-03-10'].map((text) => getFormattedDateShort(local(text)))).toEqual([
    'Yesterday 18:04',
    '10 Mar 18:04',
    '10 Mar 2025 18:04',
  ]);
  expect(getFormattedDateDiscussionHeader(local('2026-03-26'))).toBe('Thursday 26th March');
  expect(getFormattedScheduleColumnHeader(local('2026-03-27'))).toBe('Tomorrow 27th');
  expect(getFormattedScheduleColumnHeader(local('2026-03-25'))).toBe('Wed 25th');
  const headers = [
    ['2026-03-25', 'Yesterday'],
    ['2026-03-23', 'Monday 23rd March'],
    ['2026-03-22', 'Last Week'],
    ['2026-03-05', 'This Month'],
    ['2026-02-01', 'Last Month'],
    ['2026-01-31', 'January'],
    ['2025-03-10', 'March, 2025'],
  ] as const;
  for (const [text, header] of headers) expect(getFormattedMyPeopleColumnGroupHeader(local(text))).toBe(header);
});

it.each([
  ['10:52:10', '10:55:00'],
  ['10:55:00', '11:00:00'],
  ['10:59:30', '11:00:00'],
  ['23:59:30', '00:00:00'],
])('offers at %s the time %s', (now, offered) => {
  vi.setSystemTime(new Date(`2026-03-06T${now}`));
  expect(get5MinuteInterval().format('HH:mm:ss')).toBe(offered);
});
