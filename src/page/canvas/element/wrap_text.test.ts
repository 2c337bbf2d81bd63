/*
 * Checks how `wrapText` breaks, cuts and marks lines, using a made-up measure so that no font
 * plays a part: a `maxWidth` of 40 holds four characters.
 */
import { expect, test } from 'vitest';
import { wrapText } from './wrap_text';

/** Each character that people see is 10 wide. */
const measure = (text: string): number => 10 * Array.from(new Intl.Segmenter().segment(text)).length;
/**
 * Written out again, so that a change of the mark in `wrapText` is noticed here.
 */
const more = '..\u200f';

// Each row holds a name, the text, its limits and the lines expected. Hyphens are added after
// measuring: `abcd-` is 50 wide though the limit is 40.
test.each([
  ['an empty text is one line', '', {}, ['']],
  ['line breaks begin paragraphs', 'a\n\nb', {}, ['a', '', 'b']],
  ['or none', 'a\n\nb', { breakOnNewLine: false }, ['a\n\nb']],
  ['without a width only the lines are limited', 'one two\nthree', { maxLines: 1 }, [`one two${more}`]],
  ['words go to the next line', 'one two six', { maxWidth: 70 }, ['one two', 'six']],
  ['what is left out is marked', 'aaa bbb ccc ddd', { maxWidth: 30, maxLines: 2 }, ['aaa', `bbb${more}`]],
  ['a single line is filled to its edge', 'ab cdef', { maxWidth: 50, maxLines: 1 }, [`ab cde${more}`]],
  ['a blank at the edge is nothing left out', 'abcd ', { maxWidth: 40, maxLines: 1 }, ['abcd']],
  ['wide words are cut, with hyphens', 'abcdefghij', { maxWidth: 40, maxLines: 3 }, ['abcd-', 'efgh-', 'ij']],
  ['or without, where lines are not limited', 'x abcdef y', { maxWidth: 40 }, ['x', 'abcd', 'ef y']],
  ['never inside an emoji, however narrow the line', '👩‍👩‍👧👍🏽', { maxWidth: 5 }, ['👩‍👩‍👧', '👍🏽']],
])('%s', (_, text, limits, lines) => {
  // Limits that a row leaves out stand at 0, which means none.
  expect(wrapText(text, { maxWidth: 0, maxLines: 0, breakOnNewLine: true, ...limits }, measure)).toEqual(lines);
});
