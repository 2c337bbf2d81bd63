/*
 * Checks the geometry of branches on plain coordinates, from the width of a line to the place of
 * its text and picture. Small builders make a branch, a layout node and a central idea, and the
 * tables feed them either to single steps, such as control points and label paths, or to the whole
 * calculation of a shape. Results are read back through the shape's getters and compared after
 * rounding or within a tolerance, for they come from sampled curves. Many expected values follow
 * from two figures: the central idea reaches 65 to each side and 40 up and down, and a label keeps
 * 30 free at both ends of a long line.
 */
import { expect, test } from 'vitest';
import { MemoryStore } from '../../../../collection/memory_store';
import type { PaperItem } from '../../../../model/paper_item';
import { BranchShape } from '../branch_shape';
import { absoluteToRelativePoints } from '../core/chord';
import { Curve } from '../core/curve';
import { ShapeUtils } from '../core/shape_utils';
import { BranchShapeCalculator } from './branch_shape_calculator';
import { BranchEdgeStyle } from './util/branch_edge_styles';
import { BranchStyles } from './util/branch_styles';

const store = new MemoryStore();
const aBranch = (record: Partial<PaperItem['attributes']> = {}): PaperItem =>
  store.put('PAPER_ITEM', { type: 'node', paperId: 'map', ...record });
/**
 * The default model is made anew for each call, so nodes share no record. Without children the
 * node counts as a leaf. Width 1 makes a line to the right end one short of `x`: 301 gives an end
 * at 300. Tests that need the exact end set the width to 0.
 */
const aNode = (x: number, y: number, model = aBranch()) => ({ x, y, width: 1, height: 20, model, children: [] });
const picture = { largeUrl: '/plan.png', smallUrl: null };
const root = { x: 0, y: 0, width: 130, height: 80, depth: 0 };

/**
 * Adding 0 turns -0 into 0. `toEqual` tells the two apart, and rounding a tiny negative number
 * gives -0.
 */
const rounded = (points: readonly { x: number; y: number }[]): number[][] =>
  points.map(({ x, y }) => [x, y].map((value) => Math.round(value * 100) / 100 + 0));

// Widths come from the list full, a sixth, a ninth, the latter two never below 5. A start reads
// the entry of its level and an end the next one: 60 at level 1 starts at 10 and ends at 6.67.
// Past the list the width is 5, and the sign of the depth does not count. With 30, a sixth is just
// 5 and a ninth would be 3.33, so 5 holds.
test.each([
  // thickness, depth, at the start, at the end, at the end of a leaf
  [60, 0, 60, 10, 2],
  [60, 1, 10, 6.67, 2],
  [60, -2, 6.67, 5, 2],
  [60, 3, 5, 5, 2],
  [30, 1, 5, 5, 2],
])('a branch of a map of thickness %d, %d levels down', (thickness, depth, start, end, leafEnd) => {
  const width = (isStart: boolean, isLeaf: boolean) =>
    BranchShapeCalculator.getBranchThicknessForDepth(thickness, depth, isStart, isLeaf);
  expect(width(true, false)).toBeCloseTo(start, 2);
  expect(width(true, true)).toBeCloseTo(start, 2);
  expect(width(false, false)).toBeCloseTo(end, 2);
  expect(width(false, true)).toBe(leafEnd);
});

// Common branches bend at a fifth and at half of their x, main ones at a quarter and three
// quarters. In the steep and upright rows the first bend lies at 0.375 of the height (112.5 of
// 300), against 0.1875 in the flatter main row.
test.each([
  // The end of a branch of width 0 or 1, whether the parent is the central idea, the points between start and end
  [
    'common',
    100,
    50,
    false,
    [
      [20, 28.26],
      [50, 45],
    ],
  ],
  [
    'common, to the left',
    -100,
    50,
    false,
    [
      [-20, 28.26],
      [-50, 45],
    ],
  ],
  [
    'main',
    200,
    100,
    true,
    [
      [50, 18.75],
      [150, 87.5],
    ],
  ],
  [
    'main and steep',
    100,
    300,
    true,
    [
      [25, 112.5],
      [75, 265],
    ],
  ],
  [
    'main and upright',
    0,
    100,
    true,
    [
      [0, 37.5],
      [0, 85],
    ],
  ],
  [
    'main, steep and low',
    4,
    8,
    true,
    [
      [1, 3],
      [3, 6],
    ],
  ],
])('the bends of an organic branch: %s', (_, x, y, isMain, bends) => {
  const parent = { ...root, depth: isMain ? 0 : 1 };
  const points = BranchEdgeStyle.getControlPoints({ ...aNode(x, y), width: 0 }, parent, true, true, false);
  expect(rounded(points)).toEqual([[0, 0], ...bends, [x, y]]);
});

