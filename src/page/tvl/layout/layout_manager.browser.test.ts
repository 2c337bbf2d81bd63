import { expect, onTestFinished, test, vi } from 'vitest';
import type { PaperItem } from '../../model/paper_item';
import { startScreen } from '../../test_screen';
import { StyleManager } from '../styles/style_manager';
import { LayoutManager } from './layout_manager';
import type { LayoutTreeNode } from './tree_node';

type Given = Partial<PaperItem['attributes']>;
const left: Given = { relative: { x: -200, y: 0 } };

async function aLayout(themeId = 'box', layoutType: 'FULL' | 'PARTIAL' | 'NONE' = 'FULL') {
  const screen = await startScreen();
  const { entityManager } = screen;
  const { paper, idea } = screen.aMap({ themeId, layoutType });
  const styleManager = new StyleManager(entityManager);
  styleManager.styleChanged(paper.id, themeId, true);
  const make = (): LayoutManager => new LayoutManager({ entityManager, paper, styleManager });
  const layout = make();
  entityManager.getCollection('PAPER_ITEM').on('settled', ({ added, changed, removed }) => {
    for (const item of removed) layout.processRemove(item);
    for (const item of [...added, ...changed]) layout.invalidate(item);
  });
  const nodeOf = (item: PaperItem): LayoutTreeNode => {
    const node = layout.lookupNode(item.id, true);
    if (!node) throw new Error(`No node for ${item.getText()}`);
    return node;
  };
  return { screen, paper, idea, layout, make, nodeOf, add: screen.aBranch.bind(screen) };
}

function numbers(seed: number): (below: number) => number {
  return (below) => (seed = (seed * 48_271) % 2_147_483_647) % below;
}

const placesOf = ({ visibleNodes }: LayoutManager): string[] =>
  visibleNodes.map(({ id, x, y, width, depth, descendants, lineColour }) =>
    [id, x, y, width, depth, descendants, lineColour].join(),
  );

function overlaps({ visibleNodes: nodes }: LayoutManager): string[] {
  const meet = (a: LayoutTreeNode, b: LayoutTreeNode): boolean =>
    a.left < b.left + b.width && b.left < a.left + a.width && a.top < b.top + b.height && b.top < a.top + a.height;
  return nodes.flatMap((a, index) => nodes.slice(0, index).flatMap((b) => (meet(a, b) ? `${a.id} ${b.id}` : [])));
}

test.each(['organic', 'capture'])('branches may stand thousands of levels deep in the style "%s"', async (themeId) => {
  const { idea, layout, nodeOf, add } = await aLayout(themeId);
  let last = idea;
  for (let level = 0; level < 3000; level++) last = add(last, 'On');
  layout.performLayout();
  expect([layout.visibleNodes.length, nodeOf(last).depth, nodeOf(idea).descendants]).toEqual([3001, 3000, 3000]);
});

test('branches stand by list position, and the left side mirrors the right', async () => {
  const { idea, layout, nodeOf, add } = await aLayout();
  const [right, mirrored] = [{}, left].map((side) => {
    const second = add(idea, 'Second', { ...side, listPosition: 2048 });
    const first = add(idea, 'First', { ...side, listPosition: 1024 });
    return [first, second, add(first, 'A text that needs several lines'), add(first, 'Twig')];
  });
  layout.performLayout();
  const places = right?.map(nodeOf) ?? [];
  expect(places.map(({ depth }) => depth)).toEqual([1, 1, 2, 2]);
  expect(places[0]?.y).toBeLessThan(places[1]?.y ?? 0);
  expect(mirrored?.map(nodeOf).map(({ x, y, depth }) => [-x, y, -depth])).toEqual(
    places.map(({ x, y, depth }) => [x, y, depth]),
  );
});

test.each([
  [2048, []],
  [1024, ['LM: list positions colliding with next']],
  [null, ['LM: model item has invalid list positions']],
])('the list position %s beside 1024 is logged once if it orders nothing', async (listPosition, lines) => {
  const { idea, layout, add } = await aLayout();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  for (const each of [1024, listPosition]) add(idea, 'Branch', { listPosition: each });
  layout.performLayout();
  layout.invalidateAll();
  layout.performLayout();
  expect(warn.mock.calls.map(([line]) => line).filter((line) => !line.endsWith('required'))).toEqual(lines);
});

/** Many edits in a row, with layouts in between. */
async function aWornMap(themeId: string, type: 'FULL' | 'PARTIAL', seed: number) {
  const { screen, idea, layout, add, ...rest } = await aLayout(themeId, type);
  const next = numbers(seed * 7919);
  const isOrganic = type === 'PARTIAL';
  let items = [idea];
  for (let step = 0; step < 150; step++) {
    const [item = idea, other = idea] = [items[next(items.length)], items[next(items.length)]];
    const side = { relative: { x: next(2) ? 200 : -200, y: isOrganic ? next(300) - 150 : 0 } };
    const mayMove = other !== item && !item.getDescendantModels(screen.entityManager).includes(other);
    const changes: Given[] = [
      { text: 'word '.repeat(next(12)) },
      { collapsed: !item.isCollapsed() },
      mayMove ? { parentId: other.id, ...side } : { nodeWidth: 'user-w', width: 300 },
      next(3) ? { listPosition: next(1e5) + 0.5 } : { deleted: true },
      ...(isOrganic ? [side, { boxShape: 'rounded' as const }] : []),
    ];
    const change = item === idea ? undefined : changes[next(10)];
    if (change) screen.changeElsewhere(item, change);
    else add(item, 'Branch', { ...side, creationIndex: step, clearOfLines: step % 2 === 0 });
    items = [idea, ...idea.getDescendantModels(screen.entityManager)];
    if (next(2)) layout.performLayout({ animate: false });
  }
  layout.performLayout({ animate: false });
  return { ...rest, screen, layout, items };
}

