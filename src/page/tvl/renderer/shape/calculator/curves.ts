import { Curve } from '../core/curve';
import { type Place, Point } from '../core/point';
import { Spline } from '../core/spline';
import { TaperedCurve } from '../core/tapered_curve';

type Controls = readonly (Place | null | undefined)[] | null | undefined;

const mostDecorations = 5_000;

/** With two different widths the line grows thinner, until it has only this length left. */
export const createCurve = (
  controls: readonly Place[],
  [startWidth, endWidth]: readonly [number, number],
  linear: boolean,
  thin?: number,
): Curve =>
  startWidth === endWidth
    ? new Curve([...controls], linear)
    : new TaperedCurve([...controls], startWidth, endWidth, linear, thin);

/** A smooth line through the points; the points themselves when there is no line through them. */
export function createPlainCurve(controls: Controls): Curve | Place[] {
  const points = present(controls);
  if (!points.length) return [];
  const curve = new Curve(controls);
  return curve.validateCurve() ? curve : points;
}

/** Eight points of a smooth line through the given ones, quickly; none when there is no such line. */
export function createBasicCurve(controls: Controls): Point[] | undefined {
  const points = present(controls);
  const last = points.at(-1);
  if (!last || points.length !== controls?.length) return undefined;
  const spline = new Spline(points);
  const [xs, ys] = [spline.getSplineX(), spline.getSplineY()];
  if (!xs || !ys || !spline.checkValues() || !(spline.getLength() >= 1)) return undefined;
  const samples = [0, 0.15, 0.3, 0.45, 0.6, 0.75, 0.9].map((t) => new Point(xs.getFastValue(t), ys.getFastValue(t)));
  return [...samples, new Point(last.x, last.y)];
}

/** A wave of points, `frequency` apart along a line through the given ones and `amplitude` beside it. */
export function createDecoratedCurve(controls: Controls, frequency: number, amplitude: number): Place[] {
  const points = present(controls);
  if (!points.length) return [];
  const curve = new Curve(controls);
  return curve.validateCurve() ? decorateCurve(curve, frequency, amplitude) : points;
}

function decorateCurve(curve: Curve, frequency: number, amplitude: number): Point[] {
  const core = curve.getCurvePoints(Curve.CORE_CURVE) ?? [];
  const length = curve.getCurveLength(Curve.CORE_CURVE);
  if (!(frequency > 0)) return core;
  const step = Math.max(frequency, length / mostDecorations);
  const points: Point[] = [];
  for (let i = 0; i * step < length; i++) {
    const place = curve.getCurveParallel(Curve.CORE_CURVE, (i * step) / length);
    if (place === -1) continue;
    const side = i % 2 ? amplitude : -amplitude;
    points.push(new Point(place.x + side * place.endY, place.y - side * place.endX));
  }
  return [...points, ...core.slice(-1)];
}

const present = (controls: Controls): Place[] =>
  (controls ?? []).filter((point) => point !== null && point !== undefined);