test('elbows', () => {
  // The style pushes its inner points into the array it is given, without start and end, so the
  // array is read after the call.
  const inner = (run: typeof BranchStyles.linear, x: number, y: number) => {
    const points: Parameters<typeof run>[4] = [];
    run(0, 0, x, y, points, 1);
    return rounded(points);
  };
  expect(inner(BranchStyles.linear, 100, 50)).toEqual([
    [20, 0],
    [20, 50],
  ]);
  expect(inner(BranchStyles.linear, 50, 50)).toEqual([
    [10, 0],
    [10, 50],
  ]);
  // One unit across leaves no room for an elbow, so a single point at half the height stands in
  // for the two corners.
  expect(inner(BranchStyles.linear, 1, 50)).toEqual([[0, 25]]);
  expect(inner(BranchStyles.linearRoot, 300, 80)).toEqual([[100, 80]]);
});

// The start lies at half the end's x but not beyond the side of the central idea: 300 would give
// 150 and is held at 65.
test.each([
  [50, 25],
  [100, 50],
  [300, 65],
  [-300, -65],
])('a branch of a tree map that ends at x %d leaves the central idea at x %d', (end, start) => {
  expect(BranchEdgeStyle.getControlPoints(aNode(end, 90), root, false, false, false)[0]?.x).toBe(start);
});

test('stored bends count in organic maps whose lines can be bent, and only there', () => {
  // The stored x is a part of the line's length and y a distance beside it: on a line that ends at
  // 200, 0.5 and 10 give the point (100, 10).
  const node = aNode(201, 0, aBranch({ controlPoints: [{ x: 0.5, y: 10 }] }));
  const bendOf = (controlsEnabled: boolean) =>
    rounded(BranchEdgeStyle.getControlPoints(node, root, true, controlsEnabled, false)).slice(1, -1);
  expect(bendOf(true)).toEqual([[100, 10]]);
  expect(bendOf(false)).toHaveLength(2);
});

// The room runs from 30 plus the inset to 170. Centred after 20 it is 50 to 170, which leaves 40
// over for a label of 80, so the text starts at 70. Without an alignment the label stands at the
// outer end, where the inset changes nothing. Justified text takes the whole room, and
// `labelLength` reports that room, not the width of the text.
test.each([
  // alignment, start inset, from, to, length of the label
  [undefined, 0, 90, 170, 80],
  ['left', 0, 30, 110, 80],
  ['center', 0, 60, 140, 80],
  ['justify', 0, 30, 170, 140],
  ['left', 20, 50, 130, 80],
  ['center', 20, 70, 150, 80],
  ['justify', 20, 50, 170, 120],
  [undefined, 20, 90, 170, 80],
])('a label of 80 on a line of 200, aligned %s after %d', (align, inset, from, to, length) => {
  const curve = new Curve([
    { x: 0, y: 0 },
    { x: 200, y: 0 },
  ]);
  const shape = new BranchShape();
  const textProperties = align === undefined ? undefined : { align };
  const path = BranchShapeCalculator.createLabelPath(curve, 80, textProperties, inset, shape);
  expect([path[0]?.x, path.at(-1)?.x]).toEqual([expect.closeTo(from, 6), expect.closeTo(to, 6)]);
  expect(shape.labelLength).toBe(length);
  expect(shape.labelOverflowPath).toEqual([]);
});

