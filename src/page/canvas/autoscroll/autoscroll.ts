import type { DragSession } from '../../kit/drag/drag';
import { Approach, type Depths, depthsAt, isOnPanel, ontoDrawing, Pace } from '../../kit/drag/edges';

export interface ScrollOptions {
  /** Scrolls the container: a strip of columns, a menu. */
  scrollContainer?: boolean;
  /** Scrolls the list under the pointer. */
  scrollLists?: boolean;
  containerClass?: string;
  listClass?: string;
}

type Drag = Pick<DragSession, 'item' | 'helper' | 'start' | 'point'> &
  Partial<Pick<DragSession, 'placeholder' | 'drop'>>;
type Point = Drag['point'];

/** Of how far something reaches into an edge, so much is scrolled in a frame. */
const share = 0.1;
/** The pointer counts as a field of this size in each direction. */
const band = 100;
const containerInset = 100;
const listInset = 50;
const lookupMs = 100;

/** Scrolls what lies under one drag while it is near an edge: the container by the pointer, a list by the dragged picture. */
export class Autoscroll {
  #container: Element | null = null;
  #list: Element | undefined;
  /** Of the container, and of the list in which the drag has begun: there it may stand in a band without meaning the edge. */
  readonly #approaches = new Map<Element, Approach>();
  #lookedUpAt = -Infinity;
  #startAt = 0;
  readonly #pace = new Pace();
  #isStopped = false;
  /** What comes from beside the container moves it only once it has been over it. */
  #hasEntered = false;
  /** A row, which is always in one of the lists. */
  #isRow = false;

  constructor(private readonly options: ScrollOptions) {}

  start({ item, helper, start, placeholder }: Drag): void {
    const { scrollContainer, containerClass } = this.options;
    if (scrollContainer && containerClass) this.#container = document.querySelector(containerClass);
    // Some lists lie so near to an edge that each drag out of them would scroll.
    const delayMs = item.dataset['autoscrollDelay'] ?? helper.dataset['autoscrollDelay'];
    this.#startAt = performance.now() + (Number(delayMs) || 0);
    if (this.#container) {
      const widths = { x: band + containerInset, y: band };
      this.#approaches.set(this.#container, new Approach(depthsOfPointer(this.#container, start), widths));
      this.#hasEntered = holds(this.#container, start);
      this.#isRow = placeholder !== undefined;
    }
    const list = this.#listAt(start);
    if (list) this.#approaches.set(list, new Approach(depthsOfPicture(list, item), { x: 0, y: listInset }));
  }

  /** Once a frame, also while the pointer rests. */
  step({ helper, point, drop }: Drag, now = performance.now()): void {
    const passed = this.#pace.step(now);
    // The way towards an edge counts from the press on, also while nothing scrolls yet.
    const frames = now < this.#startAt ? 0 : passed;
    if (this.#isStopped) return;
    const container = this.#container;
    const isMeant = container && (this.#hasEntered ||= holds(container, point)) && !isOnPanel(container, point);
    // Whoever goes to what else on the same screen takes the thing means that, not the edge of the container.
    const isTaken = container && drop && !drop.options.refuses && neighbourWith(container, drop.target);
    if (isMeant && !isTaken) this.#scroll(container, depthsOfPointer(container, point), frames);
    const list = this.#findList(this.findPoint(point), now);
    if (list) this.#scroll(list, depthsOfPicture(list, helper), frames);
  }

  /**
   * The scrollbar below a strip belongs to its lists: whoever goes to the edge of the window means their end. Beside the screen a row is at
   * the edge of the strip, which moves on meanwhile: the list that the row was over last may have gone out of sight. What else stands at that
   * side of the screen has it also from those who have gone past it.
   */
  findPoint(point: Point): Point {
    const container = this.#container;
    if (!container) return point;
    const { x, y } = point;
    const { top, bottom } = container.getBoundingClientRect();
    const end = top + container.clientHeight;
    const edge = ontoDrawing(container, point).x;
    const isBeside = edge !== x && this.#isRow && this.#hasEntered;
    const side = ontoDrawing(container.parentElement ?? container, point).x;
    const isAtOther = isBeside && neighbourWith(container, document.elementFromPoint(side, y)) !== undefined;
    const held = isAtOther ? side : edge;
    return { x: isBeside ? held : x, y: end <= y && y < bottom ? end - 1 : y };
  }

  #scroll(el: Element, depths: Depths, frames: number): void {
    const { left, top, right, bottom } = this.#approaches.get(el)?.reach(depths) ?? depths;
    // Above or below it, it goes up or down only.
    const isWithin = depths.top < band && depths.bottom < band;
    scrollBy(el, { x: isWithin ? beyond(left, right) : 0, y: beyond(top, bottom) }, frames);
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

/** What stands beside the container on the same screen and holds an element. */
const neighbourWith = (container: Element, inner: Element | null): Element | undefined =>
  [...(container.parentElement?.children ?? [])].find((el) => el !== container && el.contains(inner));

function scrollBy(el: Element, reach: { x: number; y: number }, frames: number): void {
  if (reach.x) el.scrollLeft += reach.x * share * frames;
  if (reach.y) el.scrollTop += reach.y * share * frames;
}

/** How far it reaches over the end, less how far over the start. */
const beyond = (start: number, end: number): number => Math.max(0, end) - Math.max(0, start);

function depthsOfPointer(container: Element, point: Point): Depths {
  const edges = container.getBoundingClientRect();
  const { left, right } = depthsAt(point, edges, band + containerInset);
  return { ...depthsAt(point, edges, band), left, right };
}

function depthsOfPicture(list: Element, picture: Element): Depths {
  const { top, bottom } = picture.getBoundingClientRect();
  const edge = list.getBoundingClientRect();
  return { left: 0, top: edge.top + listInset - top, right: 0, bottom: bottom - (edge.bottom - listInset) };
}
