import { expect, test } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import type { PaperItem } from '../../model/paper_item';
import { arrowColours, arrowStyles, nodeColours } from '../../tvl/styles/swatches';
import * as Rules from './paper_styles';

type Given = Partial<PaperItem['attributes']>;

const store = new MemoryStore({ _id: 'ann' });
const paper = store.put('PAPER', { themeId: 'organic' });
const anItem = (given: Given): PaperItem => store.put('PAPER_ITEM', { type: 'node', paperId: paper.id, ...given });
const at = (x: number) => ({ relative: { x, y: 7 } });
const coverImage = { largeUrl: 'large', smallUrl: null };

test.each<[string, Given, 'none' | 'cloud', Given]>([
  [
    'a right branch that loses its box moves in',
    { boxShape: 'box', ...at(200) },
    'none',
    { boxShape: null, ...at(70) },
  ],
  ['so does a left one', { boxShape: 'box', ...at(-200) }, 'none', { boxShape: null, ...at(-70) }],
  [
    'a new box moves it out by its own width',
    { nodeWidth: 'user-w', width: 90, ...at(-80) },
    'cloud',
    { boxShape: 'cloud', ...at(-170) },
  ],
  ['another box leaves it where it is', { boxShape: 'box', ...at(200) }, 'cloud', { boxShape: 'cloud' }],
  ['a floating idea stores that it has none', { type: 'floatingidea', boxShape: 'box' }, 'none', { boxShape: 'none' }],
  [
    'so does a central idea with a picture',
    { type: 'mainidea', boxShape: 'box', coverImage },
    'none',
    { boxShape: 'none' },
  ],
  [
    'the same shape only takes the sticker away',
    { type: 'mainidea', boxShape: 'cloud', sticker: 'rocket' },
    'cloud',
    {},
  ],
])('%s', (_name, given, shape, values) => {
  expect(Rules.withShape(shape, paper)(anItem(given))).toEqual({ sticker: null, ...values });
});

test.each<Given>([{ type: 'mainidea', boxShape: 'box', sticker: 'rocket' }, { type: 'relationship' }])(
  'what can not do without a box, or never has one, is left alone: %j',
  (given) => expect(Rules.withShape('none', paper)(anItem(given))).toEqual({}),
);

test('the colour of a line becomes the outline of a branch only while that has no box', () => {
  const items = [
    anItem({}),
    anItem({ boxShape: 'box' }),
    anItem({ type: 'relationship' }),
    anItem({ type: 'mainidea' }),
  ];
  const line = { edgeStartColour: 'red', edgeEndColour: 'blue' };
  expect(items.map(Rules.withArrowColour({ start: 'red', end: 'blue' }))).toEqual([
    { ...line, strokeColour: 'blue' },
    line,
    line,
    {},
  ]);
});

test('every row of the tables is found again on an item that got it; a mixture shows the usual row', () => {
  const wearing = (rule: Rules.StyleRule): PaperItem => anItem(rule(anItem({})));
  const boxes = nodeColours.map((row) => wearing(Rules.withNodeColour(row)));
  const lines = arrowColours.map((row) => wearing(Rules.withArrowColour(row)));
  const styles = arrowStyles.map((row) => wearing(Rules.withArrowStyle(row)));
  expect(boxes.map((item) => Rules.getNodeColourIndex([item]))).toEqual([...nodeColours.keys()]);
  expect(lines.map((item) => Rules.getArrowColourIndex([item]))).toEqual([...arrowColours.keys()]);
  expect(styles.map((item) => Rules.getArrowStyleIndex([item], paper))).toEqual([...arrowStyles.keys()]);
  expect([Rules.getNodeColourIndex(boxes), Rules.getArrowStyleIndex(styles, paper)]).toEqual([0, 1]);
  expect(Rules.getNodeColourIndex([anItem({ fillStartColour: '#123456' })])).toBe(-1);
});

test('height and size of a picture beside the text follow each other, but for a height drawn by hand', () => {
  const beside = { ...coverImage, imageAlign: 'left', imageSize: 'small' } as const;
  const giant = { ...beside, imageSize: 'giant' };
  expect(Rules.withHeight('large-h')(anItem({ coverImage: beside }))).toEqual({
    nodeHeight: 'large-h',
    coverImage: giant,
  });
  expect(Rules.withHeight('large-h')(anItem({ coverImage }))).toEqual({ nodeHeight: 'large-h' });
  expect(Rules.withCoverSize('giant')(anItem({ coverImage: beside }))).toEqual({
    nodeHeight: 'large-h',
    coverImage: giant,
  });
  expect(Rules.withCoverSize('giant')(anItem({ coverImage: beside, nodeHeight: 'user-h' }))).toEqual({
    coverImage: giant,
  });
});

test('removing a picture gives a box back only to an item that had none', () => {
  expect(Rules.withoutCover(anItem({ boxShape: 'none' }))).toEqual({ coverImage: null, boxShape: 'stadium' });
  expect(Rules.withoutCover(anItem({ boxShape: 'cloud' }))).toEqual({ coverImage: null });
});