// The dots start 3 after the cut label and run for 30, even past the tip: 173 to 203 on a line of
// 200. A line to the left is turned round so that its text reads from left to right, unless the
// last argument is false. On a line of only 40 the label still gets the stretch from 15 to 30.
test('a label too long for its line is cut, and "..." follows it in reading direction', () => {
  const labelOn = (length: number, isReversed?: boolean) => {
    const shape = new BranchShape();
    const curve = new Curve([
      { x: 0, y: 0 },
      { x: length, y: 0 },
    ]);
    const path = BranchShapeCalculator.createLabelPath(curve, 500, undefined, 0, shape, isReversed);
    const ends = [path, shape.labelOverflowPath ?? []].map((line) => [line[0]?.x, line.at(-1)?.x]);
    // Each pair of ends travels as x and y only to pass through `rounded`. A missing end becomes
    // NaN, which matches no expected number, so an empty path cannot slip through.
    return rounded(ends.map(([x = Number.NaN, y = Number.NaN]) => ({ x, y })));
  };
  expect(labelOn(40)).toEqual([
    [15, 30],
    [33, 63],
  ]);
  expect(labelOn(200)).toEqual([
    [30, 170],
    [173, 203],
  ]);
  expect(labelOn(-200)).toEqual([
    [-170, -30],
    [-27, 3],
  ]);
  expect(labelOn(-200, false)).toEqual([
    [-30, -170],
    [-173, -203],
  ]);
  expect(BranchShapeCalculator.createLabelPath([], 80, undefined, 0, new BranchShape())).toEqual([]);
});

// Without a stored size the picture is 150 square, reaches 30 past the tip and ends 30 above the
// line: for a tip at 200 it spans 80 to 230.
test.each([
  [200, 80, -180],
  [-200, -230, -180],
])('a picture without a place stands over the tip of a branch that ends at %d', (x, left, top) => {
  const corners = (rotation: number) =>
    BranchShapeCalculator.calculateImagePoly({ x: 0, y: 0 }, { x, y: 0 }, { rotation }).map((corner) =>
      corner.map(Math.round),
    );
  const [right, bottom] = [left + 150, top + 150];
  const ring = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
  ];
  expect(corners(0)).toEqual(ring);
  // A quarter turn maps the square onto itself, so only the corner at which the closed ring begins
  // moves on by one.
  expect(corners(90)).toEqual([...ring.slice(1), ring[1]]);
});

test('quick, plain and decorated lines', () => {
  const line = [
    { x: 0, y: 0 },
    { x: 100, y: 0 },
  ];
  expect(rounded(BranchShapeCalculator.createBasicCurve(line) ?? []).map(([x]) => x)).toEqual([
    0, 15, 30, 45, 60, 75, 90, 100,
  ]);
  // Two equal points give a length below 1, for which there is no quick curve.
  expect(BranchShapeCalculator.createBasicCurve([line[0], line[0]])).toBeUndefined();
  expect(BranchShapeCalculator.createPlainCurve([])).toEqual([]);
  expect(BranchShapeCalculator.createDecoratedCurve([], 10, 4)).toEqual([]);
  // Points alternate between the two sides every 40. The next would fall at 120, beyond the line,
  // so the end of the line itself closes the path.
  expect(rounded(BranchShapeCalculator.createDecoratedCurve(line, 40, 4))).toEqual([
    [0, 4],
    [40, -4],
    [80, 4],
    [100, 0],
  ]);
});

