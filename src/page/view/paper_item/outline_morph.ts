import type { Point } from '../../../shared/protocol/fields/entries';
import { motionMs } from '../../kit/slide';
import { svgElement } from './svg';

const morphMs = 300;
const corners = 96;
/** A style for a whole map changes hundreds of outlines: the others change at once. */
const mostAtOnce = 8;
let running = 0;

/** Evenly spread and clockwise, from the one that lies nearest to the upper left. */
function pointsOf(d: string): Point[] {
  const path = svgElement('path', { d }) as SVGPathElement;
  const step = path.getTotalLength() / corners;
  if (!step) return [];
  const points = Array.from({ length: corners }, (_, at) => path.getPointAtLength(at * step));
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
