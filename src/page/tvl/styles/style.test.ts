/*
 * Checks which look each preset gives an item, by its depth, its main branch and its parents. The
 * tests build small maps in a fresh store and ask the static methods of the presets directly.
 * Later tests change parents, indexes and depths between two questions, since a record that is
 * shared between items must never outlive the place it was made for.
 */
import { beforeEach, expect, test } from 'vitest';
import { updatePatches } from '../../../shared/derive/change';
import { MemoryStore } from '../../collection/memory_store';
import type { PaperItem } from '../../model/paper_item';
import { Box } from './box';
import { Capture } from './capture';
import { DescendingColour } from './descending_colour';
import { Direction } from './direction';
import { Freehand } from './freehand';
import { Line } from './line';
import { Organic } from './organic';
import { OrganicVey } from './organic_vey';
import { Speed } from './speed';
import { Style } from './style';
import { Vey } from './vey';

let store: MemoryStore;
const put = (record: Partial<PaperItem['attributes']>): PaperItem =>
  store.put('PAPER_ITEM', { type: 'node', paperId: 'map', ...record });

/**
 * Goes through the store's own update instead of setting attributes on the item. Without an entity
 * nothing happens, which suits array elements that may be undefined.
 */
const change = (entity?: PaperItem, values: Parameters<typeof updatePatches>[0] = {}): void => {
  if (entity) store.updateEntity({ entity, patches: updatePatches(values) });
};

beforeEach(() => {
  store = new MemoryStore();
  put({ _id: 'root', type: 'mainidea' });
});

/** An item so many levels below the central idea, at the end of the main branch with this creation index. */
function itemAt(depth: number, creationIndex = 0): PaperItem {
  // Depth 0 gives the central idea itself; any other depth adds a new chain of items at each call.
  let item = store.getCollection('PAPER_ITEM').get('root');
  for (let level = 1; level <= depth; level++) {
    // Only the main branch gets the index asked for. The 3 further down must have no effect,
    // because getIndex returns 0 for any depth but 1.
    item = put({ parentId: item?.id ?? null, creationIndex: level === 1 ? creationIndex : 3 });
  }
  if (!item) throw new Error('The map has no central idea');
  return item;
}

const common = { edgeStyle: 'solid', edgeShape: 'curve', edgeWidth: 2, arrowStartStyle: 'straight' };
const fills = (fillStartColour: string, fillEndColour = fillStartColour) => ({ fillStartColour, fillEndColour });
const edges = (edgeStartColour: string, edgeEndColour = edgeStartColour) => ({ edgeStartColour, edgeEndColour });
const text = (textColour: string, size: number) => ({
  textColour,
  textProperties: { family: 'OpenSans', size, weight: 'normal', style: 'normal', align: 'center' },
});

// Each row names a preset, a depth, the creation index of the main branch and the part of the
// record that matters. Indexes wrap around: 8 takes the first of eight colours again. Deeper items
// keep the colour of their main branch, so OrganicVey at level 2 of branch 6 still has the seventh
// colour of its palette.
test.each<[typeof Style, number, number, object]>([
  [Box, 1, 1, { ...common, ...fills('#99E06F'), ...edges('#7BDA42'), strokeColour: '#7BDA42', ...text('#FFFFFF', 18) }],
  [Box, 2, 1, { ...common, ...fills('#FFFFFF'), ...edges('#7BDA42'), strokeColour: '#7BDA42', ...text('#3A3A3C', 14) }],
  [Box, 4, 1, { boxShape: 'rounded', ...text('#3A3A3C', 12) }],
  [Box, 1, 8, { ...fills('#7AB4FF'), ...edges('#69AAFF') }],
  [Line, 1, 0, { edgeWidth: 4, ...edges('#AD61E6', '#69AAFF'), strokeColour: '#69AAFF', ...text('#1F58B2', 18) }],
  [Line, 2, 0, { edgeWidth: 2, ...edges('#69AAFF'), strokeColour: 'transparent', ...text('#1F58B2', 14) }],
  [Line, 1, 5, { ...edges('#0DD3AB', '#7BDA42'), textColour: '#1A922C', boxShape: 'oval' }],
  [Line, 3, 5, edges('#7BDA42')],
  [DescendingColour, 1, 4, { ...fills('#00A0FF', '#5BDAFF'), textColour: '#FFFFFF' }],
  [DescendingColour, 2, 4, fills('#0CD3AB', '#99E06F')],
  [DescendingColour, 6, 4, { strokeColour: '#767676' }],
  [DescendingColour, 7, 4, fills('#00A0FF', '#5BDAFF')],
  [Direction, 5, 2, { arrowStartStyle: 'none', arrowEndStyle: 'arrow', ...edges('transparent', '#F5B500') }],
  [Organic, 1, 1, { boxShape: 'none', edgeShape: 'tapered', ...fills('#a9e0a2') }],
  [Freehand, 3, 1, { boxShape: 'none', edgeShape: 'tapered', ...fills('#FFFFFF') }],
  [OrganicVey, 2, 6, { boxShape: 'none', ...edges('#D26AC4'), ...fills('transparent') }],
  [Capture, 5, 0, { boxShape: 'cloud', ...text('#3A3A3C', 18) }],
  [Speed, 5, 0, { boxShape: 'rounded', ...text('#3A3A3C', 18) }],
  [Vey, 1, 1, { strokeColour: '#FB8E00', ...fills('transparent') }],
])('%o styles level %d of main branch %d', (preset, depth, index, expected) => {
  expect(preset.getStyleProperties(store, itemAt(depth, index))).toMatchObject(expected);
});

