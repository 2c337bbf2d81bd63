import type { BranchShape } from '../branch_shape';
import {
  absoluteToRelativePoint,
  absoluteToRelativePoints,
  relativeToAbsolutePoint,
  relativeToAbsolutePoints,
} from './chord';
import { Curve } from './curve';
import { Line } from './line';
import { type Place, Point } from './point';

/** Answers the index of the key, or -(the index at which it would be inserted + 1). */
function binaryPartialSearch(sorted: readonly number[], fromIndex: number, toIndex: number, key: number): number {
  let low = fromIndex;
  let high = toIndex - 1;
  while (low <= high) {
    const middle = Math.floor(low + (high - low) / 2);
    const value = sorted[middle] ?? Number.NaN;
    if (value < key) low = middle + 1;
    else if (value > key) high = middle - 1;
    else return middle;
  }
  return -(low + 1);
}

const binarySearch = (sorted: readonly number[], key: number): number =>
  binaryPartialSearch(sorted, 0, sorted.length, key);

const sqr = (x: number): number => x * x;
const dist2 = (a: Place, b: Place): number => sqr(a.x - b.x) + sqr(a.y - b.y);
const distance = (x1: number, y1: number, x2: number, y2: number): number => Math.hypot(x2 - x1, y2 - y1);
const distancePoints = (a: Place, b: Place): number => distance(a.x, a.y, b.x, b.y);

function distToSegmentSquared(point: Place, start: Place, end: Place): number {
  const length2 = dist2(start, end);
  if (length2 === 0) return dist2(point, start);
  const along = ((point.x - start.x) * (end.x - start.x) + (point.y - start.y) * (end.y - start.y)) / length2;
  const t = Math.min(1, Math.max(0, along));
  return dist2(point, { x: start.x + t * (end.x - start.x), y: start.y + t * (end.y - start.y) });
}

const distToSegment = (point: Place, start: Place, end: Place): number =>
  Math.sqrt(distToSegmentSquared(point, start, end));

/**
 * On which side of the segment 1-2 the point lies. On the segment's own line: -1 before its start, 0 on it, 1 beyond its end.
 */
function relativeCCW(x1: number, y1: number, x2: number, y2: number, px: number, py: number): -1 | 0 | 1 {
  const segment = { x: x2 - x1, y: y2 - y1 };
  const point = { x: px - x1, y: py - y1 };
  let side = point.x * segment.y - point.y * segment.x;
  if (side === 0) {
    side = point.x * segment.x + point.y * segment.y;
    if (side > 0) side = Math.max(0, (point.x - segment.x) * segment.x + (point.y - segment.y) * segment.y);
  }
  if (side === 0) return 0;
  return side < 0 ? -1 : 1;
}

/** Whether the segments 1-2 and 3-4 meet; touching counts. */
const linesIntersect = (
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
  x4: number,
  y4: number,
): boolean =>
  relativeCCW(x1, y1, x2, y2, x3, y3) * relativeCCW(x1, y1, x2, y2, x4, y4) <= 0 &&
  relativeCCW(x3, y3, x4, y4, x1, y1) * relativeCCW(x3, y3, x4, y4, x2, y2) <= 0;

const intersectsLine = (a: Line, b: Line): boolean =>
  linesIntersect(a.x, a.y, a.endX, a.endY, b.x, b.y, b.endX, b.endY);

/** Where the endless lines through 1-2 and 3-4 cross; false when they are parallel. */
function checkLineIntersection(
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  x3: number,
  y3: number,
  x4: number,
  y4: number,
): Point | false {
  const denominator = (y4 - y3) * (x2 - x1) - (x4 - x3) * (y2 - y1);
  if (denominator === 0) return false;
  const along = ((x4 - x3) * (y1 - y3) - (y4 - y3) * (x1 - x3)) / denominator;
  return new Point(x1 + along * (x2 - x1), y1 + along * (y2 - y1));
}

/** Longer than any map is wide. */
const probeReach = 10_000;

