// In no screen of the program.
import type { Point } from '../math/vector';
import { Element } from './element';
import type { Setting } from './settings';
import { shiftPath } from './shift_path';

export class Path extends Element {
  declare readonly path: Setting<string>;
  /**
   * True from the start, since data without commands shift to an empty text, not to undefined.
   */
  #canShift = true;

  static {
    this.define({
      path: {
        initial: '',
        write(path, data) {
          if (path instanceof Path) path.#draw(String(data));
        },
      },
    });
  }

  override get elementType(): string {
    return 'path';
  }

  #draw(data: string): void {
    // Relative data such as `m0 0 5 5` can't be shifted. The flag has to change before
    // `transform()` is called, as `canRest` answers from it.
    const canShift = shiftPath(data, this.drawn) !== undefined;
    if (canShift !== this.#canShift) {
      this.#canShift = canShift;
      this.transform();
    }
    this.drawCoordinates(this.drawn);
  }

  protected override canRest(): boolean {
    return this.#canShift;
  }

  protected override drawCoordinates(by: Point): void {
    const data = this.path();
    // `M1 2` moved by (10, 5) becomes `M11 7`. Without an offset, or when they can't be shifted,
    // the data are written as they were given.
    this.setAttribute('d', by.x || by.y ? (shiftPath(data, by) ?? data) : data);
  }
}
