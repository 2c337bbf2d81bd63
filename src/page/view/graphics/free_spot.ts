import type { Point } from '../../canvas/math/vector';

export interface Disc extends Point {
  r: number;
}

/** So much may discs overlap, for want of exact numbers. */
const tolerance = 0.5;
/** How much the way to the wish counts beside the way to the middle. */
const wishWeight = 0.25;

const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);

/** Where a disc touches two others, on either side of them. */
function between(r: number, a: Disc, b: Disc): Point[] {
  const [fromA, fromB, apart] = [a.r + r, b.r + r, distance(a, b)];
  if (!apart || apart > fromA + fromB || apart < Math.abs(fromA - fromB)) return [];
  const along = (fromA ** 2 - fromB ** 2 + apart ** 2) / (2 * apart);
  const aside = Math.sqrt(Math.max(0, fromA ** 2 - along ** 2));
  const [dx, dy] = [(b.x - a.x) / apart, (b.y - a.y) / apart];
  const [x, y] = [a.x + along * dx, a.y + along * dy];
  return [
    { x: x - aside * dy, y: y + aside * dx },
    { x: x + aside * dy, y: y - aside * dx },
  ];
}

/** Where a disc touches another one on the side of a point. */
function beside(r: number, disc: Disc, point: Point): Point {
  const length = distance(disc, point);
  const [dx, dy] = length ? [(point.x - disc.x) / length, (point.y - disc.y) / length] : [1, 0];
  return { x: disc.x + (disc.r + r) * dx, y: disc.y + (disc.r + r) * dy };
}

/** For each disc those so near that one of this radius could touch both, or touch one and overlap the other. */
function findNeighbours(r: number, discs: readonly Disc[]): Map<Disc, Disc[]> {
  const near = new Map<Disc, Disc[]>(discs.map((disc) => [disc, []]));
  const fromLeft = discs.toSorted((a, b) => a.x - a.r - (b.x - b.r));
  for (const [i, disc] of fromLeft.entries()) {
    for (let next = i + 1; next < fromLeft.length; next++) {
      const other = fromLeft[next];
      if (!other || other.x - other.r > disc.x + disc.r + 2 * r) break;
      if (Math.abs(other.y - disc.y) > disc.r + other.r + 2 * r) continue;
      near.get(disc)?.push(other);
      near.get(other)?.push(disc);
    }
  }
  return near;
}

/** The place among others that lets a crowd stay round: near its middle, and rather on the side of the wish. */
export function findFreeSpot(r: number, others: readonly Disc[], middle: Point, wish: Point): Point {
  let best = middle;
  let leastCost = Infinity;
  const consider = (place: Point, near: readonly Disc[]): void => {
    const cost = distance(place, middle) + wishWeight * distance(place, wish);
    if (cost >= leastCost || near.some((other) => distance(place, other) < other.r + r - tolerance)) return;
    [best, leastCost] = [place, cost];
  };
  consider(middle, others);
  for (const [disc, near] of findNeighbours(r, others)) {
    consider(beside(r, disc, middle), near);
    consider(beside(r, disc, wish), near);
    for (const other of near) for (const place of between(r, disc, other)) consider(place, near);
  }
  return best;
}
