import { Point } from '../../core/point';

/** The inner points of a branch drawn with straight segments: out of its parent, then level into its end. */
function linear(startX: number, startY: number, endX: number, endY: number, result: Point[], scale: number): void {
  const inset = Math.min(0.2 * Math.abs(endX - startX), 20 * scale);
  if (isUpright(startX, endX, scale)) {
    result.push(halfway(startX, startY, endY));
    return;
  }
  const x = startX > endX ? startX - inset : startX + inset;
  result.push(new Point(x, startY), new Point(x, endY));
}

/** As `linear`, for a branch of the central idea, which it leaves aslant. */
function linearRoot(startX: number, startY: number, endX: number, endY: number, result: Point[], scale: number): void {
  const inset = Math.min(0.5 * Math.abs(endX - startX), 100 * scale);
  result.push(
    isUpright(startX, endX, scale)
      ? halfway(startX, startY, endY)
      : new Point(startX > endX ? startX - inset : startX + inset, endY),
  );
}

const isUpright = (startX: number, endX: number, scale: number): boolean => Math.abs(startX - endX) < 2 * scale;
const halfway = (x: number, startY: number, endY: number): Point => new Point(x, startY + (endY - startY) * 0.5);

export const BranchStyles = { linear, linearRoot };
