import type { Point } from '../math/vector';

/** A circle while it is being placed. */
export interface Body extends Point {
  /** With half of the gap that is kept between circles. */
  r: number;
  isFixed: boolean;
}

/** Each with the other, the one nearer to the middle first. */
type Pair = readonly [inner: Body, outer: Body];

/** Circles this close to each other are watched together; none may move further than half of it unnoticed. */
const reach = 40;
/** So little is missing from a gap that nobody sees it; making it up would set the whole drawing in motion. */
const tolerance = 1;
/** A shorter way to the middle, measured by the radius, is not worth a move. */
const leastWay = 0.06;
/** Turned by this again and again, no direction comes back. */
const goldenAngle = Math.PI * (3 - Math.sqrt(5));

/** Circles around a middle, which can make room for each other and move up. */
export class Crowd {
  #pairs: readonly Pair[] = [];
  /** What each circle could touch, from the middle outwards. */
  #near: ReadonlyMap<Body, readonly Body[]> | undefined;
  #seen: readonly Point[] | undefined;

  constructor(
    private readonly bodies: readonly Body[],
    private readonly middle: Point,
  ) {
    this.#unstack();
  }

  /** Overlapping circles part, each by half of the way. Answers whether there were any. */
  part(): boolean {
    return this.#eachOverlap(({ a, b, dx, dy, overlap }) => {
      const share = a.isFixed ? 0 : b.isFixed ? 1 : 0.5;
      a.x -= dx * overlap * share;
      a.y -= dy * overlap * share;
      b.x += dx * overlap * (1 - share);
      b.y += dy * overlap * (1 - share);
    });
  }

  /** Only the outer one gives way, and to the outside, so that the push runs through the whole crowd at once and ends there. */
  partOutwards(): boolean {
    return this.#eachOverlap(({ b, dx, dy, overlap }) => {
      const away = this.#directionFromMiddle(b);
      const x = dx + 0.3 * away.x;
      const y = dy + 0.3 * away.y;
      const length = Math.hypot(x, y) || 1;
      b.x += (x / length) * overlap;
      b.y += (y / length) * overlap;
    });
  }

  /** Each circle moves to the middle as far as nothing stands in its way. Answers whether any did. */
  moveUp(): boolean {
    if (this.#hasMovedFar()) this.#findPairs();
    this.#near ??= nearOf(this.bodies, this.#pairs);
    let hasMoved = false;
    for (const [body, others] of this.#near) {
      const away = this.#directionFromMiddle(body);
      const free = body.isFixed ? 0 : Math.min(this.#distance(body), ...others.map(freeWay(body, away)));
      if (free < leastWay * body.r) continue;
      const way = Math.min(free, reach / 4);
      body.x -= away.x * way;
      body.y -= away.y * way;
      hasMoved = true;
    }
    return hasMoved;
  }

  #eachOverlap(push: (overlap: { a: Body; b: Body; dx: number; dy: number; overlap: number }) => void): boolean {
    if (this.#hasMovedFar()) this.#findPairs();
    let hasOverlap = false;
    for (const [a, b] of this.#pairs) {
      const dx = b.x - a.x;
      const dy = b.y - a.y;
      const total = a.r + b.r;
      const squared = dx * dx + dy * dy;
      if (squared >= (total - tolerance) ** 2 || b.isFixed) continue;
      hasOverlap = true;
      const distance = Math.sqrt(squared);
      const [x, y] = distance ? [dx / distance, dy / distance] : [1, 0];
      push({ a, b, dx: x, dy: y, overlap: total - distance });
    }
    return hasOverlap;
  }

  #distance({ x, y }: Point): number {
    return Math.hypot(x - this.middle.x, y - this.middle.y);
  }

  #directionFromMiddle(body: Point): Point {
    const distance = this.#distance(body) || 1;
    return { x: (body.x - this.middle.x) / distance, y: (body.y - this.middle.y) / distance };
  }

  #hasMovedFar(): boolean {
    const seen = this.#seen;
    return (
      !seen || this.bodies.some(({ x, y }, i) => Math.hypot(x - (seen[i]?.x ?? 0), y - (seen[i]?.y ?? 0)) > reach / 4)
    );
  }

  /** From left to right, each circle is compared only with those that begin before it ends. */
  #findPairs(): void {
    this.#seen = this.bodies.map(({ x, y }) => ({ x, y }));
    const ranked = this.bodies
      .map((body) => ({ body, distance: body.isFixed ? -1 : this.#distance(body), rank: 0 }))
      .toSorted((a, b) => a.distance - b.distance);
    for (const [rank, each] of ranked.entries()) each.rank = rank;
    const fromLeft = ranked.toSorted((a, b) => a.body.x - a.body.r - (b.body.x - b.body.r));
    const found: { pair: Pair; order: number }[] = [];
    for (const [i, one] of fromLeft.entries()) {
      const a = one.body;
      for (let next = i + 1; next < fromLeft.length; next++) {
        const other = fromLeft[next];
        if (!other || other.body.x - other.body.r > a.x + a.r + reach) break;
        const b = other.body;
        const near = a.r + b.r + reach;
        if ((a.x - b.x) ** 2 + (a.y - b.y) ** 2 >= near * near) continue;
        const [inner, outer] = one.rank < other.rank ? [one, other] : [other, one];
        found.push({ pair: [inner.body, outer.body], order: outer.rank * ranked.length + inner.rank });
      }
    }
    this.#near = undefined;
    this.#pairs = found.toSorted((a, b) => a.order - b.order).map(({ pair }) => pair);
  }

  /** Circles that lie on each other would push each other along one line. They are laid around the first of them instead. */
  #unstack(): void {
    const counts = new Map<string, number>();
    for (const body of this.bodies) {
      const centre = `${Math.round(body.x)} ${Math.round(body.y)}`;
      const before = counts.get(centre) ?? 0;
      counts.set(centre, before + 1);
      if (!before || body.isFixed) continue;
      const away = 1.8 * body.r * Math.sqrt(before);
      body.x += away * Math.cos(before * goldenAngle);
      body.y += away * Math.sin(before * goldenAngle);
    }
  }
}

function nearOf(bodies: readonly Body[], pairs: readonly Pair[]): Map<Body, Body[]> {
  const near = new Map<Body, Body[]>();
  const add = (body: Body, other: Body): void => {
    const others = near.get(body);
    if (others) others.push(other);
    else near.set(body, [other]);
  };
  for (const [inner, outer] of pairs) {
    add(inner, outer);
    add(outer, inner);
  }
  for (const body of bodies) if (!near.has(body)) near.set(body, []);
  return near;
}

/** How far a circle can go against a direction before it touches another one. */
const freeWay =
  (body: Body, away: Point) =>
  (other: Body): number => {
    const dx = other.x - body.x;
    const dy = other.y - body.y;
    const along = -(dx * away.x + dy * away.y);
    const aside = dx * dx + dy * dy - along * along;
    const total = body.r + other.r;
    if (along <= 0 || aside >= total * total) return Infinity;
    return Math.max(0, along - Math.sqrt(total * total - aside));
  };
