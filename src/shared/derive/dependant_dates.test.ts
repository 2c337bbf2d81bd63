/*
 * Runs `shiftedDependants` over small nets of tasks and compares the dates that come back. Except
 * for the big net at the end, tasks are written as short spans and links as pairs of letters:
 * `net` turns them into the lookups that the function asks for, and `shifts` turns its answer back
 * into the same short form. The cases go from a single link, with days, times and time zones, to
 * chains, milestones, several pushers, another board and loops. An empty result means that nobody
 * has to make way.
 */
import { describe, expect, it } from 'vitest';
import type { UserDate } from '../protocol/fields/user_date';
import { userDateOfDay } from '../user_dates';
import { type DependencyNet, shiftedDependants } from './dependant_dates';

type Span = [start: string | null, due: string | null, kind?: 'milestone'];

/** "03-10" is a day, "03-10 15:00" a time in UTC. */
const date = (text: string | null): UserDate | null => {
  if (text === null) return null;
  const [day, time] = text.split(' ');
  return time ? { date: `2026-${day}T${time}:00.000Z`, hasTime: true } : userDateOfDay(`2026-${day}`);
};
/**
 * Cuts off the year and the seconds: "2026-03-10T15:00:00.000Z" reads "03-10 15:00", and a day
 * just "03-10".
 */
const text = (value: UserDate | null): string | null =>
  value && value.date.slice(5, value.hasTime ? 16 : 10).replace('T', ' ');

const net = (tasks: Record<string, Span>, links: string[]): DependencyNet => ({
  datesOf: (id) => {
    const span = tasks[id];
    // Links may name tasks that a case leaves out; without dates these are not pushed and push
    // nobody.
    if (!span) return undefined;
    const [start, due, kind] = span;
    const projectId = id === 'x' ? 'elsewhere' : 'board';
    return { startAt: date(start), dueAt: date(due), milestone: kind === 'milestone', projectId };
  },
  // A link is two ids of one letter, the predecessor first: "ab" makes b the successor of a.
  successorsOf: (id) => links.filter((link) => link[0] === id).map((link) => link.slice(1)),
  predecessorsOf: (id) => links.filter((link) => link[1] === id).map((link) => link.slice(0, 1)),
});
/**
 * Keyed by task id, so the order of the shifts isn't compared. A task that is missing from the
 * result was not moved.
 */
const shifts = (taskId: string, tasks: Record<string, Span>, links: string[], timeZone = 'UTC') =>
  Object.fromEntries(
    shiftedDependants(taskId, net(tasks, links), timeZone).map((shift) => [
      shift.taskId,
      [text(shift.startAt), text(shift.dueAt)],
    ]),
  );

describe.each(['Asia/Tokyo', 'UTC', 'America/New_York'])('in %s', (timeZone) => {
  it.each<[string, Span, Span, Span | undefined]>([
    ['an overlap of days', ['03-01', '03-10'], ['03-09', '03-12'], ['03-11', '03-14']],
    ['the same day', [null, '12-31'], ['12-31', null], ['01-01', null]],
    ['a due date alone', [null, '03-10'], [null, '03-08'], [null, '03-11']],
    ['a successor that stands clear', [null, '03-10'], ['03-12', '03-13'], undefined],
    ['times that overlap', [null, '03-10 15:00'], ['03-10 14:00', '03-10 18:30'], ['03-10 15:00', '03-10 19:30']],
    ['times that touch', [null, '03-10 15:00'], ['03-10 15:00', null], ['03-10 15:00', null]],
    ['no dates', [null, '03-10'], [null, null], undefined],
  ])('%s', (_, first, second, expected) => {
    // Where `undefined` is expected, b must not be in the result. Times that touch are in it with
    // the dates they had, since a touch counts as a move.
    expect(shifts('a', { a: first, b: second }, ['ab'], timeZone)['b']).toEqual(expected);
  });
});

