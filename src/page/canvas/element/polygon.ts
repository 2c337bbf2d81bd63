// In no screen of the program.
import type { Point } from '../math/vector';
import { Element } from './element';
import type { Setting } from './settings';

export class Polygon extends Element {
  declare readonly points: Setting<string>;

  static {
    this.define({
      points: {
        initial: '',
        // The value is not passed on: `drawCoordinates` reads `points()` again, so it must be
        // stored by then.
        write(polygon) {
          if (polygon instanceof Polygon) polygon.drawCoordinates(polygon.drawn);
        },
      },
    });
  }

  override get elementType(): string {
    return 'polygon';
  }

  protected override canRest(): boolean {
    return true;
  }

  protected override drawCoordinates({ x, y }: Point): void {
    // Blanks and commas both separate; even places count across, odd ones down. `0,0 10,5` drawn
    // at (3, 4) becomes `3 4 13 9`.
    const values = this.points().match(/[^\s,]+/g) ?? [];
    this.setAttribute('points', values.map((value, i) => Number(value) + (i % 2 ? y : x)).join(' '));
  }
}
