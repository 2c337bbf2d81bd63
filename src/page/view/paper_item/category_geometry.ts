import concaveman from 'concaveman';
import { curveBasisClosed, line } from 'd3-shape';
import { groupBy } from '../../../shared/group_by';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { LayoutTreeNode } from '../../tvl/layout/tree_node';
import { Curve } from '../../tvl/renderer/shape/core/curve';
import { Rectangle } from '../../tvl/renderer/shape/core/rectangle';
import type { CategoryOutlineRequest, CorePoint, MemberBox } from './category_outline';

type Nodes = readonly LayoutTreeNode[];

/** No other branch fits into a smaller gap. */
const VERTICALLY_ADJACENT_MAX_VALUE = 44;
/** On an organic map the branches of one depth stand in no column. */
const mostAcross = 200;
const edgeSamples = 12;
const hullRadius = 35;
/** Between the name of a category and what is in its way. */
const headingGap = 6;
/** Of the size of a font. */
const capHeight = 0.75;

const byPlace = (a: LayoutTreeNode, b: LayoutTreeNode): number => a.depth - b.depth || a.y - b.y;

/** Of two that follow each other from the top down. Brothers and sisters are neighbours however far their children part them. */
function areNeighbours(upper: LayoutTreeNode, lower: LayoutTreeNode): boolean {
  if (upper.depth !== lower.depth) return false;
  const isBetween = (other: LayoutTreeNode): boolean =>
    other.depth === upper.depth && other.y > upper.y && other.y < lower.y;
  if (upper.parent === lower.parent) return !upper.parent?.children.some(isBetween);
  return (
    lower.top - upper.top - upper.height < VERTICALLY_ADJACENT_MAX_VALUE && Math.abs(upper.x - lower.x) < mostAcross
  );
}

/** The groups of members that hang together, as parent and child or as neighbours; each by depth, then from the top down. */
export function partitionNodes(members: Nodes): LayoutTreeNode[][] {
  const sorted = members.toSorted(byPlace);
  const leaders = new Map(sorted.map((node) => [node, node]));
  const leaderOf = (node: LayoutTreeNode): LayoutTreeNode => {
    let leader = node;
    for (let next = leaders.get(leader); next && next !== leader; next = leaders.get(leader)) leader = next;
    leaders.set(node, leader);
    return leader;
  };
  for (const [index, node] of sorted.entries()) {
    const before = sorted[index - 1];
    if (node.parent && leaders.has(node.parent)) leaders.set(leaderOf(node), leaderOf(node.parent));
    if (before && areNeighbours(before, node)) leaders.set(leaderOf(node), leaderOf(before));
  }
  return [...groupBy(sorted, leaderOf).values()];
}

const boxOf = ({ id, left, top, shiftX, shiftY, width, height }: LayoutTreeNode): MemberBox => ({
  _id: id,
  position: { x: left + shiftX, y: top + shiftY },
  width,
  height,
  // They stand among the marks under a box, and need no room above it.
  reactions: [],
});

function corePointsOf({ branchShape, parent }: LayoutTreeNode, isRightToLeft: boolean): CorePoint[] {
  const length = branchShape?.getCurveLength() ?? 0;
  const curve = Array.from({ length: length ? edgeSamples : 0 }, (_, index) =>
    branchShape?.getPointAtLength((index * length) / (edgeSamples - 1), 0),
  ).flatMap((point) => (point ? { X: point.x, Y: point.y } : []));
  // Lengths count from the outer end. The line runs straight until it has passed the wider boxes beside its parent, unless it is dragged
  // back beside these.
  const isBeyond = parent && Math.abs((curve.at(-1)?.X ?? 0) - parent.x - parent.shiftX) > 1;
  const stem =
    isBeyond && parent.stem
      ? [0.95, 0].map((part) => ({ X: parent.x + parent.shiftX + part * parent.stem, Y: parent.y + parent.shiftY }))
      : [];
  const points = [...curve, ...stem];
  return (points[0]?.X ?? 0) < (points.at(-1)?.X ?? 0) === isRightToLeft ? points.reverse() : points;
}

/** Neighbours share a box, so that no branch that is not a member is ever enclosed. */
export function outlineRequestFor(partition: Nodes): CategoryOutlineRequest {
  const members = new Set(partition);
  const runs: LayoutTreeNode[][] = [];
  for (const node of partition) {
    const run = runs.at(-1);
    const before = run?.at(-1);
    if (run && before && areNeighbours(before, node)) run.push(node);
    else runs.push([node]);
  }
  const lined = runs.flatMap((run) => [
    ...groupBy(
      run.filter(({ parent }) => parent && members.has(parent)),
      ({ parent }) => parent,
    ).values(),
  ]);
  const edgeData: Record<string, CorePoint[]> = {};
  for (const run of lined) {
    const [first, last] = [run[0], run.at(-1)];
    if (last) edgeData[last.id] = corePointsOf(last, true);
    if (first) edgeData[first.id] = corePointsOf(first, false);
  }
  return {
    partitionGroups: runs.map((run) => run.map(boxOf)),
    edgeGroups: lined.map((run) => run.map(({ id }) => ({ _id: id }))),
    edgeData,
  };
}

