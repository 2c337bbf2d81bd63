import type { EntityStore } from '../../../../collection/entities';
import { BranchShape } from '../branch_shape';
import { Curve } from '../core/curve';
import { Rectangle } from '../core/rectangle';
import type { BranchNode, ParentNode } from './branch_node';
import { getBranchThicknessForDepth } from './branch_thickness';
import { createBasicCurve, createCurve, createDecoratedCurve, createPlainCurve } from './curves';
import { calculateImageBounds, calculateImagePoly, inPlace } from './image_bounds';
import { calculateLabelBounds, createLabelPath, freeLength, MIN_BRANCH_LABEL_PAD } from './label_path';
import { BranchEdgeStyle } from './util/branch_edge_styles';
import type { Place } from '../core/point';

/** The distance between two turns of a decorated line, and how far it leaves its middle. */
const decorations = new Map<string, readonly [frequency: number, amplitude: number]>([
  ['wave', [9, 3]],
  ['zigzag', [7, 3]],
]);

/** As a part of their length. */
const partedAt = 0.47;

/** A line of text with the room above and below it, by its font size. */
const lineHeight = 1.36;

/**
 * The shape of the line from the parent to the branch, and of the label and picture that stand on it. `controls` are the points of a
 * line drawn by hand, which count in place of the stored bends.
 */
function calculate(
  entityManager: EntityStore,
  node: BranchNode,
  parent: ParentNode,
  organic: boolean,
  controlsEnabled: boolean,
  branchThickness: number | null | undefined,
  controls?: readonly Place[] | null,
): BranchShape {
  const { model } = node;
  const edgeShape = model.getEdgeShape() ?? 'curve';
  const isLinear = edgeShape === 'linear';
  const shape = new BranchShape();
  const guidePoints: Place[] = controls?.length
    ? controls.map(({ x, y }) => ({ x, y }))
    : BranchEdgeStyle.getControlPoints(node, parent, organic, controlsEnabled, isLinear);
  shape.guidePoints = guidePoints;

  const widths = edgeShape === 'tapered' ? widthsOf(node, parent, branchThickness) : ([0, 0] as const);
  const curve = createCurve(guidePoints, widths, isLinear, node.level);
  shape.curve = curve;
  shape.tapered = widths[0] !== widths[1] && curve.validateCurve();
  const decoration = decorations.get(edgeShape);
  shape.branchPath = decoration ? createDecoratedCurve(guidePoints, ...decoration) : drawnPath(curve, guidePoints);
  const hasMark = (model.getArrowStartStyle() ?? 'none') !== 'none';
  if (organic && parent.depth === 0 && hasMark && !shape.tapered) shape.branchPath = outside(shape.branchPath, parent);

  shape.labelPath = [];
  shape.labelOverflowPath = [];
  const boxShape = organic ? (model.getBoxShape(entityManager) ?? 'none') : 'box';
  if (boxShape === 'none') placeOnLine(shape, curve, node, parent);
  return shape;
}

/** The line without what lies under the box of the central idea, where the mark at its start would be hidden. */
function outside(path: readonly Place[], { x, y, width, height = 0, corner = 0 }: ParentNode): Place[] {
  /** From the edge of the box; negative within it. */
  const distance = (point: Place): number => {
    const [across, along] = [Math.abs(point.x - x) - width / 2 + corner, Math.abs(point.y - y) - height / 2 + corner];
    return Math.hypot(Math.max(across, 0), Math.max(along, 0)) + Math.min(Math.max(across, along), 0) - corner;
  };
  const first = path.findIndex((point) => distance(point) > 0);
  const [from, to] = [path[first - 1], path[first]];
  if (!from || !to) return [...path];
  const part = distance(from) / (distance(from) - distance(to));
  return [{ x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }, ...path.slice(first)];
}

const widthsOf = (
  { children, startThickness, endThickness }: BranchNode,
  { depth }: ParentNode,
  thickness: number | null | undefined,
): readonly [number, number] => [
  startThickness ?? getBranchThicknessForDepth(thickness, depth, true, !children.length),
  endThickness ?? getBranchThicknessForDepth(thickness, depth, false, !children.length),
];

function drawnPath(curve: Curve, guidePoints: Place[]): Place[] {
  const core = curve.getCurvePoints(Curve.CORE_CURVE) ?? guidePoints;
  const lower = curve.getCurvePoints(Curve.LOWER_CURVE);
  const upper = curve.getCurvePoints(Curve.UPPER_CURVE);
  if (!lower || !upper) return core;
  const outline: Place[] = lower.slice();
  addRoundEnd(outline, core.at(-1));
  for (const point of upper.toReversed()) outline.push(point);
  addRoundEnd(outline, core[0]);
  return outline;
}

