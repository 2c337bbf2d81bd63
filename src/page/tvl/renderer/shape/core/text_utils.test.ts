/*
 * Checks how stored labels gain sizes and fonts, grow by typed text, are cut into runs and are
 * turned into HTML or SVG spans. The openMap helper puts a parent, a child and their paper into a
 * MemoryStore. Tests that depend on a board pass those records to TextUtils; the others call its
 * functions with plain values.
 */
import { expect, test } from 'vitest';
import type { RichTextDocument, RichTextStyleRange } from '../../../../../shared/protocol/fields/paper_item';
import { MemoryStore } from '../../../../collection/memory_store';
import type { PaperItem } from '../../../../model/paper_item';
import { TextUtils } from './text_utils';

const range = (offset: number, length: number, style: string): RichTextStyleRange => ({ offset, length, style });
const aLabel = (...blocks: [text: string, ...ranges: RichTextStyleRange[]][]): RichTextDocument => ({
  blocks: blocks.map(([text, ...inlineStyleRanges]) => ({ text, inlineStyleRanges })),
});
const rangesOf = ({ blocks }: RichTextDocument) => blocks.map(({ inlineStyleRanges }) => inlineStyleRanges);

function openMap(
  paper: { boardFontSize?: number; boardFontFamily?: string } = {},
  depth?: number,
  parentDepth?: number,
) {
  const store = new MemoryStore({ _id: 'me' });
  const put = (record: Partial<PaperItem['attributes']>): PaperItem =>
    store.put('PAPER_ITEM', { type: 'node', paperId: 'map', ...record });
  const parent = put({ _id: 'parent' });
  const item = put({ parentId: 'parent' });
  if (depth !== undefined) item.marks.depth = depth;
  if (parentDepth !== undefined) parent.marks.depth = parentDepth;
  return { store, item, paper: store.put('PAPER', { _id: 'map', ...paper }) };
}

// Each level takes off a tenth and the result is rounded up: 18 at depth 1 gives 16.2, so 17.
// Levels past 3 count as 3, the sign of a depth is ignored, and an item without a depth counts as
// one below its parent, or as 0 if the parent has none either.
test.each<[size: number, depth: number | undefined, parentDepth: number | undefined, expected: number]>([
  [18, 0, undefined, 18],
  [18, 1, undefined, 17],
  [18, -2, undefined, 15],
  [18, 3, undefined, 13],
  [18, 7, undefined, 13],
  [10, 2, undefined, 8],
  [24, 1, undefined, 22],
  [24, 2, undefined, 20],
  [24, 3, undefined, 17],
  [18, undefined, 1, 15],
  [18, undefined, -1, 15],
  [18, undefined, undefined, 18],
])(
  'on a board of size %d a label at depth %s (parent at %s) has size %d',
  (boardFontSize, depth, parentDepth, size) => {
    const { store, item, paper } = openMap({ boardFontSize, boardFontFamily: 'Lora' }, depth, parentDepth);
    // The 40 covers only three of seven characters, yet it keeps the board's size out of the whole
    // block. The range with the empty style is dropped.
    const label = aLabel(['Plan'], ['for May', range(0, 3, 'fontsize-40'), range(0, 2, '')]);
    expect(rangesOf(TextUtils.ensureStyled(label, item, paper, store))).toEqual([
      [range(0, 4, `fontsize-${size}`), range(0, 4, 'fontfamily-Lora')],
      [range(0, 3, 'fontsize-40'), range(0, 7, 'fontfamily-Lora')],
    ]);
    // The stored label itself must not change without a patch.
    expect(rangesOf(label)[0]).toEqual([]);
  },
);

test('without a font of the board the own font counts, then the usual one', () => {
  const { store, item, paper } = openMap();
  const family = () => rangesOf(TextUtils.ensureStyled(aLabel(['Plan']), item, paper, store))[0];
  expect(family()).toEqual([range(0, 4, 'fontfamily-Open Sans')]);
  // Were there no user in the store, this would do nothing and the next check would still find
  // Open Sans.
  store.user?.set({ settings: { defaultFontFamily: 'Caveat' } });
  expect(family()).toEqual([range(0, 4, 'fontfamily-Caveat')]);
  expect(TextUtils.ensureStyled('', item, paper, store)).toBe('');
});

