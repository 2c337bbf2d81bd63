import type { Point } from '../math/vector';
import { Element } from './element';
import type { Setting } from './settings';

/** What has a width, a height and a corner. */
export abstract class BoxElement extends Element {
  declare readonly width: Setting<number>;
  declare readonly height: Setting<number>;

  size(): { width: number; height: number };
  size(width: number, height?: number): this;
  size(width?: number, height?: number): { width: number; height: number } | this {
    if (width === undefined) return { width: this.width(), height: this.height() };
    this.width(width);
    return height === undefined ? this : this.height(height);
  }

  protected override canRest(): boolean {
    return true;
  }

  protected override drawCoordinates({ x, y }: Point): void {
    this.setAttribute('x', x).setAttribute('y', y);
  }
}
