/*
 * Checks which patches a wanted status yields against a stored one: how the end is computed from
 * the clear type, when a stored end is kept, and what happens in the hour that repeats as summer
 * time ends.
 */
import { expect, test, vi } from 'vitest';
import { noStatus, presencePatches } from './presence_status';

import dayjs from 'dayjs';

const wednesday = dayjs('2026-06-03T10:02:40');

// From 10:02:40, half an hour gives 10:32:40 and the seconds are dropped. The week ends on Sunday,
// four days after this Wednesday.
test.each([
  ['HALF_HOUR', '2026-06-03T10:32:00'],
  ['TODAY', '2026-06-03T23:59:59.999'],
  ['THIS_WEEK', '2026-06-07T23:59:59.999'],
] as const)('a status for %s clears at %s', (clearType, time) => {
  const patches = presencePatches(noStatus, { ...noStatus, type: 'AWAY', clearType }, wednesday);
  expect(patches.map(({ value }) => value)).toEqual(['AWAY', clearType, dayjs(time).toISOString()]);
});

test('another text keeps the stored end, and no change writes nothing', () => {
  const stored = { type: 'AWAY', text: 'Lunch', clearType: 'HALF_HOUR', clearAt: '2026-06-03T10:00:00.000Z' } as const;
  expect(presencePatches(stored, { ...stored, text: 'Tea' }, wednesday)).toMatchObject([
    { path: '/presenceStatusText' },
  ]);
  expect(presencePatches(noStatus, noStatus, wednesday)).toEqual([]);
});

// In Berlin 00:40:10Z is 02:40:10 in summer time; thirty minutes later the clock reads 02:10 for
// the second time, which is 01:10Z.
test.each([
  ['HALF_HOUR', '2026-10-25T00:40:10Z', '2026-10-25T01:10:00.000Z'],
  ['HALF_HOUR', '2026-10-25T01:10:10Z', '2026-10-25T01:40:00.000Z'],
  ['ONE_HOUR', '2026-10-25T00:40:10Z', '2026-10-25T01:40:00.000Z'],
] as const)('a status for %s that begins at %s lasts as long in the hour that comes twice', (clearType, now, end) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const patches = presencePatches(noStatus, { ...noStatus, clearType }, dayjs(new Date(now)));
  vi.unstubAllEnvs();
  expect(patches.at(-1)?.value).toBe(end);
});
