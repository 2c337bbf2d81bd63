import { arc as makeArc } from 'd3-shape';
import type { Point } from '../../../shared/protocol/fields/entries';
import type { Rect } from '../../canvas/scroller/idea_scroller';

/** A piece of a ring. Angles are in turns, clockwise from twelve o'clock; radii in map units. */
export interface Arc {
  x: number;
  dx: number;
  y: number;
  dy: number;
}

export interface Polar {
  turn: number;
  radius: number;
}

const [gap, cornerRadius] = [4.8, 7];
/** Narrower pieces are drawn as one with their neighbours; those of other colours between them must not be covered. */
const [finest, finestGap] = [2.5, 0.2];
/** The same in a ring that is only hinted at, which has one colour. */
const finestHinted = 4;
const dotDistance = 5;

export const convertX = (turns: number): number => turns * 2 * Math.PI;

/** From 0 up to 1. */
export const withinTurn = (turn: number): number => turn - Math.floor(turn);

/** The same direction as `turn`, as near to the other one as can be. */
export const nearestTurn = (turn: number, to: number): number => turn - Math.round(turn - to);

export const turnsApart = (a: number, b: number): number => Math.abs(nearestTurn(a, b) - b);

export const pointAt = (turn: number, radius: number): Point => ({
  x: Math.sin(convertX(turn)) * radius,
  y: -Math.cos(convertX(turn)) * radius,
});

export const polarOf = ({ x, y }: Point): Polar => ({
  turn: withinTurn(Math.atan2(x, -y) / convertX(1)),
  radius: Math.hypot(x, y),
});

export const middleOf = ({ x, dx }: Arc): number => x + dx / 2;

/** A name, or something else within the rings, by its middle and its size. It bends along its ring unless it is straight. */
export interface Strip extends Polar {
  /** Across the direction outwards, and along it. */
  width: number;
  height: number;
  isStraight?: boolean;
}

/** How far a point is from it: 0 within it. */
export function distanceTo({ turn, radius, width, height, isStraight }: Strip, at: Polar): number {
  const angle = convertX(nearestTurn(at.turn, turn) - turn);
  const [aside, out] = isStraight
    ? [Math.abs(Math.sin(angle)) * at.radius - width / 2, Math.cos(angle) * at.radius - radius]
    : [(Math.abs(angle) - width / 2 / radius) * at.radius, at.radius - radius];
  return Math.hypot(Math.max(0, aside), Math.max(0, Math.abs(out) - height / 2));
}

/** Along its middle. */
export const widthOf = ({ dx, y, dy }: Arc): number => convertX(dx) * (y + dy / 2);

/** Along the ring there is no room for a name. */
export const isNarrow = (arc: Arc): boolean => arc.y > 0 && widthOf(arc) < 0.6 * arc.dy;

export const centreOf = (arc: Arc): Point => pointAt(middleOf(arc), arc.y ? arc.y + arc.dy / 2 : 0);

/** To stand upright, text along a ring runs the other way round in the lower half, and text that runs outwards in the left one. */
export const isReversed = (arc: Arc, isOutwards = false): boolean =>
  isOutwards ? withinTurn(middleOf(arc) + 1e-9) >= 0.5 : turnsApart(middleOf(arc), 0.5) < 0.25 - 1e-9;

export const between = (from: Arc, to: Arc, share: number): Arc => ({
  x: from.x + (to.x - from.x) * share,
  dx: from.dx + (to.dx - from.dx) * share,
  y: from.y + (to.y - from.y) * share,
  dy: from.dy + (to.dy - from.dy) * share,
});

export function rectOf({ x, dx, y, dy }: Arc): Rect {
  const points = [x, x + dx].flatMap((turn) => [pointAt(turn, y), pointAt(turn, y + dy)]);
  for (let quarter = Math.ceil(x * 4); quarter < (x + dx) * 4; quarter++) points.push(pointAt(quarter / 4, y + dy));
  const [xs, ys] = [points.map((point) => point.x), points.map((point) => point.y)];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top };
}

const outline = makeArc<Arc>()
  .startAngle(({ x }) => convertX(x))
  .endAngle(({ x, dx }) => convertX(x + dx))
  .innerRadius(({ y }) => Math.max(0, y))
  .outerRadius(({ y, dy }) => y + dy)
  .padRadius(1000)
  .padAngle((arc) => Math.min(gap, widthOf(arc) / 4) / 1000)
  .cornerRadius((arc) => (widthOf(arc) < 2 * cornerRadius ? 0 : Math.min(cornerRadius, arc.dy / 3)))
  .digits(1);

export const outlineOf = (arc: Arc): string => (arc.dx > 0 ? (outline(arc) ?? '') : '');

/** One outline for many pieces of a ring, in clockwise order. Those too fine to be told apart are joined. */
export function outlineOfMany(arcs: readonly Arc[], isHinted = false): string {
  let path = '';
  let run: Arc | undefined;
  const [least, leastGap] = isHinted ? [finestHinted, finestHinted] : [finest, finestGap];
  for (const arc of arcs) {
    const isFine = widthOf(arc) < least;
    if (run && isFine && widthOf({ ...arc, dx: Math.abs(arc.x - run.x - run.dx) }) < leastGap) {
      run.dx = arc.x + arc.dx - run.x;
      continue;
    }
    if (run) path += outlineOf(run);
    run = isFine ? { ...arc } : undefined;
    if (!isFine) path += outlineOf(arc);
  }
  return run ? path + outlineOf(run) : path;
}

/** An ellipsis for each piece that can be told apart, as the points of a thick line with round ends. */
export const ellipsesOfMany = (arcs: readonly Arc[]): string =>
  arcs
    .filter((arc) => widthOf(arc) >= finest)
    .flatMap((arc) => [-dotDistance, 0, dotDistance].map((along) => pointAt(middleOf(arc), arc.y + arc.dy / 2 + along)))
    .map(({ x, y }) => `M${x.toFixed(1)},${y.toFixed(1)}h.01`)
    .join('');

/** What a line of text follows. It is centred on the turn, and longer than any line that is written on it. */
export function textPathAt(turn: number, radius: number, reversed: boolean): string {
  const reach = reversed ? -0.245 : 0.245;
  const at = (offset: number): string => {
    const { x, y } = pointAt(turn + offset, radius);
    return `${x.toFixed(2)},${y.toFixed(2)}`;
  };
  const bend = `A${radius},${radius} 0 0 ${reversed ? 0 : 1}`;
  return `M${at(-reach)}${bend} ${at(0)}${bend} ${at(reach)}`;
}

/** The same for a line that runs outwards, so far beside the middle of its text. */
export function outwardPathAt(turn: number, radius: number, offset: number, reversed: boolean): string {
  const reach = reversed ? -200 : 200;
  const [along, aside] = [pointAt(turn, 1), pointAt(turn + 0.25, reversed ? -offset : offset)];
  const at = (from: number): string =>
    `${(along.x * from + aside.x).toFixed(2)},${(along.y * from + aside.y).toFixed(2)}`;
  return `M${at(radius - reach)}L${at(radius + reach)}`;
}
