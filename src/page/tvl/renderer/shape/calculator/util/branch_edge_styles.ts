import { relativeToAbsolutePoints } from '../../core/chord';
import { Point } from '../../core/point';
import type { BranchNode, ParentNode } from '../branch_node';
import { BranchStyles } from './branch_styles';

/* Where the bends of a common branch lie between its start and its end. */
const MINOR_CONTROL_X1_NUMERATOR = 0.25;
const MINOR_CONTROL_X1_DENOMINATOR = 1.25;
const MINOR_CONTROL_Y1_NUMERATOR = 1.3;
const MINOR_CONTROL_Y1_DENOMINATOR = 2.3;
const MINOR_CONTROL_X2_NUMERATOR = 1;
const MINOR_CONTROL_X2_DENOMINATOR = 2;
const MINOR_CONTROL_Y2_NUMERATOR = 9;
const MINOR_CONTROL_Y2_DENOMINATOR = 10;

/** The points that the line from the parent `root` to the branch runs through, both ends included; all of them new. */
function getControlPoints(
  branch: BranchNode,
  root: ParentNode,
  organic: boolean,
  controlsEnabled: boolean,
  linearShape: boolean,
  scale = 1,
): Point[] {
  const stored = (organic && controlsEnabled && branch.model.get('controlPoints')) || [];
  const isMain = root.depth === 0;
  const startX = isMain && !organic ? leavingX(root, branch.x) : root.x;
  const outwards = branch.x > startX ? 1 : -1;
  const moved = scale === 1 ? 0 : (branch.width / 2) * scale;
  // The line meets the inner side of the box, whose outer end is the branch's place.
  const endX = branch.x + outwards * (moved - branch.width) + (branch.offsetX ?? 0);
  const end = new Point(endX, branch.y);
  const start = new Point(startX, root.y);

  if (stored.length) {
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    return [start, ...relativeToAbsolutePoints(start.x, start.y, dx, dy, Math.hypot(dx, dy), stored), end];
  }
  if (!organic) return getStandardCurve(start, end);
  if (!linearShape) {
    const bent = isMain ? organicMainCurve : getStandardCurve;
    return branch.level ? runningOn(bent, start, end, outwards * branch.level) : bent(start, end);
  }
  const elbow = [start];
  const addInner = isMain ? BranchStyles.linearRoot : BranchStyles.linear;
  addInner(start.x, start.y, end.x, end.y, elbow, 1);
  return [...elbow, end];
}

/** Where a branch leaves the box of the central idea: at its side, or above and below it halfway to the branch. */
function leavingX({ x, width }: ParentNode, endX: number): number {
  if (Math.abs(endX - x) <= width) return x + (endX - x) / 2;
  return endX > x ? x + width / 2 : x - width / 2;
}

function getStandardCurve(start: Point, end: Point): Point[] {
  const first = new Point(
    (start.x + end.x * MINOR_CONTROL_X1_NUMERATOR) / MINOR_CONTROL_X1_DENOMINATOR,
    (start.y + end.y * MINOR_CONTROL_Y1_NUMERATOR) / MINOR_CONTROL_Y1_DENOMINATOR,
  );
  const second = new Point(
    (start.x + end.x * MINOR_CONTROL_X2_NUMERATOR) / MINOR_CONTROL_X2_DENOMINATOR,
    (start.y + end.y * MINOR_CONTROL_Y2_NUMERATOR) / MINOR_CONTROL_Y2_DENOMINATOR,
  );
  return [start, first, second, end];
}

/** A flat branch rises slowly and bends into its end; a steep one bends sooner. */
function organicMainCurve(start: Point, end: Point): Point[] {
  const dx = start.x - end.x;
  const dy = start.y - end.y;
  const slope = dx === 0 ? 2 : Math.min(2, Math.abs(dy / dx));
  const first = new Point((3 * start.x + end.x) / 4, (start.y * (7 - slope) + end.y * (1 + slope)) / 8);
  const height = Math.abs(dy);
  const offset = Math.min(5 + height / 10, height / 4);
  const isSteep = height > Math.abs(dx);
  const secondY = isSteep ? end.y + Math.sign(dy) * offset : (start.y + 7 * end.y) / 8;
  return [start, first, new Point((start.x + 3 * end.x) / 4, secondY), end];
}

/**
 * Leaves the fork as if it ended sooner, and runs on level: the steeper, the later it gets there, without a hump or a kink. Where that
 * would be at its end, it needs no further bend.
 */
function runningOn(bent: typeof getStandardCurve, start: Point, end: Point, level: number): Point[] {
  const [dx, dy] = [end.x - level - start.x, end.y - start.y];
  const [, first = start, second = start] = bent(start, new Point(start.x + dx, end.y));
  const later = 0.38 * Math.abs(dy / dx);
  const part = bent === organicMainCurve ? 1.07 + later : Math.max(1.03, 0.7 + later);
  const isThereSooner = part + 0.1 < 1 + level / dx;
  return [start, first, second, ...(isThereSooner ? [new Point(start.x + part * dx, end.y)] : []), end];
}

export const BranchEdgeStyle = { getControlPoints };
