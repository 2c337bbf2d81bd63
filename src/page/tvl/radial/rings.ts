import { siblingsInOrder } from '../../../shared/derive/branch_order';
import type { PaperItem } from '../../model/paper_item';
import { type Arc, middleOf, type Polar, turnsApart, withinTurn } from './arcs';

/** One item in the rings. Its angles are those of the rings before they are turned. */
export interface RingNode extends Arc {
  readonly id: string;
  readonly model: PaperItem;
  readonly parent: RingNode | undefined;
  /** Clockwise. */
  readonly children: RingNode[];
  /** Levels from the item in the middle. */
  readonly depth: number;
  /** The importance of all its leaves together. */
  value: number;
}

const unit = 240;
export const RING_THICKNESS = 0.5 * unit;
const hiddenThickness = 0.05 * unit;
const yPad = 0.01 * unit;
/** Sums of shares never meet exactly. */
const tolerance = 1e-7;

/** Levels from the limit on are only hinted at, as thin rings. */
export function radiiAt(depth: number, depthLimit: number): Pick<Arc, 'y' | 'dy'> {
  if (!depth) return { y: 0, dy: RING_THICKNESS - yPad };
  if (depth < depthLimit) return { y: depth * RING_THICKNESS + yPad, dy: RING_THICKNESS - 2 * yPad };
  const y = depthLimit * RING_THICKNESS + (depth - depthLimit) * hiddenThickness;
  return { y: y + yPad, dy: hiddenThickness - 2 * yPad };
}

/** The middle first, and each node before what is below it. */
export function buildRings(
  centre: PaperItem,
  childrenOf: (id: string) => readonly PaperItem[],
  depthLimit: number,
): RingNode[] {
  const nodes: RingNode[] = [];
  const add = (model: PaperItem, parent: RingNode | undefined, depth: number): RingNode => {
    const { id } = model;
    const node: RingNode = {
      id,
      model,
      parent,
      depth,
      children: [],
      value: 0,
      x: 0,
      dx: 1,
      ...radiiAt(depth, depthLimit),
    };
    nodes.push(node);
    const shown = childrenOf(id).filter((item) => item.isNode() && !item.marks.cut);
    const items = siblingsInOrder(shown, ({ attributes }) => attributes);
    for (const item of items) {
      const child = add(item, node, depth + 1);
      node.children.push(child);
      node.value += child.value;
    }
    const importance = model.getImportance();
    if (!items.length) node.value = Number.isFinite(importance) && importance >= 0 ? importance : 1;
    return node;
  };
  add(centre, undefined, 0);
  for (const node of nodes) {
    let { x } = node;
    for (const child of node.children) {
      const dx = node.value ? (node.dx * child.value) / node.value : 0;
      child.x = x;
      child.dx = dx > 0.99999 ? 1 : dx;
      x += dx;
    }
  }
  return nodes;
}

export const isWithin = (node: RingNode | undefined, other: RingNode): boolean =>
  node !== undefined && (node === other || isWithin(node.parent, other));

/** The gaps between segments count as theirs. */
export function nodeAt(centre: RingNode | undefined, { turn, radius }: Polar): RingNode | undefined {
  const at = withinTurn(turn);
  let node = centre;
  while (node && radius > node.y + node.dy + yPad) node = node.children.find(({ x, dx }) => at >= x && at < x + dx);
  return node;
}

/** The segment of the same ring that touches this one, whoever its parent is. */
export function getAdjacentNode(
  nodes: readonly RingNode[],
  node: RingNode,
  side: 'before' | 'after',
): RingNode | undefined {
  const touches = (a: RingNode, b: RingNode): boolean => turnsApart(a.x + a.dx, b.x) < tolerance;
  return nodes.find(
    (other) =>
      other !== node &&
      other.depth === node.depth &&
      other.dx > 0 &&
      (side === 'after' ? touches(node, other) : touches(other, node)),
  );
}

/** So many segments further clockwise in the same ring, across its gaps. */
export function nextInRing(nodes: readonly RingNode[], node: RingNode, step: 1 | -1): RingNode | undefined {
  const ring = nodes.filter(({ depth }) => depth === node.depth);
  return ring.at((ring.indexOf(node) + step) % ring.length);
}

/** Of two that meet there, the earlier one. */
export const getMiddleChild = (node: RingNode): RingNode | undefined =>
  node.children.find(({ x, dx }) => middleOf(node) <= x + dx + tolerance);
