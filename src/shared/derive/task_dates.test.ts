import { describe, expect, it } from 'vitest';
import { endForStart, startForEnd } from './task_dates';

const day = (text: string) => ({ date: `2026-${text}T00:00:00.000Z`, hasTime: false });
const time = (text: string) => ({ date: `2026-${text}:00.000Z`, hasTime: true });

describe('the due date for a new start', () => {
  it.each([
    ['stays', 'UTC', day('03-05'), day('03-09'), day('03-09')],
    ['moves to a later start', 'UTC', day('03-10'), day('03-09'), day('03-10')],
    ['gains the last minute of its own day', 'Asia/Tokyo', time('03-05T03:00'), day('03-09'), time('03-09T14:59')],
    // The clocks change on the 8th.
    ['gains a time in New York', 'America/New_York', time('03-05T03:00'), day('03-09'), time('03-10T03:59')],
    ['loses its time, not its day', 'America/New_York', day('03-05'), time('03-10T02:00'), day('03-09')],
    ['ends with the day of a start on the same day', 'UTC', time('03-09T15:00'), day('03-09'), time('03-09T23:59')],
    ['ends with the day of a later start', 'UTC', time('03-12T15:00'), day('03-09'), time('03-12T23:59')],
    ['with a time moves to a later start', 'UTC', time('03-12T15:00'), time('03-12T09:00'), time('03-12T15:00')],
    ['keeps the end of the day', 'Asia/Tokyo', time('03-12T00:00'), time('03-10T14:59'), time('03-12T14:59')],
    ['is judged by the local day', 'Asia/Tokyo', day('03-10'), time('03-09T16:00'), day('03-10')],
  ])('%s', (_, zone, start, due, expected) => {
    expect(endForStart(start, due, zone)).toEqual(expected);
  });
});

it('moves the start to an earlier due date, else keeps its day', () => {
  expect(startForEnd(day('03-05'), time('03-09T15:00'), 'UTC')).toEqual(day('03-05'));
  expect(startForEnd(time('03-09T15:00'), day('03-09'), 'UTC')).toEqual(time('03-09T00:00'));
  expect(startForEnd(time('03-09T15:00'), time('03-10T09:00'), 'UTC')).toEqual(time('03-09T15:00'));
});

it('keeps the time of a start whose end is that of an earlier day', () => {
  expect(startForEnd(time('03-09T14:59'), time('03-11T00:00'), 'Asia/Tokyo')).toEqual(time('03-09T00:00'));
  expect(startForEnd(time('03-09T23:59'), day('03-11'), 'UTC')).toEqual(time('03-09T00:00'));
});
