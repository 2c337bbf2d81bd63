import { packSiblings } from 'd3-hierarchy';
import { isEqual } from '../../../shared/json';
import { GroupLayout } from '../../canvas/layout/mixin/group_layout';
import { type LayoutNode, NodeLayout } from '../../canvas/layout/mixin/node_layout';
import { Packed } from '../../canvas/layout/packed';
import type { Point } from '../../canvas/math/vector';
import { type Disc, findFreeSpot } from './free_spot';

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

interface Arranged {
  places: readonly Point[];
  /** Of the category around it. */
  radius: number;
  /** How far the middle of the category has moved, so that what stands in it did not have to. */
  shift: Point;
}

interface Level extends Arranged {
  key: string;
  ids: readonly string[];
}

/** Where a circle was last. */
interface Seat extends Point {
  readonly parentId: string;
  readonly position: Point | null;
  readonly room: number;
}

/** What a level was like when it was last shown. */
interface Former {
  /** None for what has come since, or was put elsewhere by somebody. */
  seats: readonly ((Point & { hasGrown: boolean }) | undefined)[];
  /** How many have left. */
  lost: number;
}

type Pack = (circles: readonly Placed[], former: Former) => Arranged;

/** Circles further out than in a crowd of this density are fetched in. */
const loosestDensity = 0.6;
const origin: Point = { x: 0, y: 0 };

/**
 * Works out the places and radii of all levels. At first they follow from the records alone, so every window opens with the same
 * picture. From then on circles keep their places, so that people find them again: only what is in the way of others moves.
 */
export class ViewLayout {
  #levels = new Map<string, Level>();
  /** By the ids of the circles, also of those that are hidden for a while. Never stored. */
  readonly #seats = new Map<string, Seat>();

