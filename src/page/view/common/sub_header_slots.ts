import type { SubView, View } from '../../base/halvoran/view';

/**
 * Places in a sub-header that the mode on screen fills with its own tools. Each empties itself when the view that filled it goes,
 * so that no tool outlives its mode.
 */
export class SubHeaderSlots {
  readonly #fillings = new Map<string, object>();

  constructor(private readonly el: HTMLElement) {}

  /** `name` is the id of an element of the sub-header. Answers how to empty it earlier. */
  fill(name: string, content: SubView, owner: Pick<View, 'own'>): () => void {
    const place = this.el.querySelector<HTMLElement>(`#${CSS.escape(name)}`);
    if (!place) throw new Error(`The sub-header has no place named ${name}`);
    const filling = {};
    this.#fillings.set(name, filling);
    place.replaceChildren(content.el);
    place.hidden = false;
    return owner.own(() => {
      // It may have been filled anew since.
      if (this.#fillings.get(name) !== filling) return;
      this.#fillings.delete(name);
      place.replaceChildren();
      place.hidden = true;
    });
  }
}
