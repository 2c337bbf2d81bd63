/*
 * Splits a line into two curves over one shared parameter, one for x and one for y. The
 * constructor hands the coordinates to init, which measures the way and builds both; the getters
 * then just ask them. Until init succeeds, points and slopes are NaN and checkValues is false.
 */
import { type Place, Point } from './point';
import { Spline1D } from './spline1d';

/** A smooth line through points; t runs from 0 at the first to 1 at the last by the straight ways between them. */
export class Spline {
  /** One for each point. */
  t: number[] = [];
  splineX: Spline1D | undefined;
  splineY: Spline1D | undefined;
  /** Of all straight ways together. */
  length = 0;

  constructor(points?: readonly Place[]) {
    if (!points) return;
    this.init(
      points.map(({ x }) => x),
      points.map(({ y }) => y),
    );
  }

  init(xs: readonly number[], ys: readonly number[]): void {
    // Returns before anything is assigned, so a refused call keeps the earlier curve.
    if (xs.length !== ys.length || xs.length < 2) return;
    const t = [0];
    let length = 0;
    for (let i = 1; i < xs.length; i++) {
      const dx = (xs[i] ?? 0) - (xs[i - 1] ?? 0);
      const dy = (ys[i] ?? 0) - (ys[i - 1] ?? 0);
      const way = Math.sqrt(dx * dx + dy * dy);
      if (!Number.isNaN(way)) length += way;
      t.push(length);
    }
    // Straight ways of 30 and 10 give t = 0, 0.75, 1. Repeated points give equal knots, which
    // Spline1D refuses, except that two points in one place still get 0 and 1 with length 0.
    for (let i = 1; i < t.length - 1; i++) t[i] = (t[i] ?? 0) / length;
    t[t.length - 1] = 1;
    this.t = t;
    this.length = length;
    this.splineX = new Spline1D(this.t, xs);
    this.splineY = new Spline1D(this.t, ys);
  }

  getPoint(t: number): Point {
    return new Point(this.splineX?.getValue(t) ?? Number.NaN, this.splineY?.getValue(t) ?? Number.NaN);
  }

  getDx(t: number): number {
    return this.splineX?.getDx(t) ?? Number.NaN;
  }

  getDy(t: number): number {
    return this.splineY?.getDx(t) ?? Number.NaN;
  }

  checkValues(): boolean {
    return this.splineX?.checkValues() === true && this.splineY?.checkValues() === true;
  }

  getSplineX(): Spline1D | undefined {
    return this.splineX;
  }

  getSplineY(): Spline1D | undefined {
    return this.splineY;
  }

  getLength(): number {
    return this.length;
  }
}