it('judges a time against a day by the calendar of the person', () => {
  // 01:00 UTC on the 11th is the evening of the 10th in New York, where the clocks went forward on the 8th.
  const tasks: Record<string, Span> = { a: [null, '03-10'], b: ['03-11 01:00', '03-11 02:00'] };
  // By UTC, b begins the day after a is due and stands clear.
  expect(shifts('a', tasks, ['ab'], 'UTC')).toEqual({});
  expect(shifts('a', tasks, ['ab'], 'America/New_York')).toEqual({ b: ['03-12 01:00', '03-12 02:00'] });
  const overChange: Record<string, Span> = { a: [null, '03-07'], b: ['03-07 14:00', '03-07 15:00'] };
  // b begins at 09:00 in New York before and after the move: that is 14:00 UTC on the 7th, but
  // 13:00 on the 8th.
  expect(shifts('a', overChange, ['ab'], 'America/New_York')).toEqual({ b: ['03-08 13:00', '03-08 14:00'] });
});

// An end at 23:59 takes up its whole day, so the neighbour goes to another day and keeps its time.
// In the backward chain that brings b to 03-08 09:00. The end of a, at 12:00, is an ordinary time
// and takes over exactly that moment: it goes back 27 hours, and its start goes along from 03-08
// 09:00 to 03-07 06:00.
it.each<[string, string, Record<string, Span>, Record<string, Span>]>([
  [
    'forward along a chain',
    'a',
    {
      a: ['03-09 09:00', '03-10 23:59'],
      b: ['03-10 09:00', '03-10 23:59'],
      c: ['03-11 09:00', '03-12 23:59'],
      d: ['03-13 08:00', null],
    },
    { b: ['03-11 09:00', '03-11 23:59'], c: ['03-12 09:00', '03-13 23:59'], d: ['03-14 08:00', null] },
  ],
  [
    'backward along a chain',
    'd',
    {
      a: ['03-08 09:00', '03-09 12:00'],
      b: ['03-09 09:00', '03-09 23:59'],
      c: ['03-10 09:00', '03-10 23:59'],
      d: ['03-10 14:00', '03-10 18:00'],
    },
    { c: ['03-09 09:00', '03-09 23:59'], b: ['03-08 09:00', '03-08 23:59'], a: ['03-07 06:00', '03-08 09:00'] },
  ],
  [
    'as the far end',
    'a',
    { a: [null, '03-10 15:00'], b: ['03-10 14:00', '03-10 23:59'] },
    { b: ['03-10 15:00', '03-10 23:59'] },
  ],
  ['alone', 'a', { a: [null, '03-10 15:00'], b: [null, '03-09 23:59'] }, { b: [null, '03-10 23:59'] }],
  ['not where it stands clear', 'a', { a: [null, '03-10 15:00'], b: [null, '03-10 23:59'] }, {}],
])('moves an end at 23:59 by whole days, %s', (_, taskId, tasks, expected) => {
  expect(shifts(taskId, tasks, ['ab', 'bc', 'cd'])).toEqual(expected);
});

it('knows the end of a day by the clocks of the person, also when they change', () => {
  // Both end at 23:59 on the 7th in New York.
  const tasks: Record<string, Span> = { a: [null, '03-08 04:59'], b: ['03-07 14:00', '03-08 04:59'] };
  // b goes on by one local day: 09:00 and 23:59 on the 8th are 13:00 and 03:59 UTC, an hour less
  // than before the change.
  expect(shifts('a', tasks, ['ab'], 'America/New_York')).toEqual({ b: ['03-08 13:00', '03-09 03:59'] });
  // In Tokyo the same end is 13:59, an ordinary time: b begins right then, and its due date
  // follows by the same 14 hours and 59 minutes.
  expect(shifts('a', tasks, ['ab'], 'Asia/Tokyo')).toEqual({ b: ['03-08 04:59', '03-08 19:58'] });
});

