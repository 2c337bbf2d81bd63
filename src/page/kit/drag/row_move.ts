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
    const { row } = this;
    this.#list = list;
    // Only this keeps focus and caret; it needs both places to be in the page.
    if (row.isConnected && list.isConnected) list.moveBefore(row, next);
    else list.insertBefore(row, next);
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

/** A box along the flow of a list. */
interface Span {
  start: number;
  end: number;
}

const spanOf = (el: Element, flow: Flow): Span => {
  const { top, bottom, left, right } = el.getBoundingClientRect();
  return flow === 'vertical' ? { start: top, end: bottom } : { start: left, end: right };
};

/**
 * Before which row of the list the dragged one belongs. The others are taken as they would stand without it, so that its own
 * place never changes the answer: rows of unequal heights would otherwise jump to and fro.
 */
export function findNext(row: Element, picture: Element, list: Element, flow: Flow): Element | null {
  const own = spanOf(row, flow);
  const shown = spanOf(picture, flow);
  const start = (shown.start + shown.end - (own.end - own.start)) / 2;
  let isAfter = false;
  let gap = 0;
  for (const other of list.children) {
    if (other === row) {
      isAfter = true;
      continue;
    }
    const span = spanOf(other, flow);
    // Hidden rows have no place.
    if (span.start === span.end) continue;
    if (isAfter && !gap) gap = span.start - own.start;
    if (start < (span.start + span.end) / 2 - gap) return other;
  }
  return null;
}

/** The row that is seen after this one. */
export function findFollowing(row: Element, way: 'next' | 'previous' = 'next'): Element | null {
  const follow = (el: Element): Element | null => (way === 'next' ? el.nextElementSibling : el.previousElementSibling);
  let at = follow(row);
  while (at && !at.getClientRects().length) at = follow(at);
  return at;
}
