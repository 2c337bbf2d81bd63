import type { DragSession } from '../../kit/drag/drag';

export interface ScrollOptions {
  /** Scrolls the container: a strip of columns, a menu. */
  scrollContainer?: boolean;
  /** Scrolls the list under the pointer. */
  scrollLists?: boolean;
  containerClass?: string;
  listClass?: string;
}

type Drag = Pick<DragSession, 'item' | 'helper' | 'point'>;

/** So much of how far something reaches into an edge is scrolled in each of these times. */
const share = 0.1;
const tickMs = 16;
/** After a pause the view must not jump. */
const mostTicks = 3;
/** The pointer counts as a field of this size in each direction. */
const band = 100;
const containerInset = 100;
const listInset = 50;
const lookupMs = 100;

/** Scrolls what lies under one drag while it is near an edge: the container by the pointer, a list by the dragged picture. */
export class Autoscroll {
  #container: Element | null = null;
  #list: Element | undefined;
  #lookedUpAt = -Infinity;
  #startAt = 0;
  #lastAt: number | undefined;
  #isStopped = false;

  constructor(private readonly options: ScrollOptions) {}

  start({ item, helper }: Drag): void {
    const { scrollContainer, containerClass } = this.options;
    if (scrollContainer && containerClass) this.#container = document.querySelector(containerClass);
    // Some lists lie so near to an edge that each drag out of them would scroll.
    const delayMs = item.dataset['autoscrollDelay'] ?? helper.dataset['autoscrollDelay'];
    this.#startAt = performance.now() + (Number(delayMs) || 0);
  }

  /** Once a frame, also while the pointer rests. */
  step({ helper, point }: Drag, now = performance.now()): void {
    const ticks = Math.min(mostTicks, (now - (this.#lastAt ?? now - tickMs)) / tickMs);
    this.#lastAt = now;
    if (this.#isStopped || now < this.#startAt) return;
    if (this.#container) scrollBy(this.#container, reachOfPointer(this.#container, point), ticks);
    const list = this.#findList(point, now);
    if (list) scrollBy(list, { x: 0, y: reachOfPicture(list, helper) }, ticks);
  }

  stop(): void {
    this.#isStopped = true;
  }

  #findList({ x, y }: Drag['point'], now: number): Element | undefined {
    const { scrollLists, listClass } = this.options;
    if (!scrollLists || !listClass || now - this.#lookedUpAt < lookupMs) return this.#list;
    this.#lookedUpAt = now;
    this.#list = [...document.querySelectorAll(listClass)].find((el) => {
      const { left, right, top, bottom } = el.getBoundingClientRect();
      return left < x && x < right && top < y && y < bottom;
    });
    return this.#list;
  }
}

function scrollBy(el: Element, reach: { x: number; y: number }, ticks: number): void {
  if (reach.x) el.scrollLeft += reach.x * share * ticks;
  if (reach.y) el.scrollTop += reach.y * share * ticks;
}

/** How far it reaches over the end, less how far over the start. */
const beyond = (start: number, end: number): number => Math.max(0, end) - Math.max(0, start);

function reachOfPointer(container: Element, { x, y }: Drag['point']): { x: number; y: number } {
  const { left, right, top, bottom } = container.getBoundingClientRect();
  const [above, below] = [top - (y - band), y + band - bottom];
  const isBeside = above < band && below < band;
  const sideways = beyond(left + containerInset - (x - band), x + band - (right - containerInset));
  return { x: isBeside ? sideways : 0, y: beyond(above, below) };
}

function reachOfPicture(list: Element, picture: Element): number {
  const { top, bottom } = picture.getBoundingClientRect();
  const edge = list.getBoundingClientRect();
  return beyond(edge.top + listInset - top, bottom - (edge.bottom - listInset));
}
