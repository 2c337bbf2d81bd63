// In no screen of the program.
import { Element } from './element';
import type { Setting } from './settings';

/** One line, or another part, of a text. */
export class TSpan extends Element {
  declare readonly text: Setting<string>;
  declare readonly dx: Setting<number>;
  declare readonly dy: Setting<number>;
  declare readonly x: Setting<number>;
  declare readonly y: Setting<number>;

  static {
    this.define({
      text: { initial: '', write: (span, text) => void (span.el.textContent = String(text)) },
      dx: { initial: 0 },
      dy: { initial: 0 },
      x: { initial: 0 },
      y: { initial: 0 },
    });
  }

  override get elementType(): string {
    return 'tspan';
  }

  /** Its text says where it stands. */
  override setOrigin(): void {
    // Nothing to move.
  }
}
