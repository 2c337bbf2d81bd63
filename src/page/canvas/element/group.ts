import { Element } from './element';
import { noteMove } from './rest';

/** Things that are moved together. */
export class Group extends Element {
  #isMoving = false;

  /** Nothing has been seen of it as long as it stands in no page: then its shapes are drawn at their place at once. */
  protected override noteMove(): void {
    if (!this.el.isConnected || !this.hasChildren) return;
    this.#isMoving = true;
    noteMove(this);
  }

  protected override canRest(): boolean {
    return !this.#isMoving;
  }

  rest(): void {
    this.#isMoving = false;
    this.transform();
  }
}
