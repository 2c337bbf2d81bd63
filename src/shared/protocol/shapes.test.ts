import { expect, test } from 'vitest';
import { type Check, type Checks, fields, flag, listOf, oneOf, optional, orNull, text } from './check';
import type { Point, ReactionEntry } from './fields/entries';
import { type Status, Statuses, taskDefaults } from './fields/task';
import { mended } from './shapes';

/** The compiler is what is tested here: each line is refused for the check that is named. */
export const refused: unknown[] = [
  // @ts-expect-error -- any text in place of a word
  text satisfies Check<Status>,
  // @ts-expect-error -- a list that lacks words
  oneOf(['ON_HOLD']) satisfies Check<Status>,
  // @ts-expect-error -- null where the type has none
  orNull(text) satisfies Check<string>,
  // @ts-expect-error -- a field that may not be missing
  { name: optional(text) } satisfies Checks<{ name: string }>,
  // @ts-expect-error -- a field that may be missing
  { name: text } satisfies Checks<{ name?: string }>,
  // @ts-expect-error -- a forgotten field
  fields<ReactionEntry>({ addedBy: text, emoji: text }),
  // @ts-expect-error -- another type within a list
  listOf(fields({ x: flag, y: flag })) satisfies Check<Point[]>,
  oneOf(Statuses) satisfies Check<Status>,
];

test('a sound record is taken as it is', () => {
  const task = { ...taskDefaults(), _id: 'a', zones: { a: { zone: 'NOW' } }, updatedBy: 'b' };
  expect(mended('TASK', task)).toBe(task);
});

test('a record loses what is wrong in it, and nothing else', () => {
  const dueAt = { date: '2026-01-01T00:00:00.000Z', hasTime: false };
  const task = { name: 'Dig', notes: null, importance: 'NONSENSE', tags: ['a', 7], startAt: { date: 'soon' }, dueAt };
  expect(mended('TASK', task)).toEqual({
    name: 'Dig',
    notes: '',
    importance: 'NORMAL',
    tags: ['a'],
    startAt: null,
    dueAt,
  });
});

test('of a picture that came in as an address with contents nothing is drawn', () => {
  const drawing = 'data:image/svg+xml,<svg/>';
  const item = { coverImage: { largeUrl: drawing, smallUrl: null }, fillStartColour: `url(${drawing})` };
  expect(mended('PAPER_ITEM', item)).toEqual({ coverImage: null, fillStartColour: null });
  const people = [
    '🌻',
    '/assets/emoji/svg/1f33b.svg',
    'https://images.unsplash.com/a',
    drawing,
    '//elsewhere.example/a',
  ];
  expect(people.map((avatarUrl) => mended('USER', { avatarUrl }).avatarUrl)).toEqual([
    ...people.slice(0, 3),
    null,
    null,
  ]);
});

test('a text loses its surplus signs and no word, however long it is', () => {
  const accents = '\u0301'.repeat(400_000);
  const words = 'words '.repeat(50_000);
  const label = {
    blocks: [{ text: `a${accents}`, inlineStyleRanges: [{ offset: 0, length: 1, style: 'x'.repeat(101) }] }],
  };
  const branch = { text: `a${accents}${words}`, richText: label, richNotes: `<p>a${'&#769;'.repeat(40)}b</p>` };
  const few = accents.slice(0, 30);
  expect(mended('PAPER_ITEM', branch)).toEqual({
    text: `a${few}${words}`,
    richText: { blocks: [{ text: `a${few}`, inlineStyleRanges: [] }] },
    richNotes: `<p>a${few}b</p>`,
  });
  const item = { text: `a${accents}`, data: { lines: [[`b${accents}`, 1]] } };
  expect(mended('PROJECT_BOARD_ITEM', item)).toEqual({ text: `a${few}`, data: { lines: [[`b${few}`, 1]] } });
});
