/*
 * Times computeOutline on two made-up layouts of about 1,000 boxes, one joined by lines and one
 * without any. Both tests go through measure, which hands the elapsed time to report with a limit
 * of 100 ms and returns the path. The tests then look for an L in it, which neither null nor the
 * fallback paths contain.
 */
import { expect, test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { type CategoryOutlineRequest, computeOutline, type MemberBox } from './category_outline';

const aBox = (index: number, x: number, y: number): MemberBox => ({
  _id: String(index),
  position: { x, y },
  width: 130,
  height: 42,
  reactions: [],
});

function measure(name: string, request: CategoryOutlineRequest): string | null {
  const start = performance.now();
  const path = computeOutline(request);
  report({ name, value: performance.now() - start, unit: 'ms', limit: 100 });
  return path;
}

test('the outline of 1,000 boxes, five under each of a column', () => {
  const parents = Array.from({ length: 167 }, (_, index) => aBox(index, 0, (5 * index + 2) * 56));
  const children = Array.from({ length: 835 }, (_, index) => aBox(167 + index, 220, index * 56));
  const edgeGroups = parents.map((_, index) => children.slice(5 * index, 5 * index + 5));
  const lines = children.map(({ _id, position }, index) => {
    // The parent stands level with the third of its five children: for index 7 this is (5 + 2) *
    // 56 = 392, the height of child 7.
    const from = (5 * Math.floor(index / 5) + 2) * 56;
    const points = Array.from({ length: 12 }, (_, step) => ({
      X: 130 + (90 * step) / 11,
      Y: 21 + from + ((position.y - from) * step) / 11,
    }));
    // The first of a run must go from left to right and the last the other way; lines between them
    // are never read.
    return [_id, index % 5 ? points.reverse() : points] as const;
  });
  const edgeData = Object.fromEntries(lines);
  const request = { partitionGroups: [parents, children], edgeGroups, edgeData };
  expect(measure('outline of a tree of 1,000 boxes', request)).toContain('L');
});

test('the outline of 1,000 boxes of which no two share a group', () => {
  // Gaps of 15 across and 14 down are less than two paddings of 10, so neighbours overlap and
  // unite.
  const partitionGroups = Array.from({ length: 1000 }, (_, index) => [
    aBox(index, (index % 5) * 145, Math.floor(index / 5) * 56),
  ]);
  const request = { partitionGroups, edgeGroups: [], edgeData: {} };
  expect(measure('outline of 1,000 single boxes', request)).toContain('L');
});
