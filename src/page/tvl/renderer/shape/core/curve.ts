import { Line } from './line';
import { type Place, Point, wayBetween } from './point';
import { Rectangle } from './rectangle';
import { sampleLine } from './sampling';

const LABEL_BUFFER = 30;

/** A line through guide points as a fine list of points, with the lists that follow from it. Built when first asked for. */
export class Curve {
  static readonly CORE_CURVE = 0;
  static readonly LABEL_CURVE = 1;
  static readonly LOWER_CURVE = 2;
  static readonly UPPER_CURVE = 3;
  static readonly LABEL_BUFFER = LABEL_BUFFER;

  /** By the constants above. */
  points: (Point[] | undefined)[] | undefined;
  /** How far along its list each point lies: from 0 to a little over 1. */
  intervals: (number[] | undefined)[] = [];
  curveLengths: number[] = [];
  /** From the line to the label curve; counts until that one is built. */
  labelBuffer = LABEL_BUFFER;
  guidePoints: Place[] | undefined;
  linear: boolean;
  valid = false;
  minXBounds = Number.POSITIVE_INFINITY;
  maxXBounds = Number.NEGATIVE_INFINITY;
  minYBounds = Number.POSITIVE_INFINITY;
  maxYBounds = Number.NEGATIVE_INFINITY;

  constructor(points?: readonly (Place | null | undefined)[] | null, linear = false) {
    this.linear = linear;
    this.takeGuidePoints(points);
  }

  getGuidePoints(): Place[] | undefined {
    return this.guidePoints;
  }

  setLinear(linear: boolean): void {
    if (linear !== this.linear) this.valid = false;
    this.linear = linear;
  }

  isLinear(): boolean {
    return this.linear;
  }

  /** Draws the curve through other points. */
  updateCurve(newPoints?: readonly (Place | null | undefined)[] | null, linear?: boolean): void {
    if (!newPoints) return;
    if (linear !== undefined) this.linear = linear;
    this.takeGuidePoints(newPoints);
    this.valid = false;
  }

  /** Leaves the curve without points when there is no line through its guide points. */
  createCoreCurve(): void {
    const core = this.guidePoints && sampleLine(this.guidePoints, this.linear);
    this.valid = core !== undefined;
    this.points = core && [core, undefined, undefined, undefined];
    this.intervals = [];
    this.curveLengths = [];
    this.minXBounds = this.minYBounds = Number.POSITIVE_INFINITY;
    this.maxXBounds = this.maxYBounds = Number.NEGATIVE_INFINITY;
    if (core) this.addList(core);
  }

  validateCurve(): boolean {
    if (!this.valid) this.createCoreCurve();
    return this.valid;
  }

  getCurvePoints(index: number): Point[] | undefined {
    if (!this.validateCurve()) return undefined;
    if (index === Curve.LABEL_CURVE && !this.points?.[index]) this.createLabelCurve();
    return this.points?.[index];
  }

  getIntervals(index: number): number[] | undefined {
    if (!this.getCurvePoints(index)) return undefined;
    if (!this.intervals[index]) this.populateIntervals(index);
    return this.intervals[index];
  }

  getCurveLength(index: number): number {
    return this.getIntervals(index) ? (this.curveLengths[index] ?? 0) : 0;
  }

  /** Of all points built so far. */
  getBounds(): Rectangle {
    if (!this.validateCurve()) return new Rectangle();
    const { minXBounds: x, minYBounds: y } = this;
    return new Rectangle(x, y, this.maxXBounds - x, this.maxYBounds - y);
  }

  updateBounds(x: number, y: number): void {
    if (x < this.minXBounds) this.minXBounds = x;
    if (x > this.maxXBounds) this.maxXBounds = x;
    if (y < this.minYBounds) this.minYBounds = y;
    if (y > this.maxYBounds) this.maxYBounds = y;
  }

  /** The side of the line that its label stands on. */
  getBaseLabelCurve(): Point[] | undefined {
    return this.getCurvePoints(Curve.CORE_CURVE);
  }

  /** Whether the line leads to the left, so that its label is read from its end. */
  isLabelReversed(): boolean {
    const core = this.getCurvePoints(Curve.CORE_CURVE);
    return (core?.at(-1)?.x ?? 0) < (core?.[0]?.x ?? 0);
  }