/** How far along the branch the place is, seen at right angles to the straight way from its start to its end. */
function getIntersectionLength(shape: BranchShape, [px, py]: readonly [number, number]): number {
  const start = shape.getStart();
  const end = shape.getEnd();
  const core = shape.getBranchCurve()?.getCurvePoints(Curve.CORE_CURVE);
  if (!start || !end || !core) return 0;
  const angle = Math.atan2(start.x - end.x, start.y - end.y);
  const reach = { x: probeReach * Math.cos(angle), y: probeReach * Math.sin(angle) };
  const probe = new Line(px + reach.x, py - reach.y, px - reach.x, py + reach.y);

  let length = 0;
  let from: Point | undefined;
  for (const to of core) {
    if (from && intersectsLine(new Line(from.x, from.y, to.x, to.y), probe)) {
      const crossing = checkLineIntersection(from.x, from.y, to.x, to.y, probe.x, probe.y, probe.endX, probe.endY);
      return length + (crossing ? distancePoints(from, crossing) : 0);
    }
    if (from) length += distancePoints(from, to);
    from = to;
  }
  return length;
}

const dot = (a: readonly number[], b: readonly number[]): number =>
  a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0);

function bezierFunc([start, control, end]: readonly [Place, Place, Place], t: number): Point {
  const weights = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2];
  return new Point(dot(weights, [start.x, control.x, end.x]), dot(weights, [start.y, control.y, end.y]));
}

const quadraticBezier = (start: Place, control: Place, end: Place): Point[] =>
  Array.from({ length: 11 }, (_, index) => bezierFunc([start, control, end], index / 10));

/** Sorts the given list itself. */
const getItemsInVerticalOrder = <T extends { getY(): number }>(items: T[], isAscending: boolean): T[] =>
  items.sort((a, b) => (isAscending ? a.getY() - b.getY() : b.getY() - a.getY()));

/** The two points in which the circles meet, twice the same one when they touch; false when they don't. */
function getCircleIntersections(
  x1: number,
  y1: number,
  r1: number,
  x2: number,
  y2: number,
  r2: number,
): [Place, Place] | false {
  const d = distance(x1, y1, x2, y2);
  if (d === 0 || d > r1 + r2 || d < Math.abs(r1 - r2)) return false;
  const area = Math.sqrt(Math.max(0, (d + r1 + r2) * (d + r1 - r2) * (d - r1 + r2) * (-d + r1 + r2))) / 4;
  const shift = (r1 ** 2 - r2 ** 2) / (2 * d ** 2);
  const middle = { x: (x1 + x2) / 2 + (x2 - x1) * shift, y: (y1 + y2) / 2 + (y2 - y1) * shift };
  const across = { x: (2 * (y1 - y2) * area) / d ** 2, y: (2 * (x1 - x2) * area) / d ** 2 };
  return [
    { x: middle.x + across.x, y: middle.y - across.y },
    { x: middle.x - across.x, y: middle.y + across.y },
  ];
}

/** Points about 3 apart on the shorter way around the centre. The end stays as given, even beside the circle. */
function buildArcPath(cx: number, cy: number, startX: number, startY: number, endX: number, endY: number): Place[] {
  const from = Math.atan2(startY - cy, startX - cx);
  let turn = Math.atan2(endY - cy, endX - cx) - from;
  if (Math.abs(turn) > Math.PI) turn -= Math.sign(turn) * 2 * Math.PI;
  const radius = distance(cx, cy, startX, startY);
  const count = Math.floor(Math.abs(radius * turn) / 3);
  const path = [{ x: startX, y: startY }];
  for (let i = 1; i < count; i++) {
    const angle = from + (i * turn) / count;
    path.push({ x: cx + radius * Math.cos(angle), y: cy + radius * Math.sin(angle) });
  }
  path.push({ x: endX, y: endY });
  return path;
}

/** The control point of a bend to the left of the segment, so many times its length away from its middle. */
const findBendCenter = (startX: number, startY: number, endX: number, endY: number, bendProportion = 0.5): Place => ({
  x: (startX + endX) / 2 + (endY - startY) * bendProportion,
  y: (startY + endY) / 2 - (endX - startX) * bendProportion,
});

/** Plain geometry. What is impossible answers false or -1, never an error. */
export const ShapeUtils = {
  binarySearch,
  binaryPartialSearch,
  sqr,
  dist2,
  distToSegmentSquared,
  distToSegment,
  relativeToAbsolutePoints,
  relativeToAbsolutePoint,
  absoluteToRelativePoints,
  absoluteToRelativePoint,
  distance,
  distancePoints,
  intersectsLine,
  linesIntersect,
  relativeCCW,
  checkLineIntersection,
  getIntersectionLength,
  quadraticBezier,
  getItemsInVerticalOrder,
  getCircleIntersections,
  buildArcPath,
  findBendCenter,
};
