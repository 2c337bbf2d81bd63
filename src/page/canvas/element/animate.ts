// In no screen of the program.
import { Element } from './element';
import type { Setting } from './settings';

/** Changes an attribute of its parent over time. */
export class Animate extends Element {
  declare readonly attributeName: Setting<string | null>;
  declare readonly attributeType: Setting<string | null>;
  declare readonly fromAttribute: Setting<string | null>;
  declare readonly toAttribute: Setting<string | null>;
  declare readonly begin: Setting<string | null>;
  declare readonly dur: Setting<string | null>;
  declare readonly repeatCount: Setting<string | number | null>;

  static {
    this.define({
      attributeName: { initial: null },
      attributeType: { initial: null },
      fromAttribute: { attribute: 'from', initial: null },
      toAttribute: { attribute: 'to', initial: null },
      begin: { initial: null },
      dur: { initial: null },
      repeatCount: { initial: null },
    });
  }

  override get elementType(): string {
    return 'animate';
  }

  /** It is drawn nowhere. */
  override setOrigin(): void {
    // Has no place.
  }
}
