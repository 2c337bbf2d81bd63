/*
 * Checks how dates become spans, how shifts become dates and in which order rows stand. The date
 * cases run in two zones on either side of UTC, so that a mix-up of local and UTC days would show.
 * The order is read from a `RowTree` built over the rows, as the chart shows them.
 */
import { expect, test } from 'vitest';
import { dayMs } from '../../../shared/days';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { RowTree } from '../../kit/gantt/tree';
import { Task } from '../../model/task';
import { shiftDates, spanOf } from './dates';
import { buildRows } from './rows';
import type { SortOrder } from './sort_by';

/**
 * New York changes its clock on 9 March 2025, which some of the cases cross.
 */
const [tokyo, newYork] = ['Asia/Tokyo', 'America/New_York'];

/** "03-05" has no time; "03-05T09:30+09:00" has one. */
const date = (text: string | null): UserDate | null =>
  text ? { date: new Date(`2025-${text}`).toISOString(), hasTime: text.includes('T') } : null;
/**
 * Rounds to whole milliseconds, since a time held as a fraction of a day may not come back
 * exactly, and keeps only month, day and minutes.
 */
const clock = (time: number): string => new Date(Math.round(time * dayMs)).toISOString().slice(5, 16);

// The end is the day after the due date, whatever its time. When both lie on 5 March and the start
// is at 09:00, the start is later than the beginning of the due day, so the end becomes 09:00 on 6
// March, one full day on. One date alone gives a span without length.
test.each([
  [tokyo, '03-03', '03-05', ['03-03T00:00', '03-06T00:00']],
  [newYork, '03-03', '03-05', ['03-03T00:00', '03-06T00:00']],
  [tokyo, '03-03T00:30+09:00', '03-05T17:00+09:00', ['03-03T00:30', '03-06T00:00']],
  [newYork, '03-07T23:30-05:00', '03-10T09:00-04:00', ['03-07T23:30', '03-11T00:00']],
  [tokyo, '03-05T09:00+09:00', '03-05T23:59+09:00', ['03-05T09:00', '03-06T09:00']],
  [newYork, null, '03-05', ['03-05T00:00', '03-05T00:00']],
  [tokyo, '03-03', null, ['03-03T00:00', '03-03T00:00']],
  [tokyo, null, null, undefined],
])('in %s the row from %s until %s spans %j', (zone, start, due, expected) => {
  const span = spanOf({ startAt: date(start), dueAt: date(due) }, zone);
  expect(span && [clock(span.start), clock(span.end)]).toEqual(expected);
});

// Each case gives the dates before, the days added to start and end, and the dates after. Over the
// change of the clock 23:30 stays 23:30 while the offset goes from -05:00 to -04:00. A lone due
// date at 23:59 gets its start at 00:00 of the same day, and one day earlier that is 4 March.
test.each([
  ['a move', newYork, ['03-03', '03-05'], [7, 7], ['03-10', '03-12']],
  [
    'a move over a change of the clock',
    newYork,
    ['03-07T23:30-05:00', '03-08T09:00-05:00'],
    [2, 2],
    ['03-09T23:30-04:00', '03-10T09:00-04:00'],
  ],
  ['a longer end', tokyo, ['03-03T00:30+09:00', '03-05'], [0, 2], ['03-03T00:30+09:00', '03-07']],
  ['a move of one date', tokyo, [null, '03-05T08:00+09:00'], [-1, -1], [null, '03-04T08:00+09:00']],
  ['a due date pulled longer', tokyo, [null, '03-05T08:00+09:00'], [0, 2], ['03-05T08:00+09:00', '03-07T08:00+09:00']],
  [
    'an end of the day pulled earlier',
    tokyo,
    [null, '03-05T23:59+09:00'],
    [-1, 0],
    ['03-04T00:00+09:00', '03-05T23:59+09:00'],
  ],
  ['a due date pulled earlier', newYork, [null, '03-05'], [-2, 0], ['03-03', '03-05']],
  ['a start pulled longer', newYork, ['03-05T22:00-05:00', null], [0, 1], ['03-05T22:00-05:00', '03-06T22:00-05:00']],
] as const)('%s keeps days and times of day', (_name, zone, before, [start, end], after) => {
  const shifted = shiftDates({ startAt: date(before[0]), dueAt: date(before[1]) }, { start, end }, zone);
  expect([shifted.startAt, shifted.dueAt]).toEqual(after.map(date));
});

/**
 * Tasks belong to category A unless they say otherwise. The sub-category is given before its
 * parent, so the result can't lean on the order of input.
 */
function idsBy(sortBy: SortOrder, given: Partial<Task['attributes']>[]): string[] {
  const parent = { text: '', hue: '', listPosition: 1 };
  const rows = buildRows({
    tasks: given.map((attributes) => new Task({ groupId: 'A', ...attributes })),
    parents: [
      { ...parent, id: 'sub', parentId: 'A' },
      { ...parent, id: 'A', parentId: null },
    ],
    placeOf: ({ attributes }) => ({ parentId: attributes.groupId, listPosition: attributes.projectListPosition }),
    allowParentlessTasks: true,
    timeZone: tokyo,
    sortBy,
  });
  // The last row shown is the spacer, which is cut off.
  return new RowTree(rows).shown.slice(0, -1).map(({ row }) => row.id);
}

// `b` and `c` share position 2048 and are given in reverse, so their ids decide; `unplaced` has no
// position and comes last among the tasks.
test('a category holds its tasks by position, then its placeholder, then its sub-categories', () => {
  const positions = { unplaced: null, c: 2048, b: 2048, a: 1024 };
  const tasks = Object.entries(positions).map(([_id, projectListPosition]) => ({ _id, projectListPosition }));
  expect(idsBy('CUSTOM', tasks)).toEqual([
    '0-placeholder',
    'A',
    'a',
    'b',
    'c',
    'unplaced',
    'A-placeholder',
    'sub',
    'sub-placeholder',
  ]);
});

// `june` starts on 1 April but stands after `may`, because a milestone is sorted by its due date.
// The parents passed along by `idsBy` leave no rows here.
test('by date there is one list, with the tasks without dates first and the oldest of them on top', () => {
  const tasks = [
    { _id: 'may', startAt: date('05-01') },
    { _id: 'new', createdAt: '2025-03-02T00:00:00.000Z' },
    { _id: 'april', dueAt: date('04-30') },
    { _id: 'june', milestone: true, startAt: date('04-01'), dueAt: date('06-01') },
    { _id: 'old', createdAt: '2025-03-01T00:00:00.000Z' },
  ];
  expect(idsBy('DATE', tasks)).toEqual(['old', 'new', 'april', 'may', 'june', '0-placeholder']);
});
