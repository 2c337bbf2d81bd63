import type { Point as StoredPoint } from '../../../../../shared/protocol/fields/entries';
import { type Place, Point } from './point';

/*
 * Bends and pictures of a branch are stored by its chord, the straight way from its start to its end: x as the part of the way,
 * y as the distance across, positive to the right. So they keep their place when an end moves. A chord of length 0 has no
 * direction: it counts as leading to the right, and everything stands at its start, so that nothing stored is ever NaN.
 */

/** The chord is given by its start, its vector and its length. */
export function relativeToAbsolutePoint(
  x0: number,
  y0: number,
  dx: number,
  dy: number,
  length: number,
  x: number,
  y: number,
): Point {
  if (length === 0) return new Point(x0, y0 + y);
  return new Point(x0 + dx * x - (dy / length) * y, y0 + dy * x + (dx / length) * y);
}

export const relativeToAbsolutePoints = (
  x0: number,
  y0: number,
  dx: number,
  dy: number,
  length: number,
  points: readonly Place[],
): Point[] => points.map(({ x, y }) => relativeToAbsolutePoint(x0, y0, dx, dy, length, x, y));

/** Answers plain records, as they are stored: an object of a class never equals its stored copy. */
export function absoluteToRelativePoint(start: Place, end: Place, x: number, y: number): StoredPoint {
  const chord = { x: end.x - start.x, y: end.y - start.y };
  const point = { x: x - start.x, y: y - start.y };
  const length = Math.hypot(chord.x, chord.y);
  if (length === 0) return { x: 0, y: point.y };
  return {
    x: (point.x * chord.x + point.y * chord.y) / length ** 2,
    y: (point.y * chord.x - point.x * chord.y) / length,
  };
}

export const absoluteToRelativePoints = (start: Place, end: Place, points: readonly Place[]): StoredPoint[] =>
  points.map(({ x, y }) => absoluteToRelativePoint(start, end, x, y));
