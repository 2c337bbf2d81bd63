// In no screen of the program.
import { Element } from './element';
import type { Setting } from './settings';

/** The hint that the browser shows for its parent. */
export class Tooltip extends Element {
  declare readonly text: Setting<string>;

  static {
    this.define({ text: { initial: '', write: (title, text) => void (title.el.textContent = String(text)) } });
  }

  override get elementType(): string {
    return 'title';
  }

  override setOrigin(): void {
    // Has no place.
  }
}
