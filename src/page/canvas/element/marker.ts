// In no screen of the program.
import type { Point } from '../math/vector';
import { Element } from './element';
import { notNegative, type Setting } from './settings';

/** What stands at the ends of a line. */
export class Marker extends Element {
  declare readonly markerWidth: Setting<number | null>;
  declare readonly markerHeight: Setting<number | null>;
  declare readonly refX: Setting<number | null>;
  declare readonly refY: Setting<number | null>;
  declare readonly orient: Setting<string | null>;
  declare readonly markerUnits: Setting<string | null>;

  static {
    const size = (name: string) => ({ initial: null, check: notNegative('Marker', name) });
    this.define({
      markerWidth: size('markerWidth'),
      markerHeight: size('markerHeight'),
      refX: size('refX'),
      refY: size('refY'),
      orient: { initial: null },
      markerUnits: { initial: null },
    });
  }

  constructor(id: string) {
    super();
    if (!id) throw new Error('marker must have an id');
    this.id(id);
  }

  override get elementType(): string {
    return 'marker';
  }

  getId(): string | null {
    return this.id();
  }

  updateId(id: string): this {
    return this.id(id);
  }

  /** It has coordinates of its own, wherever its line stands. */
  override setOrigin(): void {
    // Stays at (0, 0).
  }

  protected override getChildOrigin(): Point {
    return { x: 0, y: 0 };
  }
}
