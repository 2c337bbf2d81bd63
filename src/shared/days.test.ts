import { describe, expect, it } from 'vitest';
import { addDays, addMonths, dayOf, daysBetween, instantAt, isTimeZone, startOfDay, startOfWeek, timeOf } from './days';

const tokyo = 'Asia/Tokyo';
const newYork = 'America/New_York';

describe('the day of an instant', () => {
  it.each([
    ['2026-03-04T14:59:59.999Z', tokyo, '2026-03-04', '23:59'],
    ['2026-03-04T15:00:00.000Z', tokyo, '2026-03-05', '00:00'],
    ['2025-12-31T23:59:59.999Z', 'UTC', '2025-12-31', '23:59'],
    ['2025-12-31T23:59:59.999Z', tokyo, '2026-01-01', '08:59'],
    ['2026-01-01T04:59:00.000Z', newYork, '2025-12-31', '23:59'],
    ['2026-01-01T05:00:00.000Z', newYork, '2026-01-01', '00:00'],
    // The clocks go from 02:00 to 03:00, and in autumn from 02:00 back to 01:00.
    ['2026-03-08T06:59:00.000Z', newYork, '2026-03-08', '01:59'],
    ['2026-03-08T07:00:00.000Z', newYork, '2026-03-08', '03:00'],
    ['2026-11-01T05:30:00.000Z', newYork, '2026-11-01', '01:30'],
    ['2026-11-01T06:30:00.000Z', newYork, '2026-11-01', '01:30'],
    ['1969-12-31T23:30:00.000Z', 'Asia/Kolkata', '1970-01-01', '05:00'],
  ])('%s in %s is %s %s', (instant, zone, day, time) => {
    expect(dayOf(instant, zone)).toBe(day);
    expect(timeOf(instant, zone)).toBe(time);
  });
});

describe('the first moment of a day', () => {
  it.each([
    ['2026-03-05', tokyo, '2026-03-04T15:00:00.000Z'],
    ['2026-03-08', newYork, '2026-03-08T05:00:00.000Z'],
    ['2026-03-09', newYork, '2026-03-09T04:00:00.000Z'],
    ['2026-11-01', newYork, '2026-11-01T04:00:00.000Z'],
    ['2026-11-02', newYork, '2026-11-02T05:00:00.000Z'],
    // Midnight is skipped: the day begins at one o'clock.
    ['2018-11-04', 'America/Sao_Paulo', '2018-11-04T03:00:00.000Z'],
  ])('%s in %s is %s', (day, zone, instant) => {
    expect(startOfDay(day, zone)).toBe(instant);
    expect(dayOf(instant, zone)).toBe(day);
  });
});

it('takes the first of two equal times, and moves a skipped one past the change', () => {
  const at = (day: string, hours: number): string => instantAt(day, hours * 3_600_000, newYork);
  expect(at('2026-11-01', 1.5)).toBe('2026-11-01T05:30:00.000Z');
  expect(at('2026-03-08', 2.5)).toBe('2026-03-08T07:30:00.000Z');
});

it('counts days, weeks and months over the edges of years', () => {
  expect(addDays('2025-12-31', 1)).toBe('2026-01-01');
  expect(addDays('2024-03-01', -1)).toBe('2024-02-29');
  expect(daysBetween('2026-03-07', '2026-03-10')).toBe(3);
  expect(startOfWeek('2026-01-01')).toBe('2025-12-29');
  expect(startOfWeek('2026-01-04')).toBe('2025-12-29');
  expect(addMonths('2026-01-31', 1)).toBe('2026-02-28');
  expect(addMonths('2026-01-31', -2)).toBe('2025-11-30');
});

it('knows a time zone when it sees one', () => {
  expect([newYork, 'UTC', 'Nowhere/Land', '', null].map(isTimeZone)).toEqual([true, true, false, false, false]);
});
