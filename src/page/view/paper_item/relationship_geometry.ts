import type { Point } from '../../../shared/protocol/fields/entries';
import type { TextProperties } from '../../../shared/protocol/fields/paper_item';
import { BranchShape } from '../../tvl/renderer/shape/branch_shape';
import { BranchShapeCalculator } from '../../tvl/renderer/shape/calculator/branch_shape_calculator';
import { Curve } from '../../tvl/renderer/shape/core/curve';
import { ShapeUtils } from '../../tvl/renderer/shape/core/shape_utils';
import { BoxPathGenerator } from '../../tvl/view/utils/box_path_generator';

/** An item at which a relationship begins or ends. */
export interface End extends Point {
  width: number;
  height: number;
  /** Negative on the left of the central idea, which has 0. */
  depth: number;
  /** Of its parent. */
  right: boolean;
  /** None for a branch whose text stands on its line. */
  boxShape: string | undefined;
}

const BEND_FACTOR = 0.25;
/** A shorter line would be all heads. */
const leastLength = 70;
/** From the corner of a square to the circle inside it, in radii. */
const cornerToArc = 1 - Math.SQRT1_2;

const above = (end: End, x: number): Point => ({ x, y: end.y - (end.boxShape ? end.height / 2 : 1) });
const below = (end: End, x: number): Point => ({ x, y: end.y + (end.boxShape ? end.height / 2 : 1) });

/** Where a line to the other item may touch this one. */
export function getCandidates(end: End, other: End): Point[] {
  const { x, width, depth } = end;
  const isAcross = depth * other.depth < 0;
  if (depth === other.depth || (isAcross && end.boxShape)) return [above(end, x), below(end, x)];
  if (isAcross) return [above(end, x + Math.sign(other.depth)), below(end, x + Math.sign(other.depth))];
  const ofBox = depth === 0 ? (other.depth > 0 ? width : -width) / 2 : end.right ? -width : width;
  const inner = x + (end.boxShape ? ofBox : 1);
  return [above(end, x), above(end, inner), below(end, inner), below(end, x)];
}

const insets: Partial<Record<string, readonly [x: number, y: number]>> = {
  rounded: [4, 4],
  bulge: [3, 8],
  disc: [0, 7],
  brackets: [15, 0],
  curlyBrackets: [7, 0],
  mathBrackets: [10, 0],
};

function insetOf(shape: string, slope: number, width: number, height: number): readonly [x: number, y: number] {
  if (shape === 'tilted') return slope === 0 ? [0, 0] : slope < 0 ? [4, 1] : [1, 7];
  if (shape === 'stadium')
    return [(Math.min(width, height) / 2) * cornerToArc, (Math.min(width, height) / 2) * cornerToArc];
  if (!['oval', 'speech', 'cloud'].includes(shape)) return insets[shape] ?? [0, 0];
  const { x, y } = BoxPathGenerator.getPointOnSuperEllipse(width, height, Math.PI / 4);
  return [x, y];
}

/** From a corner of the box to the outline that is drawn in it. */
export function getOffsetForBoxShape(
  shape: string,
  corner: Point,
  centre: Point,
  width: number,
  height: number,
): Point {
  const [x, y] = insetOf(shape, (corner.x - centre.x) * (corner.y - centre.y), width, height);
  return { x: corner.x > centre.x ? 0 - x : x, y: corner.y > centre.y ? 0 - y : y };
}

function onOutline(end: End, point: Point): Point {
  const { boxShape, width, height, depth } = end;
  const centre = { x: depth ? end.x + (end.right ? -width : width) / 2 : end.x, y: end.y };
  if (!boxShape || point.x === centre.x) return point;
  const offset = getOffsetForBoxShape(boxShape, point, centre, width, height);
  return { x: point.x + offset.x, y: point.y + offset.y };
}

/** The shortest way that leaves room for a curve. A line from one side of the map to the other goes around the central idea. */
export function chooseEnds(source: End, target: End, idea: Point): readonly [start: Point, end: Point] {
  const [starts, ends] = [getCandidates(source, target), getCandidates(target, source)];
  const lengthOf = ([a, b]: readonly [Point, Point]): number => Math.hypot(a.x - b.x, a.y - b.y);
  const outer = source.y + target.y > 2 * idea.y ? 1 : 0;
  const pairs = starts
    .flatMap((start, from) =>
      ends
        .filter((_end, to) => source.depth * target.depth >= 0 || (from === outer && to === outer))
        .map((end) => [start, end] as const),
    )
    .sort((a, b) => lengthOf(a) - lengthOf(b));
  const [start, end] = pairs.find((pair) => lengthOf(pair) >= leastLength) ?? pairs.at(-1) ?? [source, target];
  return [onOutline(source, start), onOutline(target, end)];
}

export interface PathOptions {
  start: Point;
  end: Point;
  idea: Point;
  /** As they are stored. Without any the line has one bend, away from the central idea. */
  controlPoints: readonly Point[];
  labelWidth: number;
  textProperties: TextProperties;
}

/** `ccw` tells on which side the central idea lies. There is no line between two equal points. */
export function generatePaths(options: PathOptions): { shape: BranchShape; ccw: number } | undefined {
  const { start, end, idea, controlPoints, labelWidth, textProperties } = options;
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const length = Math.hypot(dx, dy);
  if (!(length >= 1)) return undefined;
  let ccw: number = ShapeUtils.relativeCCW(start.x, start.y, end.x, end.y, idea.x, idea.y);
  const bends = controlPoints.length ? controlPoints : [{ x: 0.5, y: (ccw < 0 ? -length : length) * BEND_FACTOR }];
  const guidePoints = [start, ...ShapeUtils.relativeToAbsolutePoints(start.x, start.y, dx, dy, length, bends), end];
  const isBelow = (guidePoints[Math.floor(guidePoints.length / 2)]?.y ?? 0) > idea.y;
  if (isBelow && ccw === Math.sign(dx)) ccw = 0 - ccw;

  const shape = new BranchShape();
  const curve = BranchShapeCalculator.createPlainCurve(guidePoints);
  shape.guidePoints = guidePoints;
  shape.setBranchCurve(curve);
  shape.branchPath = shape.curve?.getCurvePoints(Curve.CORE_CURVE) ?? guidePoints;
  // Only a line that runs mostly up or down may have its label read either way.
  const isReversed = Math.abs(dx) > Math.abs(dy) / 2 ? dx < 0 : ccw >= 0;
  shape.labelPath = BranchShapeCalculator.createLabelPath(curve, labelWidth, textProperties, 0, shape, isReversed);
  return { shape, ccw };
}
