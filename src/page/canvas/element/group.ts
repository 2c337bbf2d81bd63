import { Element } from './element';
import { noteMove } from './rest';

/** A larger group keeps its `transform` at rest: there are few of them, and much would have to be written. */
const mostWritten = 100;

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
    if (this.el.getElementsByTagName('*').length > mostWritten) return;
    this.#isMoving = false;
    this.transform();
  }
}
