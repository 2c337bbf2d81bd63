import type { Point } from '../../../canvas/math/vector';
import type { Size } from '../../../canvas/scroller/engine';
import type { Rect } from '../../../canvas/scroller/idea_scroller';

export type { Point, Rect, Size };

export const centreOf = ({ x, y, width, height }: Rect): Point => ({ x: x + width / 2, y: y + height / 2 });
export const around = ({ x, y }: Point, { width, height }: Size): Rect => ({
  x: x - width / 2,
  y: y - height / 2,
  width,
  height,
});
export const moved = (rect: Rect, by: Point): Rect => ({ ...rect, x: rect.x + by.x, y: rect.y + by.y });
export const grown = ({ x, y, width, height }: Rect, by: number): Rect => ({
  x: x - by,
  y: y - by,
  width: width + 2 * by,
  height: height + 2 * by,
});
export const between = (a: Point, b: Point): Rect => ({
  x: Math.min(a.x, b.x),
  y: Math.min(a.y, b.y),
  width: Math.abs(a.x - b.x),
  height: Math.abs(a.y - b.y),
});
export const overlaps = (a: Rect, b: Rect): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height;
export const covers = (rect: Rect, { x, y }: Point): boolean => overlaps(rect, { x, y, width: 0, height: 0 });
export const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);

export function union(rects: readonly Rect[]): Rect | undefined {
  if (!rects.length) return undefined;
  const [from, to] = [
    { x: Infinity, y: Infinity },
    { x: -Infinity, y: -Infinity },
  ];
  for (const { x, y, width, height } of rects) {
    from.x = Math.min(from.x, x);
    from.y = Math.min(from.y, y);
    to.x = Math.max(to.x, x + width);
    to.y = Math.max(to.y, y + height);
  }
  return between(from, to);
}

/** What must be added to a moving box for an edge or its middle to meet that of another, and the lines that show it. */
export function snap(box: Rect, others: readonly Rect[], reach: number): { by: Point; guides: Rect[] } {
  const nearest = (axis: 'x' | 'y', side: 'width' | 'height') => {
    let best: { by: number; at: number; other: Rect } | undefined;
    for (const other of others) {
      for (const own of [0, 0.5, 1]) {
        // An edge meets edges, the middle meets middles.
        for (const theirs of own === 0.5 ? [0.5] : [0, 1]) {
          const at = other[axis] + other[side] * theirs;
          const by = at - (box[axis] + box[side] * own);
          if (Math.abs(by) <= reach && (!best || Math.abs(by) < Math.abs(best.by))) best = { by, at, other };
        }
      }
    }
    return best;
  };
  const [across, down] = [nearest('x', 'width'), nearest('y', 'height')];
  const by = { x: across?.by ?? 0, y: down?.by ?? 0 };
  const span = (other: Rect): Rect => union([moved(box, by), other]) ?? other;
  const guides = [
    ...(across ? [{ ...span(across.other), x: across.at, width: 0 }] : []),
    ...(down ? [{ ...span(down.other), y: down.at, height: 0 }] : []),
  ];
  return { by, guides };
}

/** `grip` names the edges in the hand: -1 the left or upper one, 1 the right or lower one, 0 neither. */
export function resized(from: Rect, grip: Point, by: Point, least: Size, keepsRatio: boolean): Rect {
  let width = Math.max(least.width, from.width + grip.x * by.x);
  let height = Math.max(least.height, from.height + grip.y * by.y);
  if (keepsRatio) {
    const wished = Math.max(grip.x ? width / from.width : 0, grip.y ? height / from.height : 0);
    const scale = Math.max(wished, Math.min(least.width / from.width, least.height / from.height));
    [width, height] = [from.width * scale, from.height * scale];
  }
  [width, height] = [Math.round(width), Math.round(height)];
  return {
    x: grip.x < 0 ? from.x + from.width - width : from.x,
    y: grip.y < 0 ? from.y + from.height - height : from.y,
    width,
    height,
  };
}

const gap = 20;
const searchSteps = 24;

export const holds = (area: Rect, { x, y, width, height }: Rect): boolean =>
  covers(area, { x, y }) && covers(area, { x: x + width, y: y + height });

/** The nearest place at which the box covers none of the others nor the edge of an area; on a crowded board, where it is. */
export function freePlace(box: Rect, taken: readonly Rect[], areas: readonly Rect[] = []): Rect {
  const reach = grown(box, 2 * Math.max(box.width, box.height) + searchSteps * gap);
  const near = taken.filter((rect) => overlaps(rect, reach)).map((rect) => grown(rect, gap - 1));
  const isFree = (place: Rect): boolean =>
    !near.some((rect) => overlaps(rect, place)) &&
    areas.every((area) => !overlaps(area, place) || holds(grown(area, -gap / 2), place));
  if (isFree(box)) return box;
  const offsets: Point[] = [];
  for (let x = searchSteps; x >= -searchSteps; x--) {
    for (let y = searchSteps; y >= -searchSteps; y--) offsets.push({ x: x * 2 * gap, y: y * 2 * gap });
  }
  // Windows are wider than high.
  const cost = ({ x, y }: Point): number => Math.hypot(x, y * 1.6);
  const found = offsets.toSorted((a, b) => cost(a) - cost(b)).find((by) => isFree(moved(box, by)));
  return found ? moved(box, found) : box;
}

export const nearestTo = <T>(point: Point, others: readonly (readonly [T, Rect])[]): T | undefined =>
  others
    .map(([found, rect]) => ({ found, far: distance(centreOf(rect), point) }))
    .reduce<{ found: T; far: number } | undefined>(
      (best, next) => (best && best.far <= next.far ? best : next),
      undefined,
    )?.found;

/** On which side of the other box one stands: where there is more room between them. */
export function sideOf(box: Rect, other: Rect): 'left' | 'right' | 'above' | 'below' {
  const [own, theirs] = [centreOf(box), centreOf(other)];
  const [x, y] = [own.x - theirs.x, own.y - theirs.y];
  const isBeside = Math.abs(x) - (box.width + other.width) / 2 > Math.abs(y) - (box.height + other.height) / 2;
  if (isBeside) return x < 0 ? 'left' : 'right';
  return y < 0 ? 'above' : 'below';
}

/** The one that the eye goes to in that direction: what lies in line beats what lies nearer. */
export function nearestTowards<T>(
  from: Rect,
  direction: Point,
  others: readonly (readonly [T, Rect])[],
): T | undefined {
  const start = centreOf(from);
  let best: { found: T; cost: number } | undefined;
  for (const [found, rect] of others) {
    const { x, y } = centreOf(rect);
    const along = (x - start.x) * direction.x + (y - start.y) * direction.y;
    const cost = along + 3 * Math.abs((x - start.x) * direction.y + (y - start.y) * direction.x);
    if (along > 1 && (!best || cost < best.cost)) best = { found, cost };
  }
  return best?.found;
}

const lineHeight = 60;
/** Line by line, and from left to right. */
export const byReadingOrder = (a: Point, b: Point): number =>
  Math.round(a.y / lineHeight) - Math.round(b.y / lineHeight) || a.x - b.x;