function cloudPointsOf(node: LayoutTreeNode): Point[] {
  const half = hullRadius / 2;
  const shape = node.organic ? node.branchShape : undefined;
  const around = (left: number, top: number, right: number, bottom: number): Point[] =>
    [left - half, right + half].flatMap((x) => [top - half, bottom + half].map((y) => ({ x, y })));
  const { position, width, height } = boxOf(node);
  if (!shape) return around(position.x, position.y, position.x + width, position.y + height);
  const way = [...(shape.labelPath ?? []), ...(shape.curve?.getCurvePoints(Curve.CORE_CURVE)?.slice(-1) ?? [])];
  const picture = shape.imageHitBounds;
  return [
    ...way.flatMap(({ x, y }) => around(x, y - node.label.height, x, y)),
    ...(picture ? around(picture.x, picture.y, picture.x + picture.width, picture.y + picture.height) : []),
  ];
}

const smoothRing = line().curve(curveBasisClosed).digits(1);

/** A soft hull around the labels and boxes of an organic map. */
export function hullOf(partition: Nodes): { path: string; bounds: Rectangle; top: Point } {
  const points = partition.flatMap(cloudPointsOf);
  const bounds = new Rectangle();
  for (const point of points) bounds.addPoint(point);
  const hull = points.length
    ? concaveman(
        points.map(({ x, y }) => [x, y]),
        50,
      ).map(([x = 0, y = 0]) => ({ x, y }))
    : [];
  // Even steps round all corners alike.
  const ring: [number, number][] = [];
  let ahead = 0;
  for (const [index, from] of hull.slice(0, -1).entries()) {
    const to = hull[index + 1] ?? from;
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    for (; ahead < length; ahead += hullRadius * 0.7) {
      ring.push([from.x + ((to.x - from.x) * ahead) / length, from.y + ((to.y - from.y) * ahead) / length]);
    }
    ahead -= length;
  }
  const highest = hull.filter(({ y }) => y < bounds.y + 4).map(({ x }) => x);
  const top = { x: (Math.min(...highest) + Math.max(...highest)) / 2, y: bounds.y };
  return { path: smoothRing(ring) || 'M0 0Z', bounds, top };
}

/** Whether a branch can reach into a part of the map: most of thousands lie elsewhere, and their shapes are worked out only when asked for. */
function isNear({ left, top, width, height, label, parent }: LayoutTreeNode, part: Rectangle): boolean {
  const [x, y, room] = [parent?.x ?? left, parent?.y ?? top, 2 * label.height];
  return (
    Math.min(left, x) <= part.x + part.width &&
    Math.max(left + width, x) >= part.x &&
    Math.min(top, y) - room <= part.y + part.height &&
    Math.max(top + height, y) + room >= part.y
  );
}

/** The rectangles between the points of a way, with so much room above it. */
const stepsOf = (points: readonly Point[] = [], room = 0): Rectangle[] =>
  points.map(({ x, y }, index) => {
    const next = points[index + 1] ?? { x, y };
    const top = Math.min(y, next.y) - room;
    return new Rectangle(Math.min(x, next.x), top, Math.abs(next.x - x), Math.max(y, next.y) - top);
  });

/** What a branch covers: its line, and its box or its words. */
function piecesOf({ left, top, width, height, label, organic, branchShape }: LayoutTreeNode): Rectangle[] {
  const words = organic ? stepsOf(branchShape?.labelPath, label.height) : [new Rectangle(left, top, width, height)];
  return [...stepsOf(branchShape?.branchPath), ...words];
}

/** From where to where a line of text may reach around a point before it meets a branch, a line or one of the frames. */
export function freeSpanAt(
  { x, y }: Point,
  most: { width: number; height: number },
  nodes: Nodes,
  frames: readonly Rectangle[],
): readonly [from: number, to: number] {
  const reach = most.width + headingGap;
  const strip = new Rectangle(x - reach, y - most.height * capHeight, 2 * reach, most.height * (capHeight + 0.2));
  const pieces = nodes.flatMap((node) => (isNear(node, strip) ? piecesOf(node) : []));
  const inTheWay = [...pieces, ...frames].filter((piece) => piece.intersects(strip));
  const lefts = inTheWay.map((piece) => piece.x + piece.width).filter((right) => right < x);
  const rights = inTheWay.map((piece) => piece.x).filter((left) => left > x);
  return [
    Math.max(x - most.width, ...lefts.map((right) => right + headingGap)),
    Math.min(x + most.width, ...rights.map((left) => left - headingGap)),
  ];
}

export function boundsOfBoxes(partition: Nodes): Rectangle {
  const bounds = new Rectangle();
  for (const { position, width, height } of partition.map(boxOf))
    bounds.add(new Rectangle(position.x, position.y, width, height));
  bounds.grow(10);
  return bounds;
}