it('moves predecessors backward', () => {
  const tasks: Record<string, Span> = { a: ['03-05', '03-09'], b: ['03-09', '03-12'], z: ['03-04', '03-05'] };
  // a must end before 03-09 and goes back one day. It now begins on 03-04, so z has to end on
  // 03-03, two days earlier.
  expect(shifts('b', tasks, ['ab', 'za'])).toEqual({ a: ['03-04', '03-08'], z: ['03-02', '03-03'] });
});

it('goes by the due date of a milestone alone, and takes its start along', () => {
  const tasks: Record<string, Span> = { a: ['03-01', '03-08'], b: ['03-05', '03-20', 'milestone'], c: ['03-20', null] };
  expect(shifts('a', tasks, ['ab', 'bc'])).toEqual({});
  // b has to be due before 03-20, and its start goes back by the same one day. The end of a on
  // 03-08 is compared with the due date of b, not with its start, so a stays.
  expect(shifts('c', tasks, ['ab', 'bc'])).toEqual({ b: ['03-04', '03-19'] });
});

it('goes by the start of a milestone that has no due date, where the chart shows it', () => {
  const tasks: Record<string, Span> = { a: ['03-01', '03-08'], b: ['03-05', null, 'milestone'], c: ['03-07', '03-09'] };
  // The start serves as both ends of b: a pushes it to 03-09, and from there it pushes c to 03-10.
  expect(shifts('a', tasks, ['ab', 'bc'])).toEqual({ b: ['03-09', null], c: ['03-10', '03-12'] });
});

it('moves a task once for all that push it, and stops where a task stands clear', () => {
  const tasks: Record<string, Span> = {
    a: ['03-01', '03-05'],
    b: ['03-02', '03-03'],
    c: ['03-04', '03-10'],
    d: ['03-05', '03-05'],
    e: ['03-30', '03-30'],
  };
  // d has to clear b, which now ends on 03-07, and c, which ends on 03-12, so it lands on 03-13.
  // That is still before e.
  expect(shifts('a', tasks, ['ab', 'ac', 'bd', 'cd', 'de'])).toEqual({
    b: ['03-06', '03-07'],
    c: ['03-06', '03-12'],
    d: ['03-13', '03-13'],
  });
});

it('leaves tasks that have gone to another board alone', () => {
  const tasks: Record<string, Span> = { a: ['03-01', '03-05'], x: ['03-05', '03-05'], b: ['03-05', '03-05'] };
  // The dates of x are not seen from this board, so the push ends there and never reaches b.
  expect(shifts('a', tasks, ['ax', 'xb'])).toEqual({});
});

it('comes to an end in a loop, and in a long net of diamonds', () => {
  const days: Span = ['03-01', '03-01'];
  // The link from c back to a is skipped, so a keeps its dates. Looking backward, c is a
  // predecessor of a as well, but it already has its shift as a later task.
  expect(shifts('a', { a: days, b: days, c: days }, ['ab', 'bc', 'ca'])).toEqual({
    b: ['03-02', '03-02'],
    c: ['03-03', '03-03'],
  });

  const count = 3 * 400;
  // A multiple of three forks to the two ids after it, and both lead to the next multiple: 0 to 1
  // and 2, and these to 3. The number of paths doubles with each diamond, so following them one by
  // one would take practically forever.
  const next = (id: number): number[] => (id % 3 === 0 ? [id + 1, id + 2] : [id + 3 - (id % 3)]);
  const diamonds: DependencyNet = {
    datesOf: () => ({ startAt: date('03-01'), dueAt: null, milestone: false, projectId: 'board' }),
    successorsOf: (id) =>
      next(Number(id))
        .filter((successor) => successor < count)
        .map(String),
    predecessorsOf: () => [],
  };
  // All begin on the same day, so each task but the first has to move: 1199 shifts.
  expect(shiftedDependants('0', diamonds, 'UTC')).toHaveLength(count - 1);
});
