import { packSiblings } from 'd3-hierarchy';
import { GroupLayout } from '../../canvas/layout/mixin/group_layout';
import { type LayoutNode, NodeLayout } from '../../canvas/layout/mixin/node_layout';
import { Packed } from '../../canvas/layout/packed';
import type { Point } from '../../canvas/math/vector';

/** A circle as the layout knows it. */
export interface Placed extends Point {
  readonly id: string;
  /** Older circles come first, so that a new one moves none of them. The same on every device. */
  readonly order: string;
  /** Where somebody has put it, from the middle of its category. */
  readonly position: Point | null;
  /** Only a category has them. */
  readonly children?: Placed[] | undefined;
  r: number;
  /** Kept free around it, for its labels. */
  readonly margin: number;
}

interface Level {
  key: string;
  places: readonly Point[];
  /** Of the category around it. */
  radius: number;
}

/** Circles further out than in a crowd of this density are fetched in. */
const loosestDensity = 0.6;
const origin: Point = { x: 0, y: 0 };

/**
 * Works out the places and radii of all levels. They follow from the records alone and are never stored, so every window shows the
 * same picture. A level is packed again only when something in it has changed.
 */
export class ViewLayout {
  #levels = new Map<string, Level>();

  /** Writes `x` and `y`, in the coordinates of the canvas, and the `r` of categories. */
  update(top: Placed[], isAutoLayout: boolean): void {
    const former = this.#levels;
    this.#levels = new Map();
    const arrange = (id: string, circles: Placed[], pack: (circles: Placed[]) => Omit<Level, 'key'>): number => {
      for (const circle of circles) if (circle.children) circle.r = arrange(circle.id, circle.children, packCategory);
      circles.sort((a, b) => (a.order < b.order ? -1 : 1));
      const key = circles.map((each) => `${each.id} ${roomOf(each)} ${each.position?.x} ${each.position?.y}`).join();
      const known = former.get(id);
      const level = known?.key === key ? known : { key, ...pack(circles) };
      this.#levels.set(id, level);
      for (const [i, circle] of circles.entries()) Object.assign(circle, level.places[i]);
      return level.radius;
    };
    arrange(`canvas ${isAutoLayout}`, top, (circles) => ({ places: packCanvas(circles, isAutoLayout), radius: 0 }));
    for (const circle of top) carryChildren(circle);
  }
}

function carryChildren({ x, y, children = [] }: Placed): void {
  for (const child of children) {
    child.x += x;
    child.y += y;
    carryChildren(child);
  }
}

const roomOf = ({ r, margin }: Placed): number => r + margin;
const placeOf = ({ packedX, packedY }: LayoutNode): Point => ({ x: packedX ?? 0, y: packedY ?? 0 });

/** A seat for each circle, also for those that have left theirs: moving one by hand then leaves the others where they are. */
function seatsFor(circles: readonly Placed[], padding: number): Point[] {
  if (circles.every(({ position }) => position)) return [];
  return packSiblings(circles.map((circle) => ({ r: roomOf(circle) + padding })));
}

function nodeFor(circle: Placed, { x, y }: Point, groupId: string | null): LayoutNode {
  const nodeModel = { _id: circle.order, groupId };
  return { ...NodeLayout, nodeModel, radius: roomOf(circle), packedX: x, packedY: y };
}

function packCategory(circles: readonly Placed[]): Omit<Level, 'key'> {
  const packed = new Packed();
  const seats = seatsFor(circles, packed.nodePadding);
  const nodes = circles.map((circle, i) => nodeFor(circle, circle.position ?? seats[i] ?? origin, 'category'));
  if (circles.some(({ position }) => position)) {
    fetchIn(nodes, origin);
    packed.setNodes(nodes).calculateLayout();
  }
  const category = { ...GroupLayout };
  const isCategory = (i: number): boolean => circles[i]?.children !== undefined;
  category.calculateRadiusForChildNodes(
    nodes.filter((_, i) => !isCategory(i)),
    nodes.filter((_, i) => isCategory(i)),
  );
  return { places: nodes.map(placeOf), radius: category.getRadius() };
}

function packCanvas(circles: readonly Placed[], isPulled: boolean): Point[] {
  const packed = new Packed().setMoveToCenter(false);
  packed.clipToBounds = true;
  const seats = seatsFor(circles, packed.nodePadding);
  const [first = origin] = seats;
  const { center } = packed;
  const nodes = circles.map((circle, i) => {
    const { x, y } = seats[i] ?? origin;
    return nodeFor(circle, circle.position ?? { x: center.x + x - first.x, y: center.y + y - first.y }, null);
  });
  if (isPulled) {
    fetchIn(nodes, packed.setNodes(nodes).setMoveToCenter(true).center);
  } else {
    // What nobody has placed makes way for what somebody has.
    const placed = nodes.filter((_, i) => circles[i]?.position);
    packed.setNodes(placed).calculateLayout();
    for (const node of placed) node.fixed = true;
    packed.setNodes(nodes).calculateLayout();
    for (const node of placed) node.fixed = false;
  }
  packed.calculateLayout();
  return nodes.map(placeOf);
}

/** The packing closes only small gaps. Each circle keeps its direction from the middle, and its rank. */
function fetchIn(nodes: readonly LayoutNode[], middle: Point): void {
  const ranked = nodes.map((node) => {
    const { x, y } = placeOf(node);
    return { node, dx: x - middle.x, dy: y - middle.y, distance: Math.hypot(x - middle.x, y - middle.y) };
  });
  let area = 0;
  for (const { node, dx, dy, distance } of ranked.toSorted((a, b) => a.distance - b.distance)) {
    area += node.radius ** 2;
    const share = Math.sqrt(area / loosestDensity) / distance;
    if (share >= 1) continue;
    node.packedX = middle.x + dx * share;
    node.packedY = middle.y + dy * share;
  }
}
