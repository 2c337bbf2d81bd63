import { type Place, Point } from './point';
import { Spline } from './spline';

/**
 * The way between two samples. The pointer hits a line when a square of 20 around it holds one of the samples, so they must stay
 * well below 20 apart, also where a bend makes the curve longer than the straight ways between its guide points.
 */
const sampleWay = 10;
/** Places from outside may lie anywhere: a line across the universe must not fill the memory. */
const mostSamples = 5_000;

/** The tangent of the angle between two pieces of a line that still looks round. */
const smoothTurn = 0.1;
const mostPieces = 8;

/** Points along a line through the guide points, ends and (when straight) corners included; none when there is no line. */
export function sampleLine(guidePoints: readonly Place[], isLinear: boolean): Point[] | undefined {
  // Two guide points in one place would stop the curve there.
  const guides = guidePoints.filter(({ x, y }, index) => {
    const before = guidePoints[index - 1];
    return !before || Math.abs(before.x - x) > 0.001 || Math.abs(before.y - y) > 0.001;
  });
  const spline = new Spline(guides);
  const length = spline.getLength();
  if (!spline.checkValues() || length < 1) return undefined;
  const way = Math.max(sampleWay, length / mostSamples);
  return isLinear ? sampleSegments(guides, way) : sampleSpline(spline, Math.ceil(length / way), guides);
}

function sampleSpline(spline: Spline, count: number, guides: readonly Place[]): Point[] {
  const [xs, ys] = [spline.getSplineX(), spline.getSplineY()];
  const last = guides.at(-1);
  if (!xs || !ys || !last) return [];
  const sampleAt = (place: number): Point => new Point(xs.getFastValue(place / count), ys.getFastValue(place / count));
  const points: Point[] = [];
  for (let i = 0; i < count; i++) points.push(sampleAt(i));
  points.push(new Point(last.x, last.y));
  return smoothBends(points, sampleAt);
}

/** Adds samples where the line bends: it is drawn in straight pieces, whose corners must not show. */
function smoothBends(points: readonly Point[], sampleAt: (place: number) => Point): Point[] {
  const smooth: Point[] = [];
  let before: Point | undefined;
  let piecesBefore = 1;
  for (const [i, point] of points.entries()) {
    const pieces = piecesAt(before, point, points[i + 1]);
    const count = before ? Math.max(pieces, piecesBefore) : 1;
    for (let piece = 1; piece < count; piece++) smooth.push(sampleAt(i - 1 + piece / count));
    smooth.push(point);
    before = point;
    piecesBefore = pieces;
  }
  return smooth;
}

/** How many pieces each side of the point needs for the line to turn there smoothly. */
function piecesAt(before: Point | undefined, point: Point, after: Point | undefined): number {
  if (!before || !after) return 1;
  const ax = point.x - before.x;
  const ay = point.y - before.y;
  const bx = after.x - point.x;
  const by = after.y - point.y;
  const turn = Math.abs(ax * by - ay * bx) / smoothTurn;
  const along = ax * bx + ay * by;
  return turn < along * mostPieces ? Math.ceil(turn / along) : mostPieces;
}

function sampleSegments(guides: readonly Place[], way: number): Point[] {
  const points: Point[] = [];
  let from: Place | undefined;
  for (const to of guides) {
    if (from) {
      const count = Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / way);
      for (let i = 1; i < count; i++) {
        points.push(new Point(from.x + ((to.x - from.x) * i) / count, from.y + ((to.y - from.y) * i) / count));
      }
    }
    points.push(new Point(to.x, to.y));
    from = to;
  }
  return points;
}
