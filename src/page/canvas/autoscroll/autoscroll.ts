import type { DragSession } from '../../kit/drag/drag';
import { Approach } from '../../kit/drag/edges';

export interface ScrollOptions {
  /** Scrolls the container: a strip of columns, a menu. */
  scrollContainer?: boolean;
  /** Scrolls the list under the pointer. */
  scrollLists?: boolean;
  containerClass?: string;
  listClass?: string;
}

type Drag = Pick<DragSession, 'item' | 'helper' | 'point'>;
type Point = Drag['point'];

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
  /** By what is scrolled: only where the drag has begun it may stand in a band without meaning the edge. */
  readonly #approaches = new Map<Element, { x: Approach; y: Approach }>();
  #lookedUpAt = -Infinity;
  #startAt = 0;
  #lastAt: number | undefined;
  #isStopped = false;

  constructor(private readonly options: ScrollOptions) {}

  start({ item, helper, point }: Drag): void {
    const { scrollContainer, containerClass } = this.options;
    if (scrollContainer && containerClass) this.#container = document.querySelector(containerClass);
    // Some lists lie so near to an edge that each drag out of them would scroll.
    const delayMs = item.dataset['autoscrollDelay'] ?? helper.dataset['autoscrollDelay'];
    this.#startAt = performance.now() + (Number(delayMs) || 0);
    const begin = (el: Element, { x, y }: Point): void =>
      void this.#approaches.set(el, { x: new Approach(x), y: new Approach(y) });
    if (this.#container && holds(this.#container, point))
      begin(this.#container, reachOfPointer(this.#container, point));
    const list = this.#listAt(point);
    if (list) begin(list, { x: 0, y: reachOfPicture(list, item) });
  }

  /** Once a frame, also while the pointer rests. */
  step({ helper, point }: Drag, now = performance.now()): void {
    const ticks = Math.min(mostTicks, (now - (this.#lastAt ?? now - tickMs)) / tickMs);
    this.#lastAt = now;
    if (this.#isStopped || now < this.#startAt) return;
    if (this.#container) this.#scroll(this.#container, reachOfPointer(this.#container, point), ticks);
    const list = this.#findList(point, now);
    if (list) this.#scroll(list, { x: 0, y: reachOfPicture(list, helper) }, ticks);
  }

  #scroll(el: Element, { x, y }: Point, ticks: number): void {
    const approach = this.#approaches.get(el);
    scrollBy(el, approach ? { x: approach.x.reach(x), y: approach.y.reach(y) } : { x, y }, ticks);
  }

  stop(): void {
    this.#isStopped = true;
  }

  #findList(point: Point, now: number): Element | undefined {
    if (now - this.#lookedUpAt < lookupMs) return this.#list;
    this.#lookedUpAt = now;
    this.#list = this.#listAt(point);
    return this.#list;
  }

  #listAt(point: Point): Element | undefined {
    const { scrollLists, listClass } = this.options;
    return scrollLists && listClass
      ? [...document.querySelectorAll(listClass)].find((el) => holds(el, point))
      : undefined;
  }
}

function holds(el: Element, { x, y }: Point): boolean {
  const { left, right, top, bottom } = el.getBoundingClientRect();
  return left < x && x < right && top < y && y < bottom;
}

function scrollBy(el: Element, reach: { x: number; y: number }, ticks: number): void {
  if (reach.x) el.scrollLeft += reach.x * share * ticks;
  if (reach.y) el.scrollTop += reach.y * share * ticks;
}

/** How far it reaches over the end, less how far over the start. */
const beyond = (start: number, end: number): number => Math.max(0, end) - Math.max(0, start);

function reachOfPointer(container: Element, { x, y }: Point): { x: number; y: number } {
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
