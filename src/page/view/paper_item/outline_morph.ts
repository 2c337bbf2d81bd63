import type { Point } from '../../../shared/protocol/fields/entries';
import { motionMs } from '../../kit/slide';
import { svgElement } from './svg';

const morphMs = 300;
const corners = 96;
/** A style for a whole map changes hundreds of outlines: the others change at once. */
const mostAtOnce = 4;
let running = 0;

/** Corners along an outline of absolute steps. Curve by curve: for each point the browser walks a path from its beginning. */
function flatten(d: string): Point[] {
  const path = svgElement('path', {}) as SVGPathElement;
  const points: Point[] = [];
  for (const [step] of d.matchAll(/[A-Y][^A-Z]*/g)) {
    const from = points.at(-1);
    if (from && !step.startsWith('L')) {
      path.setAttribute('d', `M ${from.x},${from.y} ${step}`);
      const length = path.getTotalLength();
      for (const part of [0.2, 0.4, 0.6, 0.8]) points.push(path.getPointAtLength(part * length));
    }
    const [x = 0, y = 0] = step
      .slice(1)
      .trim()
      .split(/[\s,]+/)
      .slice(-2)
      .map(Number);
    points.push({ x, y });
  }
  return points;
}

/** Evenly spread and clockwise, from the one that lies nearest to the upper left. */
function pointsOf(d: string): Point[] {
  const sides = flatten(d).map((to, at, all) => {
    const from = all.at(at - 1) ?? to;
    return { from, to, length: Math.hypot(to.x - from.x, to.y - from.y) };
  });
  const gap = sides.reduce((sum, { length }) => sum + length, 0) / corners;
  const points: Point[] = [];
  let next = 0;
  for (const { from, to, length } of sides) {
    for (; next < length && points.length < corners; next += gap)
      points.push({ x: from.x + ((to.x - from.x) * next) / length, y: from.y + ((to.y - from.y) * next) / length });
    next -= length;
  }
  const area = points.reduce((sum, { x, y }, at) => {
    const before = points.at(at - 1) ?? { x, y };
    return sum + before.x * y - x * before.y;
  }, 0);
  if (area < 0) points.reverse();
  const distances = points.map(({ x, y }) => x + y);
  const first = distances.indexOf(Math.min(...distances));
  return [...points.slice(first), ...points.slice(0, first)];
}

/** Lets paths that have their new outline already flow into it from the former one. */
export function morphOutlines(paths: Iterable<SVGPathElement>, from: string, to: string): void {
  const duration = motionMs(morphMs);
  if (!duration || running >= mostAtOnce) return;
  // The browser blends only outlines of the same steps.
  const d = [from, to].map((outline) => {
    const steps = pointsOf(outline).map(({ x, y }) => `${x.toFixed(1)} ${y.toFixed(1)}`);
    return `path("M${steps.join('L')}Z")`;
  });
  running++;
  const ends = Array.from(paths, (path) => path.animate({ d }, { duration, easing: 'ease-in-out' }).finished);
  void Promise.allSettled(ends).then(() => running--);
}
