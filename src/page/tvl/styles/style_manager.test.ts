/*
 * Checks what a change of style does to a map: which fields of the map are updated, which places
 * are sent and kept for undo, and which looks of its own an item loses. A small map is opened for
 * each case, then the manager is called, and the store's updates, messages and undo steps are
 * compared. setStyle stands for the window that makes the change, styleChanged for a window that
 * only draws it.
 */
import { expect, test } from 'vitest';
import { MemoryStore } from '../../collection/memory_store';
import type { PaperItem } from '../../model/paper_item';
import { Paper } from '../../model/paper';
import { StyleManager } from './style_manager';

type Item = Partial<PaperItem['attributes']>;

class Store extends MemoryStore {
  /**
   * Holds the arguments of each addPlaces call, so a test can compare undo steps as plain data.
   */
  readonly steps: unknown[] = [];
  readonly undoManager = { addPlaces: (...places: unknown[]): unknown => this.steps.push(places) };
}

function openMap(paper: Partial<Paper['attributes']> = {}) {
  const store = new Store({ _id: 'me' });
  const map = store.put('PAPER', { _id: 'map', ...paper });
  const put = (record: Item): PaperItem => store.put('PAPER_ITEM', { type: 'node', paperId: 'map', ...record });
  // The root and one branch exist before the manager is made. The branch starts at x 200, which is
  // the old place in the undo step below.
  put({ _id: 'root', type: 'mainidea' });
  const branch = put({ parentId: 'root', relative: { x: 200, y: 0 } });
  const styles = new StyleManager(store, 'map');
  return { store, map, put, branch, styles };
}

/**
 * Merges the patches of all updates into one object, with the leading slash cut from each path. It
 * doesn't tell which entity was changed, so comparing the whole also shows that no item was
 * updated on the side.
 */
const changes = ({ updates }: MemoryStore): unknown =>
  Object.assign(
    {},
    ...updates.flatMap(({ patches }) => patches.map(({ path, value }) => ({ [path.slice(1)]: value }))),
  );

test('an organic map begins as the tree was seen, in one step with the places from before', () => {
  const { store, branch, styles } = openMap({ themeId: 'box' });
  // The function tells where the tree showed each item, and that place becomes the item's start in
  // the organic map.
  styles.setStyle('map', 'organic', () => ({ x: 300, y: 50 }));
  expect(changes(store)).toEqual({
    themeId: 'organic',
    layoutType: 'PARTIAL',
    backgroundColor: '#FFFFFF',
    freehand: false,
    branchThickness: 30,
  });
  const placed = (x: number, y: number) => ({
    paperId: 'map',
    paperItems: [{ paperItemId: branch.id, relative: { x, y }, controlPoints: null }],
  });
  expect(store.messages).toEqual([{ messageType: 'UPDATE_LAYOUT', data: placed(300, 50) }]);
  // The undo step holds the places from before and then the new ones, while the message carries
  // the new ones alone.
  expect(store.steps).toEqual([['UPDATE_LAYOUT', placed(200, 0), placed(300, 50)]]);
});

test('the same kind of layout changes the map alone, and a radial map nothing but its style', () => {
  const tree = openMap({ themeId: 'box' });
  tree.styles.setStyle('map', 'vey');
  expect(changes(tree.store)).toEqual({
    themeId: 'vey',
    layoutType: 'FULL',
    backgroundColor: '#FFF6DD',
    freehand: false,
  });
  // Both layouts are FULL, so no item has to move: nothing is sent and there's no step to undo.
  expect([tree.store.messages, tree.store.steps]).toEqual([[], []]);

  const organic = openMap({ themeId: 'organic', layoutType: 'PARTIAL' });
  organic.styles.setStyle('map', 'radial');
  // The layout stays PARTIAL here, as the radial style writes nothing but its own id.
  expect(changes(organic.store)).toEqual({ themeId: 'radial' });
  expect(organic.store.messages).toEqual([]);
});

// Going to a box map clears the bends and the position and rotation of the cover picture. Going to
// freehand sends nothing at all. The branch made by openMap has neither bend nor picture and so is
// missing from the message.
test.each([
  ['box', [{ controlPoints: null, coverImage: { position: null, rotation: null } }]],
  ['freehand', []],
])('from organic to %s bends and places of pictures go or stay', (styleId, changed) => {
  const { store, put, styles } = openMap({ themeId: 'organic', layoutType: 'PARTIAL' });
  const cover = { largeUrl: '/a.png', smallUrl: null, position: { x: 0, y: 1 }, rotation: 20 };
  const bent = put({ parentId: 'root', controlPoints: [{ x: 0.5, y: 9 }], coverImage: cover });
  styles.setStyle('map', styleId);
  const paperItems = changed.map((layout) => ({ paperItemId: bent.id, relative: { x: 0, y: 0 }, ...layout }));
  expect(store.messages).toEqual(
    changed.length ? [{ messageType: 'UPDATE_LAYOUT', data: { paperId: 'map', paperItems } }] : [],
  );
  // The one update is that of the map; changes to items travel in the message.
  expect(store.updates).toHaveLength(1);
});

// Capture mode ends only when both hold: the user has the right, and the new style is freehand.
// With either one lacking it stays on.
test.each([
  ['YES', 'freehand', false],
  ['NO', 'freehand', true],
  ['YES', 'line', true],
] as const)('with the right %s, changing to %s leaves the capture mode %s', (value, styleId, captureMode) => {
  const permissions = { 'paper/update/captureMode': { value } };
  const { map, styles } = openMap({ captureMode: true, permissions });
  styles.setStyle('map', styleId);
  expect(map.get('captureMode')).toBe(captureMode);
});

