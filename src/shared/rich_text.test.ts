/*
 * Checks that labels survive the change between stored ranges and the runs that editors use. Fixed
 * cases pin down where a text is cut, a whole document goes there and back, and drawn ranges try
 * many overlaps. The last cases make sure that other values are refused.
 */
import { expect, test } from 'vitest';
import type { RichTextStyleRange } from './protocol/fields/paper_item';
import { editorStateToRaw, rawToEditorState, styledRuns, styleRanges } from './rich_text';

const range = (offset: number, length: number, style: string): RichTextStyleRange => ({ offset, length, style });
/**
 * Writes each run as its text and styles with bars between them, so the order of styles counts
 * too: `Lib|BOLD|fontsize-18`.
 */
const shown = (text: string, ranges: RichTextStyleRange[]): string[] =>
  styledRuns(text, ranges).map((run) => [run.text, ...run.styles].join('|'));

// The seedling takes two UTF-16 units, so in '🌱 seeds' the word begins at 3. In 'a🌱b' offset 2
// lies within the emoji and moves back to 1, while the end stays at 4. Beyond the text, -4 to 1
// becomes 0 to 1, and a start that is no number gives an empty range, which is dropped.
test.each<[string, string, RichTextStyleRange[], string[]]>([
  ['plain', 'Plan', [], ['Plan']],
  ['empty', '', [range(0, 0, 'BOLD')], []],
  [
    'overlapping',
    'Library',
    [range(0, 5, 'BOLD'), range(3, 4, 'ITALIC'), range(0, 7, 'fontsize-18')],
    ['Lib|BOLD|fontsize-18', 'ra|BOLD|ITALIC|fontsize-18', 'ry|ITALIC|fontsize-18'],
  ],
  [
    'with two sizes, of which the last one counts',
    'ab',
    [range(0, 2, 'large'), range(0, 1, 'small')],
    ['a|large|small', 'b|large'],
  ],
  ['after an emoji', '🌱 seeds', [range(3, 5, 'green')], ['🌱 ', 'seeds|green']],
  ['cutting an emoji in two', 'a🌱b', [range(2, 2, 'red')], ['a', '🌱b|red']],
  ['of unknown kind', 'ab', [range(0, 1, 'SHINY')], ['a|SHINY', 'b']],
  [
    'beyond the text',
    'ab',
    [range(-4, 5, 'red'), range(1, 99, 'blue'), range(Number.NaN, 1, 'green')],
    ['a|red', 'b|blue'],
  ],
])('styles: %s', (_, text, ranges, runs) => {
  expect(shown(text, ranges)).toEqual(runs);
});

// This holds for ranges that are as long as they can be and stand in the order of their styles;
// two touching ranges of one style would come back as one.
test('a label is the same after a way through the editor', () => {
  const document = {
    blocks: [
      {
        key: 'a1b2c',
        text: 'Story hour 🌱',
        type: 'unstyled',
        depth: 0,
        inlineStyleRanges: [range(0, 13, 'fontfamily-Playfair Display'), range(2, 5, 'BOLD'), range(4, 9, 'SHINY')],
        entityRanges: [],
        data: { align: 'left' },
      },
      { key: 'd3e4f', text: '', type: 'unstyled', depth: 0, inlineStyleRanges: [], entityRanges: [], data: {} },
    ],
    entityMap: {},
  };
  expect(editorStateToRaw(rawToEditorState(document))).toEqual(document);
});

test('ranges in any order and with any overlap give the same runs again', () => {
  // Small and endless: 4 styles over 8 letters.
  let seed = 7;
  // The fixed seed gives the same draws in each run, so a failure can be repeated. The products
  // stay far below 2^53 and are therefore exact.
  const draw = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below;
  for (let round = 0; round < 500; round++) {
    // Ranges may be empty or reach past the eighth letter, as offset 7 with length 7 does.
    const ranges = Array.from({ length: draw(6) }, () => range(draw(8), draw(8), ['a', 'b', 'c', 'd'][draw(4)] ?? 'a'));
    const runs = styledRuns('branches', ranges);
    const again = styledRuns('branches', styleRanges(runs));
    // Compares letter by letter, because touching ranges of one style cut the text in two runs at
    // first and in one afterwards.
    const letters = (of: typeof runs) =>
      of.flatMap(({ text, styles }) => text.split('').map((letter) => [letter, ...styles]));
    expect(letters(again)).toEqual(letters(runs));
  }
});

test.each([
  undefined,
  null,
  '',
  '<p>Plan</p>',
  {},
  { blocks: 'Plan' },
  { blocks: [{ type: 'unstyled' }] },
  { blocks: [null] },
])('what is no label is refused: %j', (document) => {
  expect(() => rawToEditorState(document)).toThrow('Malformed rich text');
});
