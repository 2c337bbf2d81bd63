/*
 * Draws a rectangle whose corner may stand off from its position. Setting `x` or `y` writes no
 * attribute directly but draws the coordinates again from `drawn`, and `drawCoordinates` adds the
 * two before the base class gets them.
 */
import type { Point } from '../math/vector';
import { BoxElement } from './box_element';
import { notNegative, type Setting } from './settings';

export class Rect extends BoxElement {
  /** The corner, counted from the position. */
  declare readonly x: Setting<number>;
  declare readonly y: Setting<number>;

  static {
    const redraw = (rect: unknown): void => {
      if (rect instanceof Rect) rect.drawCoordinates(rect.drawn);
    };
    this.define({
      width: { initial: 0, check: notNegative('Rect', 'width') },
      height: { initial: 0, check: notNegative('Rect', 'height') },
      x: { initial: undefined, write: redraw },
      y: { initial: undefined, write: redraw },
    });
  }

  override get elementType(): string {
    return 'rect';
  }

  borderRadius(): { rx: number; ry: number };
  borderRadius(rx: number, ry?: number): this;
  borderRadius(rx?: number, ry?: number): { rx: number; ry: number } | this {
    const { attributes } = this;
    if (rx === undefined) return { rx: Number(attributes['rx'] ?? 0), ry: Number(attributes['ry'] ?? 0) };
    // `borderRadius(4)` rounds by 4 both ways; an `ry` of 0 also takes the value of `rx`.
    const radii = { rx, ry: ry || rx };
    Object.assign(attributes, radii);
    return this.setAttributes(radii);
  }

  protected override drawCoordinates({ x, y }: Point): void {
    // Both are undefined until set and then count as 0. At (10, 20) with `x(5)` the base class
    // gets (15, 20).
    super.drawCoordinates({ x: x + (this.x() ?? 0), y: y + (this.y() ?? 0) });
  }
}
