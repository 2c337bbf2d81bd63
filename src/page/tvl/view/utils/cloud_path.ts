import { type Place, Point, wayBetween } from '../../renderer/shape/core/point';
import { anglesFor, getCloudOrder, superEllipsePoint } from './super_ellipse';

/** How far the control points of a bump stand outside its chord. */
export const MIN_RADIUS = 10;
export const MAX_RADIUS = 12;
export const TARGET_BUMP_LENGTH = 25;
/** Fewer enclose no room for a text. */
const fewestBumps = 3;
/** Bumps fill this margin of the box. */
const inset = 9;

/** Draws numbers from 0 to 1, the same ones for the same seed. */
export function createSeededGenerator(seed: number): () => number {
  let state = seed;
  return () => {
    state = Math.sin(state) * 10_000;
    return state - Math.floor(state);
  };
}

export const getRandomInRange = (generator: (() => number) | undefined, min: number, max: number): number =>
  (generator ?? Math.random)() * (max - min) + min;

/** The outline of a cloud; none when the box is too small for one. */
export function cloudPath(width: number, height: number, seed: number): string | undefined {
  const stops = bumpEnds(width, height);
  const start = stops[0];
  if (!start) return undefined;
  const generator = createSeededGenerator(seed);
  const bumps = stops.map((from, index) => {
    const to = stops[index + 1] ?? start;
    const radius = getRandomInRange(generator, MIN_RADIUS, MAX_RADIUS) / wayBetween(from, to);
    const out = { x: (to.y - from.y) * radius, y: (from.x - to.x) * radius };
    const controls = [from, to].map(({ x, y }) => written({ x: x + out.x, y: y + out.y }));
    return `C ${controls.join(' ')} ${written(to)}`;
  });
  return `M ${written(start)} ${bumps.join(' ')} Z`;
}

/** Places at equal distances along the inner outline. */
function bumpEnds(width: number, height: number): Point[] {
  const [innerWidth, innerHeight] = [width - 2 * inset, height - 2 * inset];
  if (innerWidth <= 0 || innerHeight <= 0) return [];
  const centre = new Point(width / 2, height / 2);
  const order = getCloudOrder(Math.max(width, height));
  const outline = anglesFor(innerWidth, innerHeight).map((angle) => {
    const { x, y } = superEllipsePoint(centre, innerWidth / 2, innerHeight / 2, order, angle);
    return new Point(toTenth(x), toTenth(y));
  });
  const length = outline.reduce((sum, point, index) => sum + wayBetween(outline[index - 1] ?? point, point), 0);
  const count = Math.floor(length / TARGET_BUMP_LENGTH);
  if (count < fewestBumps) return [];

  const ends: Point[] = [];
  let way = 0;
  let before: Point | undefined;
  for (const point of outline) {
    const step = before ? wayBetween(before, point) : 0;
    while (ends.length < count && (ends.length * length) / count <= way + step) {
      const part = step > 0 ? ((ends.length * length) / count - way) / step : 0;
      const from = before ?? point;
      ends.push(new Point(from.x + (point.x - from.x) * part, from.y + (point.y - from.y) * part));
    }
    way += step;
    before = point;
  }
  return ends;
}

/** Halves go away from zero. */
const toTenth = (value: number): number => (Math.sign(value) * Math.round(Math.abs(value) * 10)) / 10;
const written = ({ x, y }: Place): string => `${toTenth(x)},${toTenth(y)}`;
