/*
 * Checks that calendar days and times of day hold in several time zones and when clocks change.
 */
import { describe, expect, it } from 'vitest';
import type { UserDate } from './protocol/fields/user_date';
import { compareUserDates, shiftUserDate, userDateOfDay, withTimeFlag } from './user_dates';

const at = (date: string): UserDate => ({ date, hasTime: true });
const zones = ['Asia/Tokyo', 'UTC', 'America/New_York'] as const;

describe.each(zones)('dates in %s', (zone) => {
  it('keeps the calendar day when a date gains a time and loses it again', () => {
    // New York changes its clocks on 2026-03-08 and 2026-11-01, so these days have 23 and 25 hours
    // there.
    for (const day of ['2026-03-08', '2026-03-09', '2025-12-31', '2026-11-01']) {
      const date = userDateOfDay(day);
      for (const side of ['start', 'end'] as const)
        expect(withTimeFlag(withTimeFlag(date, true, side, zone), false, side, zone)).toEqual(date);
    }
  });
});

it('compares a time with a day by calendar day', () => {
  // In New York this is 23:30 on the 5th, in UTC already the 6th.
  const lateOnThe5th = at('2026-03-06T04:30:00.000Z');
  const the5th = userDateOfDay('2026-03-05');
  expect(compareUserDates(lateOnThe5th, the5th, 'America/New_York')).toBe(0);
  expect(compareUserDates(lateOnThe5th, the5th, 'UTC')).toBeGreaterThan(0);
  expect(compareUserDates(at('2026-03-06T04:29:00.000Z'), lateOnThe5th, 'UTC')).toBeLessThan(0);
});

it('keeps the time of day over a change of the clocks', () => {
  // 14:00 UTC is 9:00 in New York before the change, and 9:00 on the next day is 13:00 UTC.
  expect(shiftUserDate(at('2026-03-07T14:00:00.000Z'), 1, 'America/New_York')).toEqual(at('2026-03-08T13:00:00.000Z'));
  expect(shiftUserDate(userDateOfDay('2025-12-31'), 1, 'America/New_York')).toEqual(userDateOfDay('2026-01-01'));
});
