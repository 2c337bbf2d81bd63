import { LIST_POSITION_INCREMENT } from '../../../shared/derive/list_position';
import { type Arc, convertX, type Polar, turnsApart, widthOf } from './arcs';
import { getAdjacentNode, isWithin, nodeAt, RING_THICKNESS, type RingNode } from './rings';

// What the drags on a radial map come to. All angles are those of the rings before they are turned.

/** In turns: so near to where two children meet, a branch dropped on their parent goes between them. */
const DRAG_AND_DROP_TOLERANCE = 0.02;
/** In map units: half the gap that opens for a branch, and how near an edge is taken by a drop and by a press. */
const [INSERT_PADDING, dropReach, gripReach] = [14, 14, 7];
const leastResized = 0.1 / convertX(1);

/** A narrow segment keeps its middle for itself. */
function edgeAt(node: RingNode, { turn, radius }: Polar, reach: number): 'before' | 'after' | undefined {
  const near = Math.min(reach / convertX(radius), node.dx / 4);
  if (node.dx >= 1) return undefined;
  if (turnsApart(turn, node.x) <= near) return 'before';
  return turnsApart(turn, node.x + node.dx) <= near ? 'after' : undefined;
}

// Moving

/** A place among the children of a parent: after one of them, before one, both, or neither when it has none. */
export interface Snap {
  parent: RingNode;
  previous: RingNode | undefined;
  next: RingNode | undefined;
}

/** Where the branch would go. An idea from outside has no node. */
export function findSnap(
  centre: RingNode | undefined,
  at: Polar,
  depthLimit: number,
  moving?: RingNode,
): Snap | undefined {
  const node = nodeAt(centre, at);
  if (!node || node.depth >= depthLimit || (moving && isWithin(node, moving))) return undefined;
  const place = (parent: RingNode, index: number): Snap | undefined => {
    const [previous, next] = [parent.children[index - 1], parent.children[index]];
    // It stands there already.
    return moving && (previous === moving || next === moving) ? undefined : { parent, previous, next };
  };
  const { parent, children } = node;
  const edge = edgeAt(node, at, dropReach);
  if (edge && parent) return place(parent, parent.children.indexOf(node) + (edge === 'after' ? 1 : 0));
  if (!children.length) return place(node, 0);
  const distances = [...children.map(({ x }) => x), node.x + node.dx].map((turn) => turnsApart(turn, at.turn));
  const least = distances.reduce((a, b) => Math.min(a, b));
  return least < DRAG_AND_DROP_TOLERANCE ? place(node, distances.indexOf(least)) : undefined;
}

export function listPositionBetween(previous: number | undefined, next: number | undefined): number {
  if (previous !== undefined && next !== undefined) return (previous + next) / 2;
  if (previous !== undefined) return previous > 0 ? 2 * previous : previous + LIST_POSITION_INCREMENT;
  if (next !== undefined) return next > 0 ? next / 2 : next - LIST_POSITION_INCREMENT;
  return LIST_POSITION_INCREMENT;
}

/** The neighbours make room, none by more than half of itself. */
export function previewOf({ parent, previous, next }: Snap): { gap: Arc; neighbours: Map<string, Arc> } {
  const neighbours = new Map<string, Arc>();
  const beside = previous ?? next;
  if (!beside) {
    return { neighbours, gap: { x: parent.x, dx: parent.dx, y: parent.y + parent.dy + 6, dy: 0.55 * RING_THICKNESS } };
  }
  const { y, dy } = beside;
  const wanted = ((previous && next ? 1 : 2) * INSERT_PADDING) / widthOf({ ...beside, dx: 1 });
  const [before = 0, after = 0] = [previous, next].map((node) => Math.min(wanted, (node?.dx ?? 0) / 2));
  if (previous) neighbours.set(previous.id, { x: previous.x, dx: previous.dx - before, y, dy });
  if (next) neighbours.set(next.id, { x: next.x + after, dx: next.dx - after, y, dy });
  return { neighbours, gap: { x: beside.x + (previous?.dx ?? 0) - before, dx: before + after, y, dy } };
}

// Resizing

/** The first one ends where the second begins. */
export type Pair = readonly [RingNode, RingNode];

/** The two segments whose common edge lies under the pointer. */
export function findPair(nodes: readonly RingNode[], at: Polar, depthLimit: number): Pair | undefined {
  const node = nodeAt(nodes[0], at);
  const edge = node && node.depth < depthLimit ? edgeAt(node, at, gripReach) : undefined;
  const other = node && edge && getAdjacentNode(nodes, node, edge);
  if (!node || !other) return undefined;
  return edge === 'after' ? [node, other] : [other, node];
}

/** Their common edge has moved clockwise by so many turns. They keep their angle and their importance together. */
export function resized([a, b]: Pair, by: number): { arcs: [Arc, Arc]; importances: [number, number] } {
  const total = a.dx + b.dx;
  const least = total > 2 * leastResized ? leastResized : total / 4;
  const dx = Math.min(total - least, Math.max(least, a.dx + by));
  const [{ y, dy }, value] = [a, a.value + b.value];
  return {
    arcs: [
      { x: a.x, dx, y, dy },
      { x: b.x + dx - a.dx, dx: total - dx, y, dy },
    ],
    importances: [(value * dx) / total, (value * (total - dx)) / total],
  };
}

/** For an edge that stands at this turn of the screen. */
export function getCursorBasedOnAngle(turn: number): string {
  const twelfth = Math.floor((((turn % 0.5) + 0.5) % 0.5) * 12);
  return `${['ew', 'nwse', 'ns', 'ns', 'nesw'][twelfth] ?? 'ew'}-resize`;
}
