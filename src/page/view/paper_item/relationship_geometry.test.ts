/*
 * Checks the geometry of relationships with plain points and boxes, without a map or a page. The
 * cases go from choosing the two ends, through the inset of a box outline, to the curve and the
 * direction of its label. The central idea lies at the origin throughout, so the sign of a
 * coordinate tells the side of the map.
 */
import { expect, test } from 'vitest';
import { chooseEnds, type End, generatePaths, getOffsetForBoxShape } from './relationship_geometry';

const idea = { x: 0, y: 0 };
const aBox = (x: number, y: number, depth: number, boxShape: string | undefined = 'box'): End => ({
  x,
  y,
  width: 100,
  height: 40,
  depth,
  right: depth > 0,
  boxShape,
});
const aLine = (x: number, y: number, depth: number): End => ({ ...aBox(x, y, depth), boxShape: undefined });

// The neighbours show the least length of 70: their facing corners are 10 apart and the next pairs
// 50, so the pair 90 apart is taken. For the round boxes the corner (300, -80) moves in by 4 and 4
// to (296, -84), and that of the disc by 7 to (300, 87).
test.each<[string, End, End, number[]]>([
  ['in one column: the outer corners that face each other', aBox(300, -100, 1), aBox(300, 100, 1), [300, -80, 300, 80]],
  ['neighbours: corners that leave room for a curve', aBox(300, 0, 1), aBox(300, 50, 1), [300, -20, 300, 70]],
  ['of two depths: the nearest corners', aBox(300, -100, 1), aBox(550, 100, 2), [300, -80, 450, 80]],
  ['across the map: on the side away from the centre', aBox(300, 90, 1), aBox(-300, 60, -1), [300, 110, -300, 80]],
  ['without boxes: at the ends of the lines', aLine(300, -100, 1), aLine(300, 100, 1), [300, -99, 300, 99]],
  ['round boxes: on their outlines', aBox(300, -100, 1, 'rounded'), aBox(300, 100, 1, 'disc'), [296, -84, 300, 87]],
  ['from the central idea: its side towards the branch', aBox(0, 0, 0), aBox(-400, 200, -2), [-50, 20, -300, 180]],
])('%s', (_name, source, target, ends) => {
  expect(chooseEnds(source, target, idea).flatMap(({ x, y }) => [x, y])).toEqual(ends);
});

test('a tilted box is met by the way it leans', () => {
  // The sign of x times y, seen from the centre, picks the inset: (-50, 20) gives a negative
  // product and 4 by 1, (50, 20) a positive one and 1 by 7.
  const offsetAt = (x: number, y: number) => getOffsetForBoxShape('tilted', { x, y }, idea, 100, 40);
  expect([offsetAt(-50, 20), offsetAt(50, 20), offsetAt(0, 20)]).toEqual([
    { x: 4, y: -1 },
    { x: -1, y: -7 },
    { x: 0, y: 0 },
  ]);
});

const pathOf = ([x1 = 0, y1 = 0, x2 = 0, y2 = 0]: number[], controlPoints: { x: number; y: number }[] = []) =>
  generatePaths({
    start: { x: x1, y: y1 },
    end: { x: x2, y: y2 },
    idea,
    controlPoints,
    labelWidth: 60,
    textProperties: {},
  })?.shape;

// The bend lies a quarter of the length off the middle: 50 for a line of 200, 100 for one of 400.
// The first two cases run in opposite directions and must bend the same way.
test.each([
  [[300, -100, 300, 100], { x: 350, y: 0 }],
  [[300, 100, 300, -100], { x: 350, y: 0 }],
  [[-300, -100, -300, 100], { x: -350, y: 0 }],
  [[200, 100, -200, 100], { x: 0, y: 200 }],
  [[-200, -100, 200, -100], { x: 0, y: -200 }],
])('the line %j bends away from the central idea', (ends, bend) => {
  expect(pathOf(ends)?.guidePoints?.[1]).toEqual(bend);
});

test.each([100, -100])('a label is read from left to right whichever way its line runs at the height %i', (y) => {
  for (const x of [200, -200]) {
    const label = pathOf([x, y, -x, y])?.labelPath ?? [];
    expect((label.at(-1)?.x ?? 0) - (label[0]?.x ?? 0)).toBeGreaterThan(0);
  }
});

test('stored bends take the place of the usual one, and two equal points have no line', () => {
  const bends = [
    { x: 0.25, y: 30 },
    { x: 0.75, y: -30 },
  ];
  // The x is a share of the way and the y a distance from it: 0.25 of 400 is 100, and 100 + 30 is
  // 130.
  expect(pathOf([0, 100, 400, 100], bends)?.guidePoints?.slice(1, -1)).toEqual([
    { x: 100, y: 130 },
    { x: 300, y: 70 },
  ]);
  expect(pathOf([5, 5, 5, 5])).toBeUndefined();
});
