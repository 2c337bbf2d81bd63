import { beforeAll, expect, test } from 'vitest';
import { loadFonts } from '../../base/measure/text_width';
import '../../css/fonts.css';
import type { RichTextSpan } from '../renderer/shape/core/text_utils';
import { type Label, labelOnOneLine, shortLabel, wrapLabel } from './label';

beforeAll(() => loadFonts([{ family: 'Open Sans' }]));

const run = (text: string, looks: Partial<RichTextSpan> = {}): RichTextSpan => ({
  text,
  size: 10,
  style: 'normal',
  weight: 'normal',
  decor: 'none',
  color: '',
  fontFamily: 'Open Sans',
  ...looks,
});
const linesOf = ({ lines }: Label): string[] => lines.map(({ spans }) => spans.map(({ text }) => text).join('|'));
const widthOf = (text: string): number => labelOnOneLine([[run(text)]]).width;

test.each<[string, RichTextSpan[][], string, string[]]>([
  ['between words', [[run('one two one')]], 'one two ', ['one two', 'one']],
  ['after a hyphen', [[run('rain-proof')]], 'rain-pr', ['rain-', 'proof']],
  ['where the writer did', [[run('a\u2028b')], [], [run('c')]], 'much room', ['a', 'b', '', 'c']],
  ['not where only the looks change', [[run('a oo'), run('oo', { color: 'red' })]], 'a ooo', ['a', 'oo|oo']],
  ['within a word that fits no line', [[run('oooooo')]], 'oooo.', ['oooo', 'oo']],
])('a label breaks %s', (_name, paragraphs, room, expected) => {
  expect(linesOf(wrapLabel(paragraphs, widthOf(room)))).toEqual(expected);
});

test.each<[string, string, string[], torn?: string]>([
  ['stays whole if it is only a little too long', 'Volunteers', ['Volunteers']],
  ['is cut where lines may not grow any further', 'Volunteership', ['Volunteers', 'hip']],
  ['is cut as early as wanted', 'Volunteership', ['Volun', 'teers', 'hip'], 'Volun.'],
])('a word longer than the lines %s', (_what, word, expected, torn = 'Volunteers.') => {
  const label = wrapLabel([[run(word)]], widthOf('Vol'), widthOf('Volunteers.'), widthOf(torn));
  expect(linesOf(label)).toEqual(expected);
});

test('on a line paragraphs are joined by a blank, and blank text has no size', () => {
  expect(linesOf(labelOnOneLine([[run('ab')], [run('cd')]]))).toEqual(['ab cd']);
  expect(labelOnOneLine([[run('  \u200b')]])).toEqual({ lines: [], width: 0, height: 0 });
});

test('on a line thousands of signs are neither measured nor drawn', () => {
  const blanks = ' '.repeat(4000);
  expect(linesOf(labelOnOneLine([[run(`${blanks}ab`)]]))).toEqual(['ab']);
  const [line] = labelOnOneLine([[run(`ab${blanks}cd`), run(blanks, { color: 'red' })], [run('ef')]]).lines;
  expect(line?.spans.map(({ text }) => text)).toEqual(['ab…']);
});

test.each<[string, fits: boolean]>([
  ['Branch 12', true],
  ['AVAWA f) f] ffi', true],
  ['Übergröße', true],
  [' ', true],
  ['日本', false],
  ['a\u2028b', false],
])('"%s" needs no measuring where it surely fits on one line: %s', (text, fits) => {
  const partsOf = ({ lines, width, height }: Label): Label => ({ lines, width, height });
  const measured = wrapLabel([[run(text)]], Infinity);
  const short = shortLabel([[run(text)]], measured.width * 1.3 + 5);
  expect(short && partsOf(short)).toEqual(fits ? partsOf(measured) : undefined);
  expect(shortLabel([[run(text)]], measured.width - 0.01)).toBeUndefined();
});
