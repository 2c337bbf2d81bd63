import { expect, test, vi } from 'vitest';
import { find } from '../../../base/test_page';
import { TestMouse } from '../../../kit/drag/test_mouse';
import type { PaperItem } from '../../../model/paper_item';
import { isCutOff } from '../../../tvl/layout/box_size';
import type { LayoutTreeNode } from '../../../tvl/layout/tree_node';
import { TextUtils } from '../../../tvl/renderer/shape/core/text_utils';
import type { MindMap } from '../mindmap';
import { outlineRequestFor } from '../../paper_item/category_geometry';
import { computeOutline } from '../../paper_item/category_outline';
import { openGarden } from '../edit/test_editing';
import { openMap, widePicture } from '../test_map';

const at = (x: number, y: number) => ({ relative: { x, y } });

function nodeOf(map: MindMap, item: PaperItem): LayoutTreeNode {
  const node = map.layout.lookupNode(item.id);
  if (!node) throw new Error(`No node for ${item.getText()}`);
  return node;
}

/** Along the foot and the top of its letters. */
const labelPointsOf = ({ branchShape, label }: LayoutTreeNode) =>
  (branchShape?.labelPath ?? []).flatMap(({ x, y }) => [
    { x, y },
    { x, y: y - label.height },
  ]);

test('the lines to many children pass no wider box of their parent’s level', async () => {
  const { map, idea, add } = await openMap();
  const narrow = add(idea, 'Narrow');
  const wide = add(idea, 'Wide', { nodeWidth: 'user-w', width: 420 });
  const twigs = Array.from({ length: 7 }, () => add(narrow, 'Twig')).map((twig) => nodeOf(map, twig));
  const box = map.layout.getBoundsForNode(nodeOf(map, wide));
  const paths = twigs.map(({ branchShape }) => branchShape?.branchPath ?? []);
  expect(paths.flat().filter(({ x, y }) => box.contains(x, y))).toEqual([]);
  expect(paths.map(([start]) => start?.x)).toEqual(twigs.map(() => nodeOf(map, narrow).x));
});

test.each([1, -1])('a category stays in one frame when a sibling of its members is wider (%i)', async (x) => {
  const { map, idea, add } = await openMap();
  const narrow = add(idea, 'Narrow', at(x, 0));
  const wide = add(idea, 'Wide', { ...at(x, 0), nodeWidth: 'user-w', width: 420 });
  const twigs = [1, 2, 3].map(() => add(narrow, 'Twig', at(x, 0)));
  expect(nodeOf(map, narrow).stem).not.toBe(0);
  const outline = computeOutline(outlineRequestFor([narrow, ...twigs].map((item) => nodeOf(map, item)))) ?? '';
  expect(outline.match(/M/g)).toHaveLength(1);
  const { x: left, y, width, height } = map.layout.getBoundsForNode(nodeOf(map, wide));
  const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
  path.setAttribute('d', outline);
  expect(path.isPointInFill({ x: left + width / 2, y: y + height / 2 })).toBe(false);
});

test('the frame of a category follows a member that is dragged back beside a wider sibling of its parent', async () => {
  const { map, add, idea, shelves, boards, paint, nodeOf: nodeIn, at: pointOf } = await openGarden();
  add(idea, 'Wide', { ...at(260, 200), nodeWidth: 'user-w', width: 420 });
  map.flushLayout();
  const { x, y } = pointOf(paint);
  const mouse = new TestMouse();
  await mouse.press({ x, y });
  await mouse.move({ x: x - 250, y: y + 40 });
  const line = outlineRequestFor([shelves, boards, paint].map(nodeIn)).edgeData[paint.id] ?? [];
  await mouse.release();
  const xs = line.map(({ X }) => X);
  expect(xs.length).toBeGreaterThan(2);
  expect(xs).toEqual(xs.toSorted((a, b) => b - a));
});

test('the lines of a map that becomes organic and free keep nothing of its columns', async () => {
  const { map, screen, idea, add } = await openMap();
  const narrow = add(idea, 'Narrow');
  add(idea, 'Wide', { nodeWidth: 'user-w', width: 420 });
  add(narrow, 'Twig');
  expect(nodeOf(map, narrow).stem).not.toBe(0);
  screen.changeElsewhere(map.model, { themeId: 'organic', layoutType: 'NONE' });
  map.runLayout({ animate: false });
  expect(nodeOf(map, narrow).stem).toBe(0);
});

