import { render, type TemplateResult } from 'lit-html';
import { putBefore } from './put_before';

/**
 * A list of `li` elements, one for each key, each drawn by itself. Rows may be moved by hand: the next `show` puts them in
 * order, leaves the dragged one to the hand, and takes neither focus nor caret out of a row.
 */
export class RowList<T> {
  readonly el = document.createElement('ul');
  readonly #rows = new Map<string, HTMLLIElement>();

  constructor(
    private readonly keyOf: (item: T) => string,
    private readonly template: (item: T) => TemplateResult,
    /** Sets classes and attributes of the row itself; those of a drag must stay. */
    private readonly dress?: (row: HTMLLIElement, item: T) => void,
  ) {}

  show(items: readonly T[], isChanged: (item: T) => boolean = () => true): void {
    const gone = new Map(this.#rows);
    let next: Element | null = null;
    for (const item of items.toReversed()) {
      const key = this.keyOf(item);
      const held = this.#rows.get(key);
      const row = held ?? document.createElement('li');
      if (!gone.delete(key)) {
        row.dataset['id'] = key;
        this.#rows.set(key, row);
      }
      if (!held || isChanged(item)) {
        render(this.template(item), row);
        this.dress?.(row, item);
      }
      if (isDragged(row)) continue;
      const between = following(row);
      if (row.parentNode !== this.el) putBefore(this.el, row, next);
      // A single stranger in between is the one that moved: a long list keeps all its other rows where they are.
      else if (between && between !== next && following(between) === next)
        putBefore(this.el, between, this.el.firstChild);
      else if (between !== next) putBefore(this.el, row, next);
      next = row;
    }
    for (const [key, row] of gone) {
      row.remove();
      this.#rows.delete(key);
    }
  }

  /** For a list that goes for good: a row that was dragged into another one goes with it. */
  takeStrays(): void {
    for (const row of this.#rows.values()) if (row.parentNode !== this.el) row.remove();
  }
}
const isDragged = (row: Element | null): boolean => row?.classList.contains('dragged') ?? false;
const following = ({ nextElementSibling: next }: Element): Element | null =>
  isDragged(next) ? (next?.nextElementSibling ?? null) : next;