  createLabelCurve(): void {
    const base = this.getBaseLabelCurve();
    if (!base || !this.points) return;
    const label = besideLine(this.isLabelReversed() ? base.toReversed() : base, this.labelBuffer);
    this.points[Curve.LABEL_CURVE] = label;
    this.addList(label);
  }

  populateIntervals(index: number): void {
    const points = this.points?.[index] ?? [];
    const ways: number[] = [];
    let length = 0;
    let before: Point | undefined;
    for (const point of points) {
      if (before) length += wayBetween(before, point);
      ways.push(length);
      before = point;
    }
    if (length > 0) for (let i = 0; i < ways.length; i++) ways[i] = (ways[i] ?? 0) / length;
    // Beyond 1, so that the end of the list still lies within its last segment.
    if (ways.length) ways[ways.length - 1] = 1.0001;
    this.intervals[index] = ways;
    this.curveLengths[index] = length;
  }

  /** The place at this part of the list's length, with its direction in `endX` and `endY`; -1 when there is none. */
  getCurveParallel(index: number, fraction: number): Line | -1 {
    const points = this.getCurvePoints(index);
    const intervals = this.getIntervals(index);
    if (!points?.length || !intervals || !(fraction >= 0 && fraction <= 1)) return -1;
    const k = this.getLowerIndexOfSegment(index, fraction);
    const [from, to] = [points[k], points[k + 1]];
    if (!from) return -1;
    if (!to) return new Line(from.x, from.y, 1, 0);
    const [start = 0, end = 1] = [intervals[k], intervals[k + 1]];
    const part = end > start ? (fraction - start) / (end - start) : 0;
    const [dx, dy] = [to.x - from.x, to.y - from.y];
    const way = wayBetween(from, to);
    const [tx, ty] = way > 0 ? [dx / way, dy / way] : [1, 0];
    return new Line(from.x + dx * part, from.y + dy * part, tx, ty);
  }

  /** The last segment that begins before this part of the list's length. */
  getLowerIndexOfSegment(index: number, fraction: number): number {
    const intervals = this.getIntervals(index);
    if (!intervals || fraction <= 0 || intervals.length < 3) return 0;
    if (fraction >= 1) return intervals.length - 2;
    let low = 0;
    let high = intervals.length - 1;
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if ((intervals[middle] ?? 1) < fraction) low = middle;
      else high = middle;
    }
    return low;
  }

  /** Whether the rectangle holds a point of the list. */
  intersectsRect(rect: Rectangle, index: number = Curve.CORE_CURVE): boolean {
    if (!this.getBounds().intersects(rect)) return false;
    const points = this.points?.[index];
    return points !== undefined && points.length > 1 && points.some(({ x, y }) => rect.contains(x, y));
  }

  /** False until something has asked for the label curve. */
  intersectsLabel(rect: Rectangle): boolean {
    return Curve.prototype.intersectsRect.call(this, rect, Curve.LABEL_CURVE);
  }

  /** Takes the list into the bounds. */
  protected addList(points: readonly Point[]): void {
    for (const { x, y } of points) this.updateBounds(x, y);
  }

  protected takeGuidePoints(points: readonly (Place | null | undefined)[] | null | undefined): void {
    const guides = points?.filter((point) => point !== null && point !== undefined);
    this.guidePoints = guides?.length === points?.length ? guides : undefined;
  }
}

/** A line to the left of the given one, seen in its direction: its ends, and a point beside the middle of each segment. */
function besideLine(line: readonly Point[], away: number): Point[] {
  const beside: Point[] = [];
  let from: Point | undefined;
  let offset = { x: 0, y: 0 };
  for (const to of line) {
    if (from) {
      const [dx, dy] = [to.x - from.x, to.y - from.y];
      const way = wayBetween(from, to);
      // Where two points are one, the segment before tells the side.
      if (way > 0) offset = { x: (dy / way) * away, y: (-dx / way) * away };
      if (beside.length === 0) beside.push(new Point(from.x + offset.x, from.y + offset.y));
      beside.push(new Point((from.x + to.x) / 2 + offset.x, (from.y + to.y) / 2 + offset.y));
    }
    from = to;
  }
  if (from) beside.push(new Point(from.x + offset.x, from.y + offset.y));
  return beside;
}