test.each(['PARTIAL', 'FULL'] as const)(
  'a tall box leaves the labels of its siblings free (%s)',
  async (layoutType) => {
    const { map, idea, add } = await openMap({ themeId: 'organic' });
    const parent = add(idea, 'Shelves', at(300, 0));
    const upper = add(parent, 'Larch boards from the mill', at(200, -40));
    const tall = add(parent, 'many words '.repeat(6), { ...at(200, 0), boxShape: 'rounded' });
    const lower = add(parent, 'Paint, two colours please', at(200, 40));
    map.layout.invalidateAll();
    map.layout.performLayout({ layoutType, animate: false });
    const box = map.layout.getBoundsForNode(nodeOf(map, tall));
    const points = [upper, lower].flatMap((item) => labelPointsOf(nodeOf(map, item)));
    expect(points).not.toEqual([]);
    expect(points.filter(({ x, y }) => box.contains(x, y))).toEqual([]);
  },
);

test.each([
  ['box', 170, {}],
  ['box on the left', -170, {}],
  ['box by its long text', 170, { boxShape: null, text: 'many words '.repeat(9) }],
])('a branch that becomes a %s covers no name beside it', async (_, x, given) => {
  const { map, screen, idea, add } = await openMap({ themeId: 'organic' });
  const parent = add(idea, 'To pack', at(1.7 * x, 0));
  const names = ['Passport', 'Tickets', 'Toothbrush', 'Socks', 'Sunscreen', 'Camera', 'Books'];
  const twigs = names.map((name, index) => add(parent, name, at(x, 50 * index - 100)));
  for (const each of [1, 4]) {
    const [item = idea, ...others] = [...twigs.splice(each, 1), ...twigs];
    screen.changeElsewhere(item, { boxShape: 'rounded', ...given });
    map.runLayout({ animate: false });
    const box = map.layout.getBoundsForNode(nodeOf(map, item));
    const points = others.flatMap((other) => labelPointsOf(nodeOf(map, other)));
    expect(points.filter((point) => box.contains(point.x, point.y))).toEqual([]);
  }
});

test('the line to a box runs through no name beside it, however long the name was that the box now holds', async () => {
  const { map, screen, idea, add } = await openMap({ themeId: 'organic' });
  const parent = add(idea, 'Hostel', at(300, 0));
  const names = ['Breakfast', 'Pay in advance', 'Find out whether the dog may come along to the dining room', 'Beds'];
  const twigs = names.map((name, index) => add(parent, name, at(175, 50 * index - 30)));
  const [long = idea] = twigs.splice(2, 1);
  map.runLayout({ animate: false });
  screen.changeElsewhere(long, { boxShape: 'rounded', relative: map.placeOf(long) });
  map.runLayout({ animate: false });
  const [name = { x: 0, y: 0 }] = nodeOf(map, twigs[1] ?? idea).branchShape?.labelPath ?? [];
  const beside = (nodeOf(map, long).branchShape?.branchPath ?? []).filter(({ x }) => x > name.x);
  expect(beside).not.toEqual([]);
  expect(beside.filter(({ y }) => y <= name.y)).toEqual([]);
});

test('a long text moves clear of the name beyond a box', async () => {
  const { map, idea, add } = await openMap({ themeId: 'organic' });
  const names = ['Budget', 'Team', 'Offers', 'Marketing', 'Risks'];
  for (const [index, name] of names.entries()) add(idea, name, at(450, 167 * index - 167));
  const long = add(idea, 'many words '.repeat(9), { ...at(300, 668), boxShape: null });
  add(idea, 'Legal', { ...at(450, 835), boxShape: 'rounded' });
  const beyond = add(idea, 'Steamboat companies of the upper valley', at(450, 1002));
  map.runLayout({ animate: false });
  const box = map.layout.getBoundsForNode(nodeOf(map, long));
  expect(labelPointsOf(nodeOf(map, beyond)).filter(({ x, y }) => box.contains(x, y))).toEqual([]);
});

test.each([300, -300])('a picture without a place stands clear of the label on a falling line (%i)', async (dx) => {
  const { map, idea, add } = await openMap({ themeId: 'organic' });
  const coverImage = { largeUrl: widePicture, smallUrl: null, width: 150, height: 80 };
  const node = nodeOf(map, add(idea, 'A picture on a falling line', { ...at(dx, 260), coverImage }));
  const picture = node.branchShape?.imageBounds;
  expect(labelPointsOf(node).filter(({ x, y }) => picture?.contains(x, y) ?? true)).toEqual([]);
});

test('a sticker grows until its text keeps off the rim', async () => {
  const { map, screen, idea } = await openMap();
  screen.changeElsewhere(idea, { sticker: 'signpost', text: 'A library in the garden of Elm Street' });
  map.runLayout({ animate: false });
  const { label, width, height } = nodeOf(map, idea);
  expect(label.lines.length).toBeGreaterThan(1);
  expect(label.width / width).toBeLessThan(0.6);
  expect(label.height / height).toBeLessThan(0.4);
});