test('an organic branch carries its label, and a place on it is found from its tip', () => {
  const model = aBranch({ edgeShape: 'tapered', textProperties: { size: 14, align: 'center' }, coverImage: picture });
  const node = {
    ...aNode(301, 0, model),
    textMetrics: [
      { width: 50, height: 20 },
      { width: 30, height: 20 },
    ],
  };
  const shape = BranchShapeCalculator.calculate(store, node, root, true, true, 60);
  expect([shape.isTapered(), shape.labelLength, shape.getStart(), shape.getEnd()]).toMatchObject([
    true,
    80,
    { x: 0, y: 0 },
    { x: 300, y: 0 },
  ]);
  // In the middle of what the central idea leaves free: from 65 + 30 to 270.
  const label = shape.getLabelPath() ?? [];
  // A precision of -1 allows a difference of up to 5.
  expect(((label[0]?.x ?? 0) + (label.at(-1)?.x ?? 0)) / 2).toBeCloseTo(182.5, -1);
  expect(shape.getLabelBounds()?.contains(182, -20)).toBe(true);
  // Distances count back from the tip: 100 from 300 is 200, and 7 to the left of a line going
  // right is y -7. Too great a distance stops at the start, while a negative one lies beyond the
  // tip and has no place.
  expect(shape.getPointAtLength(100, 7)).toMatchObject({ x: expect.closeTo(200, 1), y: expect.closeTo(-7, 1) });
  expect(shape.getPointAtLength(1000, 0)).toMatchObject({ x: 0, y: 0 });
  expect(shape.getPointAtLength(-1, 0)).toBeUndefined();
  expect(shape.getCenter()?.x).toBeCloseTo(195, 0);
  expect([shape.pointIntersectsPath(150, 5), shape.pointIntersectsPath(150, 60)]).toEqual([true, false]);
  expect(shape.getImageBounds()).toMatchObject({ width: 150, height: 150 });

  const boxed = BranchShapeCalculator.calculate(
    store,
    aNode(300, 0, aBranch({ boxShape: 'box' })),
    root,
    true,
    true,
    60,
  );
  expect([boxed.isTapered(), boxed.getLabelPath(), boxed.getImageBounds()]).toEqual([false, [], undefined]);
});

// All three lines are 600 long with 65 hidden. The inset is the greater of 65 and the text's width
// less 36, but no more than the free length. For 250 it is 214, so the room runs from 244 to 570
// and the centred text starts at 282. For 400 the free length of 140 is the limit, and the text
// starts at 170.
test.each([
  ['short', 80, 292.5],
  ['long', 250, 282],
  ['as long as there is room', 400, 170],
])('a name that is %s begins where thick lines have parted', (_, width, start) => {
  const model = aBranch({ textProperties: { size: 14, align: 'center' } });
  const node = { ...aNode(600, 0, model), width: 0, textMetrics: [{ width, height: 20 }] };
  const shape = BranchShapeCalculator.calculate(store, node, root, true, true, 60);
  expect(shape.getLabelPath()?.[0]?.x).toBeCloseTo(start, 0);
});

/**
 * Nine bends at one height make the middle of an otherwise diagonal line level. They are made
 * relative to its ends, the form in which a branch stores its bends.
 */
const level = absoluteToRelativePoints(
  { x: 0, y: 0 },
  { x: 300, y: 300 },
  [30, 60, 90, 120, 150, 180, 210, 240, 270].map((x) => ({ x, y: 150 })),
);
// Steepness, height over width and at most 1, moves that part of the free room before the text,
// and centring halves the rest: 150 over 300 gives 0.5 + 0.25 = 0.75. Only centred text is moved,
// so left alignment stays at 0.
test.each([
  // the end of the line, what else there is, how much of the free room lies before the text
  ['level', 300, 0, {}, 0.5],
  ['falling', 300, 150, {}, 0.75],
  ['steep', 150, 300, {}, 1],
  ['steep, to the left', -150, -300, {}, 1],
  ['upright', 0, 300, {}, 1],
  ['steep, but bent by hand to be level in its middle', 300, 300, { controlPoints: level }, 0.5],
  ['steep, its text aligned by hand', 150, 300, { textProperties: { size: 14, align: 'left' } }, 0],
])('the place of a text on a line that is %s', (_, x, y, given, before) => {
  const model = aBranch({ textProperties: { size: 14, align: 'center' }, ...given });
  const node = { ...aNode(x, y, model), width: 0, textMetrics: [{ width: 50, height: 20 }] };
  const shape = BranchShapeCalculator.calculate(store, node, { ...root, depth: 1 }, true, true, 60);
  // The path of a label on a line to the left runs in reading direction, so its outer end comes
  // first.
  const outerEnd = shape.getLabelPath()?.at(x < 0 ? 0 : -1);
  const free = shape.getCurveLength() - 60 - 50;
  // On the level line of 300, 190 is free, so the text ends 30 + 95 = 125 back from the tip.
  const place = shape.getPointAtLength(30 + (1 - before) * free, 0);
  expect(outerEnd).toMatchObject({ x: expect.closeTo(place?.x ?? 0, 0), y: expect.closeTo(place?.y ?? 0, 0) });
});

