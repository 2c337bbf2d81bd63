import { Curve } from './curve';
import { type Place, Point, wayBetween } from './point';
import type { Rectangle } from './rectangle';

/** A line that grows thinner: with two different widths it has a lower and an upper edge. */
export class TaperedCurve extends Curve {
  constructor(
    points: readonly (Place | null | undefined)[] | null | undefined,
    public startWidth: number,
    public endWidth: number,
    linear = false,
    /** The length of its outer part that is as thin as its end. */
    private readonly thin = 0,
  ) {
    super(points, linear);
  }

  setWidths(startWidth: number, endWidth: number): void {
    if (startWidth === this.startWidth && endWidth === this.endWidth) return;
    this.startWidth = startWidth;
    this.endWidth = endWidth;
    this.valid = false;
  }

  override createCoreCurve(): void {
    super.createCoreCurve();
    const core = this.points?.[Curve.CORE_CURVE];
    if (!core || !this.points || !this.#isTapered()) return;
    const { lower, upper } = this.#edgesOf(core);
    this.points[Curve.LOWER_CURVE] = lower;
    this.points[Curve.UPPER_CURVE] = upper;
    this.addList(lower);
    this.addList(upper);
  }

  /** The edge that is above the line on the screen. */
  override getBaseLabelCurve(): Point[] | undefined {
    const core = this.getCurvePoints(Curve.CORE_CURVE);
    if (!core || !this.#isTapered()) return core;
    const isRightward = (core.at(-1)?.x ?? 0) > (core[0]?.x ?? 0);
    return this.points?.[isRightward ? Curve.LOWER_CURVE : Curve.UPPER_CURVE];
  }

  /** Whether the rectangle touches the body between the edges. */
  override intersectsRect(rect: Rectangle): boolean {
    if (!this.#isTapered()) return super.intersectsRect(rect);
    if (!this.getBounds().intersects(rect)) return false;
    const upper = this.points?.[Curve.UPPER_CURVE] ?? [];
    const lower = this.points?.[Curve.LOWER_CURVE] ?? [];
    const right = rect.x + rect.width;
    const bottom = rect.y + rect.height;
    for (let i = 1; i < upper.length; i++) {
      const [a, b, c, d] = [upper[i], upper[i - 1], lower[i], lower[i - 1]];
      if (
        a &&
        b &&
        c &&
        d &&
        Math.min(a.x, b.x, c.x, d.x) <= right &&
        Math.max(a.x, b.x, c.x, d.x) >= rect.x &&
        Math.min(a.y, b.y, c.y, d.y) <= bottom &&
        Math.max(a.y, b.y, c.y, d.y) >= rect.y
      )
        return true;
    }
    return false;
  }

  #isTapered(): boolean {
    return this.startWidth !== this.endWidth;
  }

  /** The lower edge lies to the left of the line's direction, the upper one to its right. */
  #edgesOf(core: readonly Point[]): { lower: Point[]; upper: Point[] } {
    const intervals = this.getIntervals(Curve.CORE_CURVE) ?? [];
    const part = 1 - this.thin / (this.getCurveLength(Curve.CORE_CURVE) || 1);
    const lower: Point[] = [];
    const upper: Point[] = [];
    for (let i = 0; i < core.length; i++) {
      const point = core[i];
      if (!point) continue;
      const before = core[i - 1] ?? point;
      const after = core[i + 1] ?? point;
      // Thins out quickly at first and evenly later, as a twig does.
      const rest = Math.max(0, 1 - (intervals[i] ?? 0) / part);
      const width = this.endWidth + (this.startWidth - this.endWidth) * rest * Math.sqrt(rest);
      const half = width / 2 / (wayBetween(before, after) || 1);
      const x = (after.y - before.y) * half;
      const y = (before.x - after.x) * half;
      lower.push(new Point(point.x + x, point.y + y));
      upper.push(new Point(point.x - x, point.y - y));
    }
    return { lower, upper };
  }
}