const aPicture = { largeUrl: widePicture, smallUrl: null };
test.each<Partial<PaperItem['attributes']>>([
  { sticker: 'signpost', text: 'Town festival: who does what, and when?' },
  { sticker: 'signpost', nodeWidth: 'small-w', nodeHeight: 'small-h' },
  { coverImage: { ...aPicture, imageAlign: 'left', imageSize: 'medium' }, nodeHeight: 'small-h' },
  { coverImage: { ...aPicture, imageAlign: 'top', imageSize: 'medium' }, nodeHeight: 'small-h' },
  { text: 'Town festival: who does what, and when? '.repeat(5) },
])('the look of a central idea leaves room for its whole name (%o)', async (look) => {
  const { map, screen, idea } = await openMap({ themeId: 'speed' });
  screen.changeElsewhere(idea, { text: 'Town festival: who does what?', nodeHeight: 'medium-h', ...look });
  map.runLayout({ animate: false });
  const node = nodeOf(map, idea);
  expect(isCutOff(node)).toBe(false);
  expect(node.width).toBeGreaterThan(node.height);
});

test('the box of a long name gets no narrower while somebody writes on, and no wider by a smaller choice', async () => {
  const { map, screen, idea } = await openMap();
  const widths = (change: (step: number) => void): number[] =>
    [0, 1].map((step) => {
      change(step);
      map.runLayout({ animate: false });
      return nodeOf(map, idea).width;
    });
  const text = 'Town festival: who does what, and when? '.repeat(7);
  const [name = 0, longer] = widths((step) =>
    map.layout.previewLabel(idea, TextUtils.getInitialRichText(text.slice(0, 250 + step))),
  );
  expect(longer).toBeGreaterThanOrEqual(name);
  map.layout.previewLabel(idea, undefined);
  const [small = 0, medium] = widths((step) =>
    screen.changeElsewhere(idea, {
      text: text.slice(0, 120),
      nodeWidth: step ? 'medium-w' : 'small-w',
      nodeHeight: 'medium-h',
    }),
  );
  expect(small).toBeLessThanOrEqual(medium ?? 0);
});

test('where branches make no room, a long name makes the central idea higher, but no wider', async () => {
  const { map, screen, idea } = await openMap({ themeId: 'organic', layoutType: 'NONE' });
  const node = nodeOf(map, idea);
  const widths = (['auto-h', 'small-h'] as const).map((nodeHeight) => {
    screen.changeElsewhere(idea, { text: 'Town festival: who does what, and when? '.repeat(5), nodeHeight });
    map.runLayout({ animate: false });
    expect(isCutOff(node)).toBe(false);
    return node.width;
  });
  expect(widths[1]).toBe(widths[0]);
});

test('a fitted map shows all of a relationship that was out of sight', async () => {
  const { map, screen, idea, add } = await openMap({ themeId: 'organic' });
  const [source, target] = [add(idea, 'One', at(300, -100)), add(idea, 'Two', at(300, 100))];
  map.scroller.setScrollerValues({ left: 50_000, top: 50_000, zoom: 1 });
  const { id } = screen.put('PAPER_ITEM', {
    type: 'relationship',
    paperId: map.model.id,
    text: 'these people',
    sourceId: source.id,
    targetId: target.id,
    controlPoints: [{ x: 0.5, y: 1500 }],
  });
  map.runLayout({ animate: false });
  map.scroller.fit(false);
  await vi.waitFor(() => {
    const { left, right } = find(`#relationship-${id} .line`).getBoundingClientRect();
    expect(left).toBeGreaterThan(0);
    expect(right).toBeLessThan(innerWidth);
  });
});

test('an emoji on a line is a picture in its gap, and goes with its text', async () => {
  const { map, screen, idea, add } = await openMap({ themeId: 'organic' });
  const item = add(idea, 'Books 📚 and more', at(300, -120));
  const middleOf = (name: string): number[] => {
    const { x, y, width, height } = find(`#edge-svg-${item.id} ${name}`).getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  };
  await vi.waitFor(() => {
    expect(middleOf('image[href$="1f4da.svg"]')).toEqual(
      middleOf('.emoji-gap').map((each) => expect.closeTo(each, -1)),
    );
  });
  screen.changeElsewhere(item, { text: 'Books' });
  await vi.waitFor(() => expect(map.el.querySelector('.emoji-picture')).toBeNull());
});