// The place is projected onto the line, and one beyond the tip counts as the full length.
test.each([
  [200, 0, [50, 30], 50],
  [0, 200, [-40, 120], 120],
  [200, 0, [500, 0], 200],
] as const)('how far along a line to (%d, %d) the place %j is', (x, y, place, expected) => {
  const shape = new BranchShape();
  shape.setGuidePoints([
    { x: 0, y: 0 },
    { x, y },
  ]);
  shape.setBranchCurve(new Curve(shape.getGuidePoints()));
  expect(ShapeUtils.getIntersectionLength(shape, place)).toBeCloseTo(expected, 6);
});

// With start and end in one point, the slope and the part under the central idea would divide by
// zero. Fields that are undefined drop out of the JSON and do not trip the check.
test('a branch on top of its parent has a shape without NaN', () => {
  const model = aBranch({ edgeShape: 'tapered', coverImage: picture, controlPoints: [{ x: 0.5, y: 0 }] });
  const shape = BranchShapeCalculator.calculate(store, { ...aNode(0, 0, model), width: 0 }, root, true, true, 60);
  const { curve: _, ...rest } = shape;
  // JSON writes what is not finite as null.
  expect(JSON.stringify(rest)).not.toContain('null');
  expect(shape.getCenter()).toMatchObject({ x: 0, y: 0 });
  expect(new BranchShape().pointIntersectsPath(0, 0)).toBe(false);
});

test.each([
  ['arrow', 300, 0, [65, 0]],
  ['arrow', -300, 0, [-65, 0]],
  ['dot', 0, 300, [0, 40]],
  ['none', 300, 0, [0, 0]],
] as const)(
  'a mark of the kind "%s" at the start of a line to (%i, %i) stands beside the central idea',
  (arrowStartStyle, x, y, start) => {
    // The line must not be tapered: an outline is not cut at the box, only a plain path is.
    const model = aBranch({ edgeShape: 'curve', arrowStartStyle });
    const shape = BranchShapeCalculator.calculate(store, { ...aNode(x, y, model), width: 0 }, root, true, true, 60);
    expect(rounded(shape.getBranchPath()?.slice(0, 1) ?? [])).toEqual([start]);
  },
);

test('a mark beside a round corner of the central idea touches it', () => {
  const model = aBranch({ edgeShape: 'linear', arrowStartStyle: 'arrow' });
  // A corner of 40 on a box of 80 by 80 makes a circle, so the line must start 40 from the centre
  // in whatever direction it leaves.
  const pill = { ...root, width: 80, height: 80, corner: 40 };
  const shape = BranchShapeCalculator.calculate(store, { ...aNode(300, 300, model), width: 0 }, pill, true, true, 60);
  const [start = { x: 0, y: 0 }] = shape.getBranchPath() ?? [];
  expect(Math.hypot(start.x, start.y)).toBeCloseTo(40, 0);
});

test.each([0, 1])('a long name changes nothing of how its line leaves the fork (%i levels down)', (depth) => {
  const lineTo = (x: number, level: number) =>
    BranchShapeCalculator.calculate(store, { ...aNode(x, 200), width: 0, level }, { ...root, depth }, true, true, 60);
  // Both lines have the same end once the level stretch is taken off, 675 - 500 = 175, so their
  // first three guide points must agree.
  const [usual, long] = [lineTo(175, 0), lineTo(675, 500)];
  expect(long.guidePoints?.slice(0, 3)).toEqual(usual.guidePoints?.slice(0, 3));
  // It has no hump.
  const { y, height } = new Curve(long.guidePoints).getBounds();
  expect(y + height).toBeLessThan(202);
});