test('the central idea has no line, and a floating idea one without values', () => {
  const root = Box.getStyleProperties(store, itemAt(0));
  expect(root).toEqual({ strokeColour: '#BABABA', ...fills('#FFFFFF'), boxShape: 'rounded', ...text('#3A3A3C', 24) });
  const floating = Box.getStyleProperties(store, put({ type: 'floatingidea' }));
  // toEqual passes over keys that are undefined, so the count is what shows the difference: six
  // values as for the central idea, and seven line properties without a value.
  expect(Object.keys(floating)).toHaveLength(13);
  expect(floating).toEqual(root);
});

test('a main branch keeps its colours by its creation index, else it counts among its siblings', () => {
  // Whatever the order in which a window has heard of them.
  const [second] = ['2020-01-02', '2020-01-01'].map((createdAt) => put({ parentId: 'root', createdAt }));
  if (!second) throw new Error('There is no branch');
  // The branch that was put first is the younger one by createdAt. One sibling is older, so its
  // index is 1 and it takes the second colour.
  expect(Box.getStyleProperties(store, second).strokeColour).toBe('#7BDA42');
  expect(Box.getIndex(store, second, 2)).toBe(0);
});

test('the layout tells how deep an item is, on the left as on the right', () => {
  const item = itemAt(1);
  // The sign only tells the side, so -2 counts as depth 2, even though the item has a single
  // parent.
  item.marks.depth = -2;
  expect(Style.getDepth(store, item)).toBe(2);
  // A depth of 0 counts as not known, and the parents are counted instead.
  item.marks.depth = 0;
  expect(Style.getDepth(store, item)).toBe(1);
});

test('tables of a preset of its own: leaves, and what nobody says is as the parent looks now', () => {
  class Own extends Style {
    static override readonly TextColours = { leaf: ['#111111'], 0: ['#222222'] };
    static override readonly EdgeStartColours = { inheritFrom: ['edgeEndColour'] as const };
  }
  const parent = itemAt(1);
  const child = put({ parentId: parent.id });
  // The child has no children and takes the leaf entry. The parent has one, so it falls back to
  // the entry for depth 0.
  expect(Own.getStyleProperties(store, child).textColour).toBe('#111111');
  expect(Own.getStyleProperties(store, parent).textColour).toBe('#222222');
  expect(Own.getStyleProperty(store, child, 'strokeColour')).toBeUndefined();
  parent.setStrokeColour(store, '#333333');
  expect(Own.getStyleProperty(store, child, 'strokeColour')).toBe('#333333');
  // The central idea has no parent to inherit from.
  expect(Own.getStyleProperty(store, itemAt(0), 'edgeStartColour')).toBeUndefined();
});

test('two items that were moved into each other still get a look', () => {
  // The parent b doesn't exist yet at this point; the next line closes the circle. A search up the
  // parents has to end all the same.
  const first = put({ _id: 'a', parentId: 'b' });
  put({ _id: 'b', parentId: 'a' });
  for (const preset of [Box, Line, DescendingColour]) {
    expect(preset.getStyleProperties(store, first).textProperties?.size).toBeGreaterThan(0);
  }
});

test('a record is that of the map as it stands, whatever was looked up before', () => {
  /** Takes a colour from the branch above, which may have one of its own. */
  class ByParent extends Style {
    static override readonly StrokeColours = { 1: ['#111111', '#222222'] };
    static override readonly EdgeStartColours = { inheritFrom: ['fillEndColour'] as const };
  }
  let seed = 5;
  // A fixed seed makes every run draw the same numbers, so a failure can be repeated. The products
  // stay far below 2^53 and are therefore exact. The first draw is 241355, which below 12 gives
  // 11.
  const draw = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below;
  const items = Array.from({ length: 12 }, () => put({ parentId: 'root' }));
  for (let round = 0; round < 300; round++) {
    const place = draw(items.length);
    // All three changes are drawn in every round, and a last draw picks the one to make. A parent
    // comes from before the item in the list, or is the root when the index is -1, so no circle
    // can arise. An index of 0 becomes null, which makes the item count among its siblings.
    const changes = [
      { parentId: items[draw(place + 1) - 1]?.id ?? 'root' },
      { creationIndex: draw(9) || null },
      { fillEndColour: `#00000${draw(10)}` },
    ];
    change(items[place], changes[draw(3)]);
    for (const preset of [Box, Line, DescendingColour, ByParent]) {
      // Parents stand before their children in the list, so a parent already carries the record of
      // the same preset when its child is asked.
      for (const item of items) {
        const record = preset.getStyleProperties(store, item);
        // What the caller tells about the place is not shared with other items.
        expect(record).toEqual(preset.getStyleProperties(store, item, Style.getDepth(store, item)));
        item.setStyleProps(record, true);
      }
    }
  }
});

test('a depth that is out of date spoils no other record', () => {
  // A place that no other test asks for.
  const [parent, child] = [itemAt(1, 77), put({})];
  change(child, { parentId: parent.id });
  // The parent is really at depth 1. The record made from this wrong depth is thrown away, and the
  // same question after the correction must not get anything left over from it.
  parent.marks.depth = 2;
  Line.getStyleProperties(store, child);
  parent.marks.depth = 1;
  expect(Line.getStyleProperties(store, child)).toMatchObject(edges('#7BDA42'));
});