test('typed text takes the looks of the end of the label', () => {
  const { store, item, paper } = openMap();
  // BOLD ends with the text, at 2, and grows by the three typed characters to 5; ITALIC ends at 1
  // and stays.
  const label = aLabel(['First'], ['ab', range(0, 2, 'BOLD'), range(0, 1, 'ITALIC')]);
  const appended = TextUtils.appendAndStyle(label, 'cde', item, paper, store);
  expect(appended.blocks.map(({ text }) => text)).toEqual(['First', 'abcde']);
  expect(rangesOf(appended)[1]).toEqual([
    range(0, 5, 'BOLD'),
    range(0, 1, 'ITALIC'),
    range(0, 5, 'fontfamily-Open Sans'),
  ]);
  expect(TextUtils.appendAndStyle('', 'x', item).blocks).toMatchObject([{ text: 'x', type: 'unstyled' }]);
});

test('sizes and colours that have names', () => {
  expect([12, 14, 18, 24, 13].map(TextUtils.getFontSizeString)).toEqual([
    'small',
    'medium',
    'large',
    'verylarge',
    undefined,
  ]);
  // The look-up compares exact strings, so a colour in lower case has no name.
  expect(['#B52B2F', '#b52b2f'].map(TextUtils.getTextColourString)).toEqual(['red', undefined]);
  expect(
    TextUtils.getFirstRichTextFontSize(aLabel(['a', range(0, 1, 'BOLD')], ['b', range(0, 1, 'fontsize-16')])),
  ).toBe(16);
  // A block with no range list ends the search, whereas one whose ranges hold no size is passed
  // over.
  expect(TextUtils.getFirstRichTextFontSize({ blocks: [{ text: 'a' }] })).toBeUndefined();
});

test('a label is cut where its direction changes', () => {
  expect(TextUtils.splitBidiRuns('Plan שלום 12')).toEqual(['Plan ', 'שלום', ' 12']);
  // Both halves of the emoji's surrogate pair fall into the same class and stay together; the
  // empty label matches nothing and comes back whole.
  expect(['Plan 🌱', ''].map(TextUtils.splitBidiRuns)).toEqual([['Plan 🌱'], ['']]);
});

test('how a run is written as HTML', () => {
  const look = (styles: string[], forced?: 'white' | 'black') =>
    TextUtils.stateToHTMLOptions(forced).inlineStyleFn(styles);
  expect(look(['BOLD', 'red', 'fontsize-20'])).toEqual({ element: 'b', style: { color: '#B52B2F', fontSize: '20' } });
  // The last element wins, size names such as small are not in the table, and constructor is not
  // mistaken for an inherited property.
  expect(look(['ITALIC', 'BOLD', 'small', 'constructor'])).toEqual({ element: 'b', style: {} });
  expect(look(['white'], 'white').style).toEqual({ color: '#3A3A3C' });
  expect(look(['black'], 'black').style).toEqual({ color: '#FFFFFF' });
  expect(look(['black'], 'white').style).toEqual({ color: '#3A3A3C' });
});

test('a label on a line is one row of runs, with the given looks where it has none', () => {
  const label = aLabel(
    ['Story', range(0, 5, 'BOLD'), range(0, 5, 'fontsize-20'), range(0, 5, 'black')],
    ['hour', range(0, 4, 'large')],
  );
  // The second block's large means 18, so the 14px is not needed; the joining space goes to the
  // last run of the block before.
  expect(TextUtils.buildRichTextSpans(label, '14px', 'normal', 'normal', 'none', '#000', 'Lora', 'black')).toEqual([
    { text: 'Story ', size: 20, style: 'normal', weight: 'bold', decor: 'none', color: '#FFFFFF', fontFamily: 'Lora' },
    { text: 'hour', size: 18, style: 'normal', weight: 'normal', decor: 'none', color: '#000', fontFamily: 'Lora' },
  ]);
});