  /** Writes `x` and `y`, in the coordinates of the canvas, and the `r` of categories. */
  update(top: Placed[], isAutoLayout: boolean): void {
    const former = this.#levels;
    this.#levels = new Map();
    const arrange = (id: string, circles: Placed[], pack: Pack): Pick<Arranged, 'radius' | 'shift'> => {
      const shifts = new Map<string, Point>();
      for (const circle of circles) {
        if (!circle.children) continue;
        const { radius, shift } = arrange(circle.id, circle.children, packCategory);
        circle.r = radius;
        if (shift !== origin) shifts.set(circle.id, shift);
      }
      circles.sort((a, b) => (a.order < b.order ? -1 : 1));
      const key = circles.map((each) => `${each.id} ${roomOf(each)} ${each.position?.x} ${each.position?.y}`).join();
      const known = former.get(id);
      if (known?.key === key && !shifts.size) {
        this.#levels.set(id, known);
        for (const [i, circle] of circles.entries()) Object.assign(circle, known.places[i]);
        return { radius: known.radius, shift: origin };
      }
      const ids = circles.map((circle) => circle.id);
      const level = pack(circles, {
        seats: circles.map((circle) => this.#findSeat(id, circle, shifts.get(circle.id))),
        lost: known?.ids.filter((each) => !ids.includes(each)).length ?? 0,
      });
      this.#levels.set(id, { key, ids, ...level });
      for (const [i, circle] of circles.entries()) {
        const { x, y } = Object.assign(circle, level.places[i]);
        this.#seats.set(circle.id, { parentId: id, position: circle.position, room: roomOf(circle), x, y });
      }
      return level;
    };
    arrange(`canvas ${isAutoLayout}`, top, (circles, seats) => ({
      places: packCanvas(circles, seats, isAutoLayout),
      radius: 0,
      shift: origin,
    }));
    for (const circle of top) carryChildren(circle);
  }

  #findSeat(parentId: string, circle: Placed, shift = origin): Former['seats'][number] {
    const seat = this.#seats.get(circle.id);
    if (seat?.parentId !== parentId || !isEqual(seat.position, circle.position)) return undefined;
    return { x: seat.x + shift.x, y: seat.y + shift.y, hasGrown: roomOf(circle) > seat.room };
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

/** So many circles can come or go at a time before their level is packed as at first. */
const mostChanges = 30;

/** With more that is new than old there is nothing to hold on to. */
function isNew({ seats, lost }: Former): boolean {
  const come = seats.filter((seat) => !seat).length;
  return come > seats.length / 2 || come + lost > mostChanges;
}

const discOf = (packed: Packed, node: LayoutNode): Disc => ({
  ...placeOf(node),
  r: node.getCollisionRadius() + packed.nodePadding,
});

/** A crowd stays round: what has come fills a free spot, and the outermost tasks fill those that were left. */
function fillSpots(packed: Packed, circles: readonly Placed[], nodes: readonly LayoutNode[], former: Former): void {
  const { seats, lost } = former;
  const middle = packed.center;
  const settled = new Map(nodes.flatMap((node, i) => (seats[i] ? [[node, discOf(packed, node)]] : [])));
  const settle = (node: LayoutNode, { x, y }: Point): void => {
    Object.assign(node, { packedX: x, packedY: y });
    settled.set(node, discOf(packed, node));
  };
  for (const node of nodes) {
    if (settled.has(node)) continue;
    const { r, ...wish } = discOf(packed, node);
    settle(node, findFreeSpot(r, [...settled.values()], middle, wish));
  }
  const reach = ({ x, y, r }: Disc): number => Math.hypot(x - middle.x, y - middle.y) + r;
  const tasks = nodes.filter((_, i) => !circles[i]?.children);
  for (let count = 0; count < lost; count++) {
    const [outermost] = tasks.toSorted((a, b) => reach(discOf(packed, b)) - reach(discOf(packed, a)));
    const disc = outermost && discOf(packed, outermost);
    if (!disc) return;
    settled.delete(outermost);
    const spot = findFreeSpot(disc.r, [...settled.values()], middle, disc);
    const isBetter = reach({ ...spot, r: disc.r }) < reach(disc) - disc.r / 2;
    settle(outermost, isBetter ? spot : disc);
    if (!isBetter) return;
  }
}

/** What has come finds a free place, what has grown gets its room, and gaps that were left are closed. All else stays. */
function packAgain(packed: Packed, circles: readonly Placed[], nodes: readonly LayoutNode[], former: Former): void {
  const { seats } = former;
  if (packed.moveToCenter) fillSpots(packed, circles, nodes, former);
  packed.moveToCenter = false;
  const makeRoom = (isFixed: (seat: Former['seats'][number]) => boolean): void => {
    for (const [i, node] of nodes.entries()) node.fixed = isFixed(seats[i]);
    packed.setNodes([...nodes]).calculateLayout();
  };
  if (seats.includes(undefined)) makeRoom((seat) => seat !== undefined);
  if (seats.some((seat) => seat?.hasGrown)) makeRoom((seat) => seat?.hasGrown ?? false);
  makeRoom(() => false);
}

function packCategory(circles: readonly Placed[], former: Former): Arranged {
  const packed = new Packed();
  packed.center = origin;
  const free = seatsFor(circles, packed.nodePadding);
  const placesOf = (seats: readonly (Point | undefined)[]): LayoutNode[] =>
    circles.map((circle, i) => nodeFor(circle, seats[i] ?? circle.position ?? free[i] ?? origin, 'category'));
  const isFirst = isNew(former);
  const nodes = placesOf(isFirst ? [] : former.seats);
  if (!isFirst) packAgain(packed, circles, nodes, former);
  else if (circles.some(({ position }) => position)) {
    fetchIn(nodes, origin);
    packed.setNodes(nodes).calculateLayout();
  }
  const category = { ...GroupLayout };
  const isCategory = (i: number): boolean => circles[i]?.children !== undefined;
  const before = nodes[0] && placeOf(nodes[0]);
  category.calculateRadiusForChildNodes(
    nodes.filter((_, i) => !isCategory(i)),
    nodes.filter((_, i) => isCategory(i)),
  );
  const places = nodes.map(placeOf);
  const [after] = places;
  const shift = before && after && !isFirst ? { x: before.x - after.x, y: before.y - after.y } : origin;
  return { places, radius: category.getRadius(), shift };
}

function packCanvas(circles: readonly Placed[], former: Former, isPulled: boolean): Point[] {
  const packed = new Packed().setMoveToCenter(false);
  packed.clipToBounds = true;
  const free = seatsFor(circles, packed.nodePadding);
  const [first = origin] = free;
  const { center } = packed;
  const isFirst = isNew(former);
  const nodes = circles.map((circle, i) => {
    const { x, y } = free[i] ?? origin;
    const seat = isFirst ? undefined : former.seats[i];
    return nodeFor(circle, seat ?? circle.position ?? { x: center.x + x - first.x, y: center.y + y - first.y }, null);
  });
  if (!isFirst) {
    packed.setNodes(nodes).setMoveToCenter(isPulled);
    packAgain(packed, circles, nodes, former);
    return nodes.map(placeOf);
  }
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
