/*
 * Checks the geometry helpers and Rectangle with small figures that can be worked out by hand. The
 * table's answers are computed while the table is built, and one shared body then rounds and
 * compares them. The later tests cover what a table row can't: a round trip through chord
 * coordinates, equality after JSON, and a rectangle that changes step by step.
 */
import { expect, test } from 'vitest';
import { isEqual } from '../../../../../shared/json';
import { Rectangle } from './rectangle';
import { ShapeUtils } from './shape_utils';

/**
 * The trip through JSON makes plain records of Points, and two decimals hide the noise of floating
 * point. NaN turns into null on the way, so it can't pass for a number.
 */
const near = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (_, each: unknown) =>
    typeof each === 'number' ? Math.round(each * 100) / 100 : each,
  );

// Some expected values need a calculation. The key 5 would go in at index 2, hence -(2 + 1) = -3.
// The leftward chord gives -230 / -200 = 1.15, and its direction also flips the sign of the
// distance. The quarter arc is 10 * π / 2 = 15.7 long, which makes 5 pieces of about 3 and so 6
// points, both ends counted.
test.each<[string, unknown, unknown]>([
  [
    'relative to a chord',
    ShapeUtils.absoluteToRelativePoint({ x: 0, y: 0 }, { x: 200, y: 0 }, 100, 10),
    { x: 0.5, y: 10 },
  ],
  [
    'above a chord',
    ShapeUtils.absoluteToRelativePoint({ x: 0, y: 0 }, { x: 200, y: 0 }, 80, -180),
    { x: 0.4, y: -180 },
  ],
  [
    'beyond a leftward chord',
    ShapeUtils.absoluteToRelativePoint({ x: 0, y: 0 }, { x: -200, y: 0 }, -230, -180),
    { x: 1.15, y: 180 },
  ],
  ['a missing key', ShapeUtils.binarySearch([1, 3, 7], 5), -3],
  ['a key', ShapeUtils.binarySearch([1, 3, 7], 7), 2],
  ['beyond a segment', ShapeUtils.relativeCCW(0, 0, 10, 0, 12, 0), 1],
  ['before a segment', ShapeUtils.relativeCCW(0, 0, 10, 0, -1, 0), -1],
  ['on a segment', ShapeUtils.relativeCCW(0, 0, 10, 0, 4, 0), 0],
  ['segments with one end in common', ShapeUtils.linesIntersect(0, 0, 10, 0, 10, 0, 10, 9), true],
  ['segments apart', ShapeUtils.linesIntersect(0, 0, 10, 0, 11, 0, 11, 9), false],
  ['a crossing beyond a segment', ShapeUtils.checkLineIntersection(0, 0, 1, 0, 5, -1, 5, 1), { x: 5, y: 0 }],
  ['parallels', ShapeUtils.checkLineIntersection(0, 0, 1, 0, 0, 1, 1, 1), false],
  [
    'circles side by side',
    ShapeUtils.getCircleIntersections(0, 0, 5, 8, 0, 5),
    [
      { x: 4, y: 3 },
      { x: 4, y: -3 },
    ],
  ],
  [
    'circles one above the other',
    ShapeUtils.getCircleIntersections(0, 0, 5, 0, 8, 5),
    [
      { x: -3, y: 4 },
      { x: 3, y: 4 },
    ],
  ],
  ['circles apart', ShapeUtils.getCircleIntersections(0, 0, 1, 10, 0, 1), false],
  ['the same circle', ShapeUtils.getCircleIntersections(0, 0, 1, 0, 0, 1), false],
  ['a quarter arc', ShapeUtils.buildArcPath(0, 0, 10, 0, 0, 10).length, 6],
  ['a bend to the right', ShapeUtils.findBendCenter(0, 0, 100, 0), { x: 50, y: -50 }],
  ['a bend downwards', ShapeUtils.findBendCenter(0, 0, 0, 100), { x: 50, y: 50 }],
  ['a flat bend', ShapeUtils.findBendCenter(0, 0, 100, 0, 0.25), { x: 50, y: -25 }],
  ['far from a segment', ShapeUtils.distToSegment({ x: 5, y: 5 }, { x: 0, y: 0 }, { x: 10, y: 0 }), 5],
  ['far from a point', ShapeUtils.distToSegment({ x: 3, y: 4 }, { x: 0, y: 0 }, { x: 0, y: 0 }), 5],
  [
    'a quadratic curve',
    ShapeUtils.quadraticBezier({ x: 0, y: 0 }, { x: 5, y: 10 }, { x: 10, y: 0 })[5],
    { x: 5, y: 5 },
  ],
])('%s', (_, found, expected) => {
  expect(near(found)).toEqual(expected);
});

test('what is stored by a chord comes back, and a chord without length gives no NaN', () => {
  const [start, end] = [
    { x: 12, y: -7 },
    { x: -60, y: 31 },
  ];
  const points = [
    { x: 3, y: 4 },
    { x: -90, y: 88 },
  ];
  // Goes to chord coordinates and back with the same end, so that any difference comes from the
  // two conversions.
  const there = (to: typeof end) => {
    const relative = ShapeUtils.absoluteToRelativePoints(start, to, points);
    const [dx, dy] = [to.x - start.x, to.y - start.y];
    return ShapeUtils.relativeToAbsolutePoints(start.x, start.y, dx, dy, Math.hypot(dx, dy), relative);
  };
  expect(near(there(end))).toEqual(points);
  // With the start as its own end, dx, dy and the length are all 0. Only finite numbers are asked
  // for here, not the old places.
  expect(
    there(start)
      .flatMap(({ x, y }) => [x, y])
      .every(Number.isFinite),
  ).toBe(true);
});

test('what is stored equals the copy that comes back from the store', () => {
  const relative = ShapeUtils.absoluteToRelativePoint({ x: 0, y: 0 }, { x: 200, y: 0 }, 100, 10);
  // The answer is compared without near, whose rounding would hide a value that JSON changes.
  expect(isEqual(relative, JSON.parse(JSON.stringify(relative)))).toBe(true);
});

test('a rectangle takes in points; flat and touching ones still meet', () => {
  const bounds = new Rectangle();
  // The other box surrounds 0, 0, where the empty one nominally lies, so only the check for
  // emptiness can make this false.
  expect([bounds.isEmpty(), bounds.intersects(new Rectangle(-1, -1, 2, 2))]).toEqual([true, false]);
  bounds.addPointXY(10, 20);
  bounds.addPointXY(40, 20);
  // Had the first point been joined with 0, 0, x would be 0 and the width 40.
  expect(bounds).toMatchObject({ x: 10, y: 20, width: 30, height: 0 });
  expect(bounds.intersects(new Rectangle(15, 10, 5, 20))).toBe(true);
  // The right side is at 40, so this box shares just an edge with the flat one; the next starts at
  // 41 and misses it.
  expect(bounds.intersects(new Rectangle(40, 10, 5, 10))).toBe(true);
  expect(bounds.intersects(new Rectangle(41, 10, 5, 10))).toBe(false);
  bounds.add(new Rectangle());
  bounds.add(undefined);
  expect(bounds).toMatchObject({ x: 10, y: 20, width: 30, height: 0 });
});

test('a rectangle keeps the first point also when that is where the map begins', () => {
  const bounds = new Rectangle();
  bounds.addPointXY(0, 0);
  bounds.addPointXY(10, 20);
  // After the first point all four numbers are still 0, and only the flag tells the box from an
  // empty one. Without it the second point would replace the first and leave x 10, width 0.
  expect(bounds).toMatchObject({ x: 0, y: 0, width: 10, height: 20 });
});
