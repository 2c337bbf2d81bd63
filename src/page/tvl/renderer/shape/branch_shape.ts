import { Curve } from './core/curve';
import type { Line } from './core/line';
import { Rectangle } from './core/rectangle';
import type { Place } from './core/point';

/** The icons of a branch and whoever else needs one place on it find it here, this part of the way from its start. */
const centrePart = 0.65;

/** How one line of a map is drawn, labelled and hit. */
export class BranchShape {
  /** The line is drawn as a filled outline that grows thinner. */
  tapered = false;
  /** What is drawn. */
  branchPath: Place[] | undefined;
  /** Where the label's text runs; empty without one. */
  labelPath: Place[] | undefined;
  labelLength: number | undefined;
  /** Where "..." stands after a label that is cut short. */
  labelOverflowPath: Place[] | undefined;
  /** Start, bends and end. */
  guidePoints: Place[] | undefined;
  curve: Curve | undefined;
  labelBounds: Rectangle | undefined;
  /** The picture on the branch before it is turned. */
  imageBounds: Rectangle | undefined;
  /** What the picture covers as it stands. */
  imageHitBounds: Rectangle | undefined;
  /** The four corners and the turning handle of the picture, set by whoever draws them. */
  imageControls: Place[] | undefined;

  isTapered(): boolean {
    return this.tapered;
  }

  setTapered(tapered: boolean): void {
    this.tapered = tapered;
  }

  getBranchPath(): Place[] | undefined {
    return this.branchPath;
  }

  setBranchPath(path: Place[]): void {
    this.branchPath = path;
  }

  getLabelPath(): Place[] | undefined {
    return this.labelPath;
  }

  setLabelPath(path: Place[]): void {
    this.labelPath = path;
  }

  getGuidePoints(): Place[] | undefined {
    return this.guidePoints;
  }

  setGuidePoints(points: Place[]): void {
    this.guidePoints = points;
  }

  getBranchCurve(): Curve | undefined {
    return this.curve;
  }

  /** A curve that could not be built may come as its bare guide points, which are no curve. */
  setBranchCurve(curve: Curve | readonly Place[] | undefined): void {
    this.curve = curve instanceof Curve ? curve : undefined;
  }

  getLabelBounds(): Rectangle | undefined {
    return this.labelBounds;
  }

  setLabelBounds(bounds: Rectangle | undefined): void {
    this.labelBounds = bounds;
  }

  getImageBounds(): Rectangle | undefined {
    return this.imageBounds;
  }

  setImageBounds(bounds: Rectangle | undefined): void {
    this.imageBounds = bounds;
  }

  getImageHitBounds(): Rectangle | undefined {
    return this.imageHitBounds;
  }

  setImageHitBounds(bounds: Rectangle | undefined): void {
    this.imageHitBounds = bounds;
  }

  getCurveLength(): number {
    return this.curve?.getCurveLength(Curve.CORE_CURVE) ?? 0;
  }

  getStart(): Place | undefined {
    return this.guidePoints?.[0];
  }

  getEnd(): Place | undefined {
    return this.guidePoints?.at(-1);
  }

  getCenter(): Place | undefined {
    return this.#at(centrePart)?.getPoint() ?? this.getEnd();
  }

  /** The place so far back from the end of the line, and `dy` to its left. */
  getPointAtLength(dist: number, dy: number): Place | undefined {
    const length = this.getCurveLength();
    const place = length > 0 ? this.#at((length - Math.min(length, dist)) / length) : undefined;
    return place && { x: place.x + dy * place.endY, y: place.y - dy * place.endX };
  }

  pointIntersectsPath(x: number, y: number, buffer = 10): boolean {
    return this.curve?.intersectsRect(new Rectangle(x - buffer, y - buffer, 2 * buffer, 2 * buffer)) ?? false;
  }

  #at(part: number): Line | undefined {
    const place = this.curve?.getCurveParallel(Curve.CORE_CURVE, part);
    return place === -1 ? undefined : place;
  }
}
