/*
 * Makes an svg node that stands in the page by CSS `left` and `top` instead of by coordinates.
 * `position`, `top` and `left` share one corner, which is changed together with the styles, and
 * `getTransform` brings it back into the matrix.
 */
import { Matrix } from '../math/matrix';
import { type Point, Vector } from '../math/vector';
import { Element } from './element';
import type { Setting } from './settings';

type Length = number | string;

/** A drawing of its own, placed in the page by CSS. */
export class SVG extends Element {
  declare readonly width: Setting<Length>;
  declare readonly height: Setting<Length>;
  readonly #corner = new Vector();

  static {
    this.define({ width: { initial: 100 }, height: { initial: 100 } });
  }

  constructor() {
    super();
    this.setStyle('position', 'absolute');
  }

  override get elementType(): string {
    return 'svg';
  }

  override position(): Vector;
  override position(x: number, y: number): this;
  override position(x?: number, y?: number): Vector | this {
    // One coordinate alone only asks. The answer is the corner itself, not a copy: changing it
    // would move the matrix but not the styles.
    if (x === undefined || y === undefined) return this.#corner;
    this.#corner.setX(x).setY(y);
    return this.setStyle('left', `${x}px`).setStyle('top', `${y}px`);
  }

  top(): number;
  top(y: number): this;
  top(y?: number): number | this {
    // With the corner at (10, 20), `top(50)` becomes `position(10, 50)`, so that styles and corner
    // stay in step.
    return y === undefined ? this.#corner.y : this.position(this.#corner.x, y);
  }

  left(): number;
  left(x: number): this;
  left(x?: number): number | this {
    return x === undefined ? this.#corner.x : this.position(x, this.#corner.y);
  }

  size(): { width: Length; height: Length };
  size(width: Length, height: Length): this;
  size(width?: Length, height?: Length): { width: Length; height: Length } | this {
    // Sets both or nothing: `size(200)` just answers the current size.
    if (width === undefined || height === undefined) return { width: this.width(), height: this.height() };
    return this.width(width).height(height);
  }

  override getTransform(): Matrix {
    // The styles know the corner but the element's own transform does not get it from them, so it
    // is put in front here.
    return new Matrix().translate(this.#corner.x, this.#corner.y).multiply(super.getTransform());
  }

  /** What it holds counts from its corner. */
  protected override getChildOrigin(): Point {
    return { x: 0, y: 0 };
  }
}
