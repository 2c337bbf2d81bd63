import type { Point } from '../../../../shared/protocol/fields/entries';
import type { Rect } from '../../../canvas/scroller/idea_scroller';
import { absoluteToRelativePoints } from '../../../tvl/renderer/shape/core/chord';
import { ShapeUtils } from '../../../tvl/renderer/shape/core/shape_utils';

const [leastSide, mostSide] = [24, 2000];

/** The bends of a line through these points, its ends included, as they are stored. */
export function controlPointsOf(points: readonly Point[]): Point[] {
  const [start, end] = [points[0], points.at(-1)];
  return start && end ? absoluteToRelativePoints(start, end, points.slice(1, -1)) : [];
}

/** The point goes into the part of the line that is nearest to it. */
export function withPoint(points: readonly Point[], at: Point): Point[] {
  const distances = points.slice(1).map((end, index) => ShapeUtils.distToSegment(at, points[index] ?? end, end));
  return points.toSpliced(distances.indexOf(Math.min(...distances)) + 1, 0, at);
}

/** Corners count clockwise from the top left one, beginning with 1. None for a size that is not allowed. */
export function resizedPicture(rect: Rect, corner: number, dx: number, dy: number, isFree: boolean): Rect | undefined {
  const [isLeft, isTop] = [corner === 1 || corner === 4, corner <= 2];
  let [width, height] = [rect.width + (isLeft ? -dx : dx), rect.height + (isTop ? -dy : dy)];
  if (!isFree) {
    const factor = Math.max(width / rect.width, height / rect.height);
    [width, height] = [rect.width * factor, rect.height * factor];
  }
  // A long and narrow one may be smaller from the start: it can still grow.
  const isAllowed = (side: number, before: number): boolean => side >= Math.min(leastSide, before) && side <= mostSide;
  if (!isAllowed(width, rect.width) || !isAllowed(height, rect.height)) return undefined;
  return {
    x: rect.x + (isLeft ? rect.width - width : 0),
    y: rect.y + (isTop ? rect.height - height : 0),
    width,
    height,
  };
}

/** In degrees, clockwise: how far the pointer has gone around the centre. */
export function turnAround(centre: Point, from: Point, to: Point): number {
  const angleOf = ({ x, y }: Point): number => (Math.atan2(y - centre.y, x - centre.x) * 180) / Math.PI;
  return ((angleOf(to) - angleOf(from) + 540) % 360) - 180;
}