test.each([
  ['box', 'FULL', 1],
  ['box', 'FULL', 2],
  ['line', 'FULL', 3],
  ['organic', 'PARTIAL', 4],
  ['organic', 'PARTIAL', 5],
] as const)('edits leave the map as a new layout would draw it (%s, %s, %i)', async (themeId, type, seed) => {
  const { layout, make, items } = await aWornMap(themeId, type, seed);
  const fresh = make();
  fresh.performLayout();
  expect(layout.node?.descendants).toBe(items.length - 1);
  expect(placesOf(layout)).toEqual(placesOf(fresh));
});

test.each(['box', 'line'])('edits leave no overlap on a map in the style "%s"', async (themeId) => {
  const { layout } = await aWornMap(themeId, 'FULL', 1);
  expect(overlaps(layout)).toEqual([]);
});

test.each([4, 5, 6])('stored where they are seen, the branches of an organic map stay there (%i)', async (seed) => {
  const { screen, layout } = await aWornMap('organic', 'PARTIAL', seed);
  const places = placesOf(layout);
  for (const { model } of layout.visibleNodes.slice(1)) {
    screen.changeElsewhere(model, { relative: layout.placeOf(model) ?? null });
  }
  layout.performLayout({ animate: false });
  expect(placesOf(layout)).toEqual(places);
});

test('a box widens for a long word in it, and those of narrower levels stay narrower', async () => {
  const { screen, paper, idea, layout, nodeOf, add } = await aLayout();
  screen.changeElsewhere(paper, { levelWidths: { 1: 'SMALL', 2: 'MEDIUM', 3: 'LARGE' } });
  const textProperties = { size: 18, align: 'center' } as const;
  const boxes = [idea];
  for (const _level of [1, 2, 3]) boxes.push(add(boxes.at(-1) ?? idea, 'Mitgliederversammlung', { textProperties }));
  boxes.push(add(idea, 'Mitgliederversammlung', { textProperties, nodeWidth: 'user-w', width: 130 }));
  layout.performLayout();
  const [small = 0, medium = 0, large = 0, sized] = boxes.slice(1).map((item) => nodeOf(item).width);
  expect(boxes.slice(1).map((item) => nodeOf(item).label.lines.length > 1)).toEqual([false, false, false, true]);
  expect([small < medium, medium < large, sized]).toEqual([true, true, 130]);
});

test('a level has its width, unless a branch has one of its own', async () => {
  const { screen, paper, idea, layout, nodeOf, add } = await aLayout();
  screen.changeElsewhere(paper, { levelWidths: { 1: 'LARGE' } });
  const items = [add(idea, 'a'), add(idea, 'b', { nodeWidth: 'user-w', width: 300 }), add(idea, 'c', left)];
  layout.performLayout();
  expect(items.map((item) => nodeOf(item).width)).toEqual([200, 300, 130]);
  expect([...layout.columns].map(([depth, { left, right }]) => [depth, right - left])).toEqual([
    [1, 300],
    [-1, 130],
  ]);
});

test('an organic map moves only what overlaps or is too short, on this screen alone', async () => {
  const { screen, idea, layout, nodeOf, add } = await aLayout('organic', 'PARTIAL');
  const at = (x: number, y: number): Given => ({ relative: { x, y } });
  const apart = add(idea, 'Apart', at(300, -400));
  const [upper, lower] = [add(idea, 'Upper', at(300, 100)), add(idea, 'Lower', at(300, 105))];
  const short = add(idea, 'A rather long text', at(-90, 0));
  layout.performLayout();
  expect(layout.placeOf(apart)).toEqual({ x: 300, y: -400 });
  expect(nodeOf(lower).y - nodeOf(upper).y).toBeGreaterThan(nodeOf(lower).label.height);
  expect(nodeOf(short).branchShape?.labelLength).toBeGreaterThanOrEqual(nodeOf(short).label.width);
  expect([lower.getPosition(), short.getPosition(), screen.sent]).toEqual([{ x: 300, y: 105 }, { x: -90, y: 0 }, []]);
});

