// In no screen of the program.
import { Element } from './element';
import type { Setting } from './settings';

/** Lets a text run along a path. */
export class TextPath extends Element {
  declare readonly href: Setting<string>;

  static {
    this.define({
      href: {
        initial: '',
        write: (path, link) => path.el.setAttributeNS('http://www.w3.org/1999/xlink', 'xlink:href', String(link)),
      },
    });
  }

  override get elementType(): string {
    return 'textPath';
  }

  /** The path says where it stands. */
  override setOrigin(): void {
    // Nothing to move.
  }
}
