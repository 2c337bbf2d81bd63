/*
 * Checks periodStartOf for days of this week, last week and earlier months, including where a week
 * crosses into another month or year.
 */
import { expect, test } from 'vitest';
import { periodStartOf } from './periods';

test.each([
  ['2026-06-02', '2026-06-03', '2026-06-02'],
  // On a Monday yesterday is last week.
  ['2026-05-31', '2026-06-01', '2026-05-25'],
  ['2026-05-24', '2026-06-01', '2026-05-01'],
  ['2026-06-07', '2026-06-21', '2026-06-01'],
  ['2025-12-30', '2026-01-07', '2025-12-29'],
])('%s, seen on %s, lies in the period from %s', (day, now, start) => {
  expect(periodStartOf(day, now)).toBe(start);
});