test('a subtree inside another is moved out of it, and a cleaned-up map stays as it is', async () => {
  const { screen, idea, layout, nodeOf, add } = await aLayout('organic', 'PARTIAL');
  const outer = add(idea, 'Outer', { relative: { x: 250, y: 0 } });
  const [, low] = [-300, 300].map((y) => add(outer, 'Twig', { relative: { x: 250, y } }));
  const inner = add(add(idea, 'Inner', { relative: { x: 250, y: 80 } }), 'Twig');
  layout.performLayout();
  expect(nodeOf(inner).y).toBeGreaterThan(nodeOf(low ?? idea).y);
  layout.performLayout({ layoutType: 'FULL' });
  const cleaned = placesOf(layout);
  for (const { model } of layout.visibleNodes.slice(1)) {
    screen.changeElsewhere(model, { relative: layout.placeOf(model) ?? null });
  }
  layout.performLayout();
  expect(placesOf(layout)).toEqual(cleaned);
});

test('a branch for which nobody has chosen a side stands on that of its parent', async () => {
  const { idea, layout, nodeOf, add } = await aLayout('organic', 'PARTIAL');
  const twigs = [200, -200].map((x) =>
    add(add(idea, 'Branch', { relative: { x, y: 0 } }), 'Twig', { relative: { x: 0, y: 0 } }),
  );
  layout.performLayout();
  expect(twigs.map((twig) => nodeOf(twig).right)).toEqual([true, false]);
});

test('older records tell where a branch stands on the map, and not from its parent', async () => {
  const { idea, layout, nodeOf, add } = await aLayout('organic', 'PARTIAL');
  const branch = add(idea, 'Branch', { relative: null, position: { x: 300, y: 50 } });
  const twig = add(branch, 'Twig', { relative: null, position: { x: 500, y: 20 } });
  layout.performLayout();
  expect([branch, twig].map(nodeOf).map(({ x, y }) => [x, y])).toEqual([
    [300, 50],
    [500, 20],
  ]);
});

test.each([200, -200])(
  'cleaned up, no line ends under one to a sibling further up or down that bends later (%i)',
  async (x) => {
    const { idea, layout, nodeOf, add } = await aLayout('organic', 'PARTIAL');
    const place = { relative: { x, y: 0 } };
    const names = ['Chairs', 'Hat', 'Socks', 'Map', 'Hat', 'Lamps', 'Cards'];
    const children = names.map((name) => add(idea, name, place));
    // What stands below them says little of their own heights.
    for (const name of names) add(children[5] ?? idea, name, place);
    layout.performLayout({ layoutType: 'FULL' });
    const lengths = children.map((child) => Math.abs(nodeOf(child).dx));
    const middle = children.findIndex((child) => nodeOf(child).dy > 0);
    expect(middle).toBe(4);
    expect(lengths.slice(0, middle)).toEqual(lengths.slice(0, middle).toSorted((a, b) => a - b));
    expect(lengths.slice(middle)).toEqual(lengths.slice(middle).toSorted((a, b) => b - a));
  },
);

test('a picture and a bent line count where they will stand, and not where they glide from', async () => {
  const { screen, idea, layout, add } = await aLayout('organic', 'PARTIAL');
  const relative = { x: 300, y: 0 };
  const coverImage = { largeUrl: '', smallUrl: null, width: 100, height: 50 };
  const item = add(idea, 'Branch', { relative, coverImage, controlPoints: [{ x: 0.5, y: 40 }] });
  const boundsAt = (place: Given): unknown => {
    // It has arrived where it was sent before.
    for (const node of layout.visibleNodes) node.shiftX = node.shiftY = 0;
    screen.changeElsewhere(item, place);
    layout.performLayout();
    const { x, y, width, height } = layout.mapBounds;
    return { x, y, width, height };
  };
  const before = boundsAt({ relative });
  boundsAt({ relative: { x: 300, y: -2000 } });
  expect(boundsAt({ relative })).toEqual(before);
});

test('a freehand map keeps every place', async () => {
  const { idea, layout, add } = await aLayout('freehand', 'NONE');
  const items = [add(idea, 'One'), add(idea, 'Two')];
  layout.performLayout();
  expect(items.map((item) => item.getPosition())).toEqual([
    { x: 200, y: 0 },
    { x: 200, y: 0 },
  ]);
});

test.each([
  ['its parent', 0, 1],
  ['its child', 2, 1],
  ['another branch', 3, 0],
])('a drag and the removal of %s', async (_name, index, cancels) => {
  const { screen, idea, layout, add } = await aLayout();
  const parent = add(idea, 'Parent');
  const item = add(parent, 'Dragged');
  const items = [parent, item, add(item, 'Child'), add(idea, 'Other')];
  layout.performLayout();
  const cancel = vi.fn<() => void>();
  layout.startGesture({ kind: 'drag', item, cancel });
  screen.changeElsewhere(items[index] ?? idea, { deleted: true });
  expect(cancel).toHaveBeenCalledTimes(cancels);
  expect(layout.isDragging()).toBe(!cancels);
});

test('branches that two people moved into each other are left out', async () => {
  const { screen, idea, layout, add } = await aLayout();
  const one = add(idea, 'One');
  const two = add(one, 'Two');
  layout.performLayout();
  screen.changeElsewhere(one, { parentId: two.id });
  layout.performLayout();
  expect(layout.visibleNodes.map(({ model }) => model)).toEqual([idea]);
  expect(layout.lookupNode(two.id, true)).toBeUndefined();
});
