// In no screen of the program.
import { Element } from './element';

/** Holds what others refer to. */
export class Defs extends Element {
  override get elementType(): string {
    return 'defs';
  }

  /** What lies here is drawn by elements beside it, in their coordinates. */
  protected override isBound(): boolean {
    return true;
  }
}