test('a new style takes the place of own lines always, of own colours only between maps of boxes', () => {
  const own = { strokeColour: '#123456', textColour: '#654321', arrowEndStyle: 'dot', boxShape: 'disc' } as const;
  const after = (themeId: string, to: string): Item => {
    const { put, styles, store } = openMap({ themeId, layoutType: 'FULL' });
    const item = put({ parentId: 'root', ...own });
    styles.setStyle('map', to);
    // A flag that is left out counts as true, so only an explicit false would fail here.
    expect(store.updates.every(({ sendToServer, undoable }) => sendToServer !== false && undoable !== false)).toBe(
      true,
    );
    return item.attributes;
  };
  // Speed to line is the one case here that clears the outline colour. The text colour and box
  // shape survive in all four, and radial even leaves the arrow.
  expect(after('speed', 'line')).toMatchObject({ ...own, arrowEndStyle: null, strokeColour: null });
  expect(after('organic', 'box')).toMatchObject({ ...own, arrowEndStyle: null });
  expect(after('speed', 'vey')).toMatchObject({ ...own, arrowEndStyle: null });
  expect(after('speed', 'radial')).toMatchObject(own);
});

test.each(['line', 'organic', 'radial', 'vey'])('relationships keep their looks when the style becomes "%s"', (to) => {
  const { put, styles } = openMap({ themeId: 'box', layoutType: 'FULL' });
  // The same kind of values on a branch would be cleared, as the arrow is in the test above.
  const own = { edgeStyle: 'dotted', arrowStartStyle: 'none', arrowEndStyle: 'dot', edgeEndColour: '#123456' } as const;
  const line = put({ type: 'relationship', ...own });
  styles.setStyle('map', to);
  expect(line.attributes).toMatchObject(own);
});

// The defaults come all together or not at all. A relationship with no line values gets dot,
// dashed and arrow, but as soon as one value is its own, the others stay empty.
test.each([
  [{}, ['dot', 'dashed', 'arrow']],
  [{ arrowStartStyle: 'none', arrowEndStyle: 'none' }, ['none', undefined, 'none']],
  [{ arrowEndStyle: 'arrow' }, [undefined, undefined, 'arrow']],
] as const)('a relationship that holds of its line only %j is drawn with %j', (own, drawn) => {
  const { put } = openMap();
  const line = put({ type: 'relationship', edgeStyle: null, arrowStartStyle: null, arrowEndStyle: null, ...own });
  const looks = [line.getArrowStartStyle(), line.getEdgeStyle(), line.getArrowEndStyle()];
  // Makes null and undefined the same, since either means that there's no value.
  expect(looks.map((look) => look ?? undefined)).toEqual(drawn);
});

test('a window that only sees the new style draws it, and changes nothing', () => {
  const { put, styles, store } = openMap();
  const item = put({ parentId: 'root', strokeColour: '#123456', edgeShape: 'wave' });
  expect(styles.styleChanged('map', 'line')).toBe(true);
  // The item's own wave is kept, since clearing own values belongs to the window that made the
  // change.
  expect([store.updates, item.get('edgeShape')]).toEqual([[], 'wave']);
});

test('the style that is current already is not applied again, unless forced', () => {
  const { branch, styles } = openMap();
  // The map was put without a themeId and still counts as box, so nothing is applied and
  // styleProps stays empty until the call is forced.
  expect(styles.styleChanged('map', 'box')).toBeUndefined();
  expect(branch.styleProps).toEqual({});
  expect(styles.styleChanged('map', 'box', true)).toBe(true);
  expect(branch.getFontSize()).toBe(18);
});

test('a long text on an organic line gets a box, also where only the formatted one is long', () => {
  const { put, styles } = openMap();
  const richText = { blocks: [{ text: 'a'.repeat(76) }] };
  // The limit lies between 75 and 76 characters. The first text has 77 with its spaces but counts
  // as 75, so it gets no box. A box shape of the item's own, such as disc, goes before the rule.
  const [short, long, formatted, disc] = [
    put({ parentId: 'root', text: ` ${'a'.repeat(75)} ` }),
    put({ parentId: 'root', text: 'a'.repeat(76) }),
    put({ parentId: 'root', text: 'a', richText }),
    put({ parentId: 'root', text: 'a'.repeat(76), boxShape: 'disc' }),
  ];
  styles.styleChanged('map', 'organic');
  const shapes = [short, long, formatted, disc].map((item) => item.getBoxShape());
  expect(shapes).toEqual(['none', 'rounded', 'rounded', 'disc']);
});

test('relationships take their text alone from the style', () => {
  const { put, styles } = openMap();
  const line = put({ type: 'relationship' });
  styles.applyStyleToElement(line);
  // Colours and line values are left out of the record, so those of a relationship don't follow
  // the style.
  expect([Object.keys(line.styleProps), line.getFontSize()]).toEqual([['textProperties'], 14]);
  styles.styleChanged('map', 'capture');
  expect(line.getFontSize()).toBe(18);
});

test('what a style says about the map', () => {
  const { styles } = openMap();
  expect([styles.getLayoutForStyle('freehand'), styles.getLayoutForStyle('unheard')]).toEqual(['NONE', 'FULL']);
  expect(styles.getBackgroundColourForStyle('organic_vey')).toBe('#FFF6DD');
  // The name exists on every plain object, so a careless lookup by key would find a function. It
  // must be treated as an unknown style and give the view of box.
  expect(styles.getViewForStyle('constructor')).toBe(styles.getViewForStyle('box'));
  // The widths are listed for depths 1 to 10 on either side, so 11 falls back to the default and
  // -3 is found.
  expect([styles.getLevelWidthForStyle(11), styles.getLevelWidthForStyle(-3)]).toEqual([
    Paper.DefaultLevelWidth,
    'MEDIUM',
  ]);
});
