/*
 * Checks the shape of computeOutline's path through the extent of its polygons rather than their
 * points, so rounded corners don't matter. Small layouts cover padding, reactions, bands along
 * lines and holes.
 */
import { expect, test } from 'vitest';
import { computeOutline, type MemberBox } from './category_outline';

const aBox = (x: number, y: number, width = 100, reactions = 0): MemberBox => ({
  _id: `${x} ${y}`,
  position: { x, y },
  width,
  height: 40,
  reactions: Array.from({ length: reactions }),
});

/** Left, top, right and bottom of each polygon, from left to right. */
function framesOf(path: string | null): number[][] {
  const polygons = (path ?? '').split('Z').filter(Boolean);
  const frames = polygons.map((polygon) => {
    const points = polygon.split(/[ML]/).filter(Boolean);
    const [xs = [], ys = []] = [0, 1].map((axis) => points.map((point) => Number(point.split(', ')[axis])));
    return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  });
  // The union's order of polygons doesn't matter after this; a hole counts as a polygon too.
  return frames.sort(([a = 0], [b = 0]) => a - b);
}

// Each side gets 10 of padding. Reactions take 37 across, so three over a width of 100 need two
// rows: 2 * 22 - 5 = 39 more above, and the top is -49. A width of 30 fits none, and the division
// by zero ends at the cap of two rows.
test.each<[string, MemberBox[][], number[][]]>([
  ['one box', [[aBox(0, 0)]], [[-10, -10, 110, 50]]],
  ['one row of reactions', [[aBox(0, 0, 200, 1)]], [[-10, -27, 210, 50]]],
  ['two rows of reactions', [[aBox(0, 0, 100, 3)]], [[-10, -49, 110, 50]]],
  ['a box narrower than a reaction', [[aBox(0, 0, 30, 1)]], [[-10, -49, 40, 50]]],
  ['three of one depth', [[aBox(0, 0), aBox(-20, 60), aBox(30, 120)]], [[-30, -10, 140, 170]]],
  ['two that overlap', [[aBox(0, 0)], [aBox(105, 0)]], [[-10, -10, 215, 50]]],
  [
    'two far apart',
    [[aBox(0, 0)], [aBox(300, 0)]],
    [
      [-10, -10, 110, 50],
      [290, -10, 410, 50],
    ],
  ],
])('the outline of %s', (_name, partitionGroups, frames) => {
  expect(framesOf(computeOutline({ partitionGroups, edgeGroups: [], edgeData: {} }))).toEqual(frames);
});

test('a band along the line joins parent and child, also with a point given twice; a line of one point does not', () => {
  const child = aBox(300, 0);
  const outlineWith = (xs: number[]): string | null =>
    computeOutline({
      partitionGroups: [[aBox(0, 0)], [child]],
      edgeGroups: [[child]],
      edgeData: { [child._id]: xs.map((X) => ({ X, Y: 20 })) },
    });
  expect(framesOf(outlineWith([100, 200, 200, 300]))).toEqual([[-10, -10, 410, 50]]);
  // The band reaches 12 to either side of Y 20, so it leaves the padded box at X 110 with corners
  // at 8 and 32, in either order.
  expect(outlineWith([100, 300])).toMatch(/110, 8[LZ].*110, 32[LZ]|110, 32[LZ].*110, 8[LZ]/);
  // One point gives no direction, hence no band, and the boxes stay apart.
  expect(framesOf(outlineWith([100]))).toHaveLength(2);
});

test('a long row of boxes is one outline, and a ring of them keeps its hole', () => {
  const row = (y: number): MemberBox[][] => Array.from({ length: 45 }, (_, index) => [aBox(index * 105, y)]);
  // These 92 groups exceed one batch of 20, so the ring must survive being united piecemeal. Its
  // hole starts at 100 + 10 = 110.
  const partitionGroups = [...row(0), [aBox(0, 45)], [aBox(4620, 45)], ...row(90)];
  const [outer, hole, ...others] = framesOf(computeOutline({ partitionGroups, edgeGroups: [], edgeData: {} }));
  expect([outer, hole?.[0], others]).toEqual([[-10, -10, 4730, 140], 110, []]);
});

test('without members there is no outline', () => {
  expect(computeOutline({ partitionGroups: [], edgeGroups: [[{ _id: 'a' }]], edgeData: {} })).toBeNull();
});
