import { putBefore } from '../put_before';

/** A row that is moved by hand or by keys, and where it came from. */
export class RowMove {
  readonly #previous: Element | null;
  readonly #next: Element | null;
  #list: HTMLElement;
  #isUndone = false;

  constructor(
    readonly row: HTMLElement,
    readonly home: HTMLElement,
  ) {
    this.#previous = row.previousElementSibling;
    this.#next = row.nextElementSibling;
    this.#list = home;
  }

  /** The list in which it was shown last. */
  get list(): HTMLElement {
    return this.#list;
  }

  get isUndone(): boolean {
    return this.#isUndone;
  }

  /** Others may have added or removed a row beside it meanwhile: then one of its neighbours is still the same. */
  get isMoved(): boolean {
    const { previousElementSibling: previous, nextElementSibling: next } = this.row;
    return this.#list !== this.home || (previous !== this.#previous && next !== this.#next);
  }

  put(list: HTMLElement, next: Element | null): void {
    this.#list = list;
    putBefore(list, this.row, next);
  }

  /** Takes the move back for good. */
  undo(): void {
    this.goHome();
    this.#isUndone = true;
  }

  goHome(): void {
    const { row, home } = this;
    // Whoever took it out of its list wanted it gone.
    if (!row.parentNode || !this.isMoved) return;
    if (this.#next?.parentNode === home) this.put(home, this.#next);
    else if (this.#previous?.parentNode === home) this.put(home, this.#previous.nextElementSibling);
    else this.put(home, null);
  }

  /** The row, or the one that its new list has drawn for the same thing. */
  findRow(): HTMLElement | undefined {
    const { row } = this;
    const { id } = row.dataset;
    if (row.isConnected || id === undefined) return row;
    return this.#list.querySelector<HTMLElement>(`:scope > [data-id="${CSS.escape(id)}"]`) ?? undefined;
  }
}

export type Flow = 'vertical' | 'horizontal';

/** Where an element begins and ends along the flow of its list. */
const spanOf = (el: Element, flow: Flow): { start: number; end: number; middle: number } => {
  const { top, bottom, left, right } = el.getBoundingClientRect();
  const [start, end] = flow === 'vertical' ? [top, bottom] : [left, right];
  return { start, end, middle: (start + end) / 2 };
};

/**
 * Before which row of the list the dragged one belongs. The others are taken as they would stand without it, so that its own
 * place never changes the answer: rows of unequal heights would otherwise jump to and fro. Looks outwards from where the row is,
 * since measuring hundreds of rows in each frame takes too long.
 */
export function findNext(row: Element, picture: Element, list: Element, flow: Flow): Element | null {
  const own = spanOf(row, flow);
  const start = spanOf(picture, flow).middle - (own.end - own.start) / 2;
  const isInside = row.parentElement === list;
  let next = isInside ? findBeside(row) : findShown(list.firstElementChild);
  const gap = isInside && next ? spanOf(next, flow).start - own.start : 0;
  while (next && start >= spanOf(next, flow).middle - gap) next = findBeside(next);
  let previous = isInside ? findBeside(row, 'previous') : null;
  while (previous && start < spanOf(previous, flow).middle) {
    next = previous;
    previous = findBeside(previous, 'previous');
  }
  return next;
}

export type Side = 'next' | 'previous';
const siblingOf = (el: Element, side: Side): Element | null =>
  side === 'next' ? el.nextElementSibling : el.previousElementSibling;

/** The nearest thing on that side that is still there: others may have taken away the one that the page shows beside the row. */
export function findNeighbour<T>(row: Element, side: Side, find: (row: Element) => T | undefined): T | undefined {
  for (let at = siblingOf(row, side); at; at = siblingOf(at, side)) {
    const found = find(at);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** The row that is seen beside this one; hidden rows have no place. */
export const findBeside = (row: Element, side: Side = 'next'): Element | null => findShown(siblingOf(row, side), side);

function findShown(el: Element | null, side: Side = 'next'): Element | null {
  let at = el;
  while (at && !at.getClientRects().length) at = siblingOf(at, side);
  return at;
}