/** Goes on around the end of the line to its other edge: where branches meet, no gap shows. */
function addRoundEnd(outline: Place[], end: Place | undefined): void {
  const edge = outline.at(-1);
  if (!end || !edge) return;
  const x = edge.x - end.x;
  const y = edge.y - end.y;
  for (const { cos, sin } of roundings) outline.push({ x: end.x + x * cos - y * sin, y: end.y + y * cos + x * sin });
}

const roundings = [1, 2, 3, 4].map((step) => ({
  cos: Math.cos((step * Math.PI) / 5),
  sin: Math.sin((step * Math.PI) / 5),
}));

/** A branch without a box carries its label and its picture on the line. */
function placeOnLine(shape: BranchShape, curve: Curve, node: BranchNode, parent: ParentNode): void {
  const textProperties = node.model.getTextProperties();
  let textWidth = 0;
  let textHeight = (textProperties.size ?? 0) * lineHeight;
  for (const { width, height } of node.textMetrics ?? []) {
    textWidth += width;
    textHeight = Math.max(textHeight, height);
  }
  const hidden = hiddenLength(shape, parent);
  const isCentred = textProperties.align === 'center';
  const steep = isCentred ? Math.max(steepness(curve, node), Math.min(1, (node.level ?? 0) / 40)) : 0;
  const usual = hidden + steep * freeLength(curve, textWidth + hidden);
  const inset = isCentred && parent.depth === 0 ? Math.max(usual, insetWhereParted(curve, textWidth)) : usual;
  const labelPath = createLabelPath(curve, textWidth, textProperties, inset, shape);
  shape.labelPath = labelPath;
  shape.labelBounds = calculateLabelBounds(labelPath, textHeight / lineHeight);

  const stored = node.model.get('coverImage');
  const [start, end] = [shape.getStart(), shape.getEnd()];
  if (!stored || !start || !end) return;
  const sized = { ...node.model.marks.pictureSize, ...stored };
  const names = textWidth > 2 ? labelPath : [];
  const coverImage = inPlace(start, end, sized, names, textHeight, node.children.length > 0);
  shape.imageBounds = calculateImageBounds(start, end, coverImage);
  const hitBounds = new Rectangle();
  for (const [x, y] of calculateImagePoly(start, end, coverImage)) hitBounds.addPointXY(x, y);
  shape.imageHitBounds = hitBounds;
}

/**
 * From 0 for a level line to 1. Steep lines to siblings run side by side until near their ends: the steeper, the further out their texts
 * stand. Where a line was bent by hand its middle tells, for its ends say little of the way between them.
 */
function steepness(curve: Curve, { model }: BranchNode): number {
  const middle = model.get('controlPoints')?.length ? curve.getCurveParallel(Curve.CORE_CURVE, 0.5) : -1;
  const [start, end] = [curve.guidePoints?.[0], curve.guidePoints?.at(-1)];
  if (!start || !end) return 0;
  const [dx, dy] = middle === -1 ? [end.x - start.x, end.y - start.y] : [middle.endX, middle.endY];
  return dy ? Math.min(1, Math.abs(dy / dx)) : 0;
}

/** The thick lines of the central idea part only near their middle: before that no long name begins that has room further out. */
const insetWhereParted = (curve: Curve, textWidth: number): number =>
  Math.min(freeLength(curve, textWidth), textWidth - (1 - 2 * partedAt) * curve.getCurveLength(Curve.CORE_CURVE));

/** How much of the line lies under the central idea, in whose middle its branches begin. */
function hiddenLength(shape: BranchShape, { depth, width, height = 0 }: ParentNode): number {
  const [start, end] = [shape.getStart(), shape.getEnd()];
  if (depth !== 0 || !start || !end) return 0;
  const [dx, dy] = [Math.abs(end.x - start.x), Math.abs(end.y - start.y)];
  const part = Math.min(width / 2 / dx, height / 2 / dy);
  return part < 1 ? part * Math.hypot(dx, dy) : 0;
}

/** The shapes of branches and of other lines. Nothing of it is stored. */
export const BranchShapeCalculator = {
  MIN_BRANCH_LABEL_PAD,
  calculate,
  getBranchThicknessForDepth,
  calculateImagePoly,
  createLabelPath,
  createPlainCurve,
  createBasicCurve,
  createDecoratedCurve,
};
