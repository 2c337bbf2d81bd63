import { View } from '../../base/halvoran/view';
import { hasOpenDialogs } from '../../base/overlay/modal';
import type { EntityStore } from '../../collection/entities';
import { fields } from '../../kit/drag/drag';
import { takesAlong } from '../../kit/drag/pointer_hold';
import type { StorageOwner } from '../../model/user';
import type { Point } from '../math/vector';
import { ScrollEngine, type ScrollValues, type Size } from './engine';
import { placesOfTools, placeToFit } from './fitting';
import { readWheel } from './wheel';

export interface Rect extends Point, Size {}

export interface PaperScrollerOptions {
  entityManager: EntityStore & StorageOwner;
  /** Around everything on the map; some of it always stays in the window. */
  getBounds: () => Rect | undefined;
  /** What is fitted into the window, where that is more and takes longer to find. */
  getWholeBounds?: () => Rect | undefined;
  /** No larger is it shown then. */
  mostFittedZoom?: number;
  /** With a selection the arrow keys move that. */
  mayPanByKeys: () => boolean;
  /** What also lies over the map, where fingers may land: the window itself when not given. */
  surface?: HTMLElement;
}

export interface PaperScrollerEvents {
  'scroll-changed': [values: ScrollValues];
  /** Around a pan by the pointer, its momentum included. */
  'drag:start': [];
  'drag:end': [];
  /** A second finger has come. Whatever the first one has begun is to end as if it had never been. */
  'pinch:start': [];
  'event:mouseWheelZoom': [];
  'event:pinched': [];
}

export interface MoveOptions {
  /** What can be seen as a whole stays where it is, under the pointer; anything else moves only as far as it must. */
  isLeast?: boolean;
  /** What is being typed needs room around it, also while it can be seen. */
  isGrowing?: boolean;
}

/** The map holds still for so long after a click, which may be the first of two. */
const moveDelayMs = 350;
/** Steps of one move follow each other at least so quickly. */
const stepMs = 100;
const keyStep = 25;
const zoomStep = 1.25;
/** What a wheel zooms for a hundred pixels. */
const wheelStep = 1.1;
/** To the edges of the window; tools float along the upper and the lower one. */
const [leastMargin, leastTopMargin] = [48, 72];
/** So much of the map stays in the window, in pixels. */
const leastInSight = 80;

/** The window onto a mind map. It knows no drawing: that follows "scroll-changed". */
export class PaperScroller extends View<PaperScrollerEvents> {
  readonly minZoom = 0.01;
  readonly maxZoom = 2;
  /** Of the window, as last measured. */
  size: Size = { width: 0, height: 0 };
  readonly #options: PaperScrollerOptions;
  readonly #engine: ScrollEngine;
  readonly #keys = new Set<string>();
  /** Each finger, wherever it has landed, and what else moves the map. */
  readonly #pointers = new Map<number, { press: PointerEvent; last: PointerEvent }>();
  #pickUp: (() => void) | undefined;
  #drawn: ScrollValues | undefined;
  #movedAt = -Infinity;
  #leftEdge = 0;
  #isDisabled = false;
  #isDragged = false;
  #cancelRequest = (): void => {};

  constructor(options: PaperScrollerOptions) {
    super();
    this.#options = options;
    this.el.id = 'paper-scroller';
    this.#engine = new ScrollEngine({
      onRender: (values) => this.#draw(values),
      onRest: () => this.#setDragged(false),
      limit: (values) => this.#limited(values),
      minZoom: this.minZoom,
      maxZoom: this.maxZoom,
      animationMs: 300,
      isAnimated: !matchMedia('(prefers-reduced-motion: reduce)').matches,
    });
    this.own(() => this.#engine.destroy());
    const observer = new ResizeObserver(() => this.reflow());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
    this.listenToDom(this.el, 'wheel', (event) => this.#onWheel(event), { passive: false });
    this.listenToDom(options.surface ?? this.el, 'pointerdown', (event) => this.#onDown(event), { capture: true });
    this.listenToDom(window, 'pointermove', (event) => this.#onMove(event), { capture: true });
    for (const type of ['pointerup', 'pointercancel'] as const)
      this.listenToDom(window, type, (event) => this.#onUp(event), { capture: true });
    this.listenToDom(document, 'keydown', (event) => this.#onKeyDown(event));
    this.listenToDom(document, 'keyup', ({ key }) => this.#keys.delete(key));
    this.listenToDom(window, 'blur', () => this.#keys.clear());
  }

  get zoom(): number {
    return this.#engine.getValues().zoom;
  }

  /** Between two steps of a wheel, too. */
  get isMoving(): boolean {
    return performance.now() - this.#movedAt < stepMs;
  }

  getScrollerValues(): ScrollValues {
    return this.#engine.getValues();
  }

  setScrollerValues(values: ScrollValues, animate = false): void {
    this.#cancelRequest();
    this.#engine.place(values, animate);
  }

  /** The part of the map that shows, with so many windows around it. */
  getVisibleRect(windows = 0): Rect {
    const { left, top, zoom } = this.getScrollerValues();
    const [width, height] = [this.size.width / zoom, this.size.height / zoom];
    const [x, y] = [left / zoom - windows * width, top / zoom - windows * height];
    return { x, y, width: width * (1 + 2 * windows), height: height * (1 + 2 * windows) };
  }

  toMap({ clientX, clientY }: { clientX: number; clientY: number }): Point {
    const { left, top } = this.el.getBoundingClientRect();
    return this.#engine.toContent({ x: clientX - left, y: clientY - top });
  }

  toClient({ x, y }: Point): Point {
    const place = this.el.getBoundingClientRect();
    const { left, top, zoom } = this.getScrollerValues();
    return { x: place.left + x * zoom - left, y: place.top + y * zoom - top };
  }

  /** Adapts to the size of the window. When a sidebar takes or gives room on the left, the middle stays the middle. */
  reflow(): void {
    const size = { width: this.el.clientWidth, height: this.el.clientHeight };
    if (!size.width || (size.width === this.size.width && size.height === this.size.height)) return;
    const { left } = this.el.getBoundingClientRect();
    const lost = this.size.width && left !== this.#leftEdge ? this.size.width - size.width : 0;
    this.#leftEdge = left;
    this.size = size;
    this.#engine.setSizes(size, size);
    if (lost) this.follow(lost / 2 / this.zoom, 0);
    this.trigger('scroll-changed', this.getScrollerValues());
  }

  enable(): void {
    this.#isDisabled = false;
  }

  disable(): void {
    this.#isDisabled = true;
  }

  stopScrolling(): void {
    this.#cancelRequest();
    this.#engine.stop();
  }

  // Moves

  scrollBy(dx: number, dy: number): void {
    this.#cancelRequest();
    this.#engine.scrollBy(dx, dy);
  }

  /** The map has moved by so many of its units: the window goes along, whatever else it is doing. */
  follow(dx: number, dy: number): void {
    this.#engine.shift(dx, dy);
  }

  zoomIn(): void {
    this.#engine.zoomBy(zoomStep, true);
  }

  zoomOut(): void {
    this.#engine.zoomBy(1 / zoomStep, true);
  }

  /** What is in the middle stays there. */
  zoomTo(zoom: number, isAnimated = true): void {
    this.#engine.zoomTo(zoom, isAnimated);
  }

  /** Shows everything. */
  fit(animate = true): void {
    const bounds = this.#options.getWholeBounds?.() ?? this.#options.getBounds();
    this.reflow();
    if (!bounds || !this.size.width) return;
    this.#cancelRequest();
    this.#engine.place(
      placeToFit(bounds, this.el, this.minZoom, this.#options.mostFittedZoom ?? this.maxZoom),
      animate,
    );
  }

  /** A function is asked for the rectangle only when the move begins. */
  centreOnRect(rect: Rect | (() => Rect | undefined), animate = true, skipDelay = !animate): void {
    this.#request(rect, skipDelay, (target) => this.#centre(target, this.zoom, animate));
  }

  /** Wholly in the window, and under none of the tools over it. */
  #isInFullSight(rect: Rect): boolean {
    if (!isInside(rect, this.getVisibleRect())) return false;
    const { x, y } = this.toClient(rect);
    const [right, bottom] = [x + rect.width * this.zoom, y + rect.height * this.zoom];
    return placesOfTools().every(
      (covered) => covered.right <= x || covered.left >= right || covered.bottom <= y || covered.top >= bottom,
    );
  }

  /** Moves just enough for the rectangle to lie in the middle half of the window. */
  bringIntoView(
    rect: Rect | (() => Rect | undefined),
    animate = true,
    { isLeast = false, isGrowing = false }: MoveOptions = {},
  ): void {
    const now = typeof rect === 'function' ? rect() : rect;
    // What is out of sight can't be waiting for a second click.
    const isUrgent = !animate || (now !== undefined && !isInside(now, this.getVisibleRect()));
    this.#request(rect, isUrgent, (found) => {
      if (isLeast && !isGrowing && this.#isInFullSight(found)) return;
      const { x, y, width, height } = found;
      const { left, top, zoom } = this.getScrollerValues();
      const along = (at: number, size: number, from: number, length: number, before: number, after: number): number => {
        const [start, end] = [from * zoom, (from + length) * zoom];
        if (end - start > size - before - after) return (start + end - size) / 2;
        return Math.max(Math.min(at, start - before), end + after - size);
      };
      const { width: w, height: h } = this.size;
      const target = {
        left: along(left, w, x, width, isLeast ? leastMargin : w / 4, isLeast ? leastMargin : w / 4),
        top: along(top, h, y, height, isLeast ? leastTopMargin : h / 4, isLeast ? leastTopMargin : h / 4),
        zoom,
      };
      if (target.left !== left || target.top !== top) this.#engine.place(target, animate);
    });
  }

  /** Zooms and moves so that the rectangle fills the window; answers whether it did. */
  panToRect(rect: Rect, animate = true, ignoreMinZoom = false, padding = 50, cancelIfZoomIn = false): boolean {
    this.reflow();
    const { width, height } = this.size;
    if (!width) return false;
    const fit = Math.min(width / (rect.width + padding), height / (rect.height + padding));
    const zoom = ignoreMinZoom ? fit : Math.min(this.maxZoom, Math.max(this.minZoom, fit));
    if (cancelIfZoomIn && zoom > this.zoom) return false;
    this.#cancelRequest();
    this.#centre(rect, zoom, animate);
    return true;
  }

  #centre({ x, y, width, height }: Rect, zoom: number, animate: boolean): void {
    const left = (x + width / 2) * zoom - this.size.width / 2;
    this.#engine.place({ left, top: (y + height / 2) * zoom - this.size.height / 2, zoom }, animate);
  }

  /** The newest request wins, and none takes the map out of the hand. */
  #request(rect: Rect | (() => Rect | undefined), isAtOnce: boolean, move: (rect: Rect) => void): void {
    this.#cancelRequest();
    const run = (): void => {
      if (!this.size.width) this.reflow();
      const target = typeof rect === 'function' ? rect() : rect;
      if (target && this.size.width && !this.#engine.isTracking) move(target);
    };
    if (isAtOnce) run();
    else this.#cancelRequest = this.after(moveDelayMs, run);
  }

  #limited(values: ScrollValues): ScrollValues {
    const bounds = this.#options.getBounds();
    if (!bounds) return values;
    const { zoom } = values;
    const now = this.getScrollerValues();
    // From beyond the limit, where something else has put the window, the way back is free.
    const within = (at: number, before: number, size: number, from: number, length: number): number => {
      const [least, most] = [from * zoom - size + leastInSight, (from + length) * zoom - leastInSight];
      if (zoom !== now.zoom) return at;
      return Math.min(Math.max(most, before), Math.max(Math.min(least, before), at));
    };
    return {
      left: within(values.left, now.left, this.size.width, bounds.x, bounds.width),
      top: within(values.top, now.top, this.size.height, bounds.y, bounds.height),
      zoom,
    };
  }

  #draw(values: ScrollValues): void {
    const drawn = this.#drawn;
    if (drawn?.zoom === values.zoom && drawn.left === values.left && drawn.top === values.top) return;
    this.#drawn = values;
    this.#movedAt = performance.now();
    this.trigger('scroll-changed', values);
  }

  // Input

  /**
   * The pointer moves the map until it is released, also outside the window. A finger that rests before it moves picks up in place of
   * that, where there is something to pick up.
   */
  startPan(press: PointerEvent, pickUp?: () => void): void {
    this.#pointers.set(press.pointerId, { press, last: press });
    this.#pickUp = pickUp;
    this.#track(press.timeStamp);
  }

  #track(timeStamp: number): void {
    const { left, top } = this.el.getBoundingClientRect();
    this.#cancelRequest();
    this.#engine.setPlace({ x: left + scrollX, y: top + scrollY });
    this.#engine.startTouch(this.#touches, timeStamp);
  }

  get #touches(): PointerEvent[] {
    return Array.from(this.#pointers.values(), ({ last }) => last);
  }

  /** Two fingers zoom, whatever they have landed on. */
  #onDown(press: PointerEvent): void {
    if (press.pointerType !== 'touch') return;
    if (press.isPrimary) this.#pointers.clear();
    this.#pointers.set(press.pointerId, { press, last: press });
    if (this.#pointers.size === 1) return;
    this.#pickUp = undefined;
    this.trigger('pinch:start');
    this.#track(press.timeStamp);
  }

  #onMove(event: PointerEvent): void {
    const pointer = this.#pointers.get(event.pointerId);
    if (!pointer) return;
    if (!event.buttons) return this.#onUp(event);
    pointer.last = event;
    const pickUp = this.#pickUp;
    if (!this.#engine.isTracking || ((pickUp || !this.#isDragged) && !hasLeft(pointer.press, event))) return;
    this.#pickUp = undefined;
    if (pickUp && takesAlong(pointer.press, event)) {
      this.#engine.stop();
      return pickUp();
    }
    this.#setDragged(true);
    this.el.classList.add('panning');
    this.#engine.moveTouch(this.#touches, event.timeStamp);
    if (this.#pointers.size > 1) this.trigger('event:pinched');
  }

  #onUp({ type, pointerId, timeStamp }: PointerEvent): void {
    if (!this.#pointers.delete(pointerId)) return;
    this.el.classList.remove('panning');
    if (!this.#engine.isTracking) return;
    if (this.#pointers.size) this.#engine.startTouch(this.#touches, timeStamp);
    else this.#engine.endTouch(type === 'pointercancel' ? Infinity : timeStamp);
  }

  #setDragged(isDragged: boolean): void {
    if (isDragged === this.#isDragged) return;
    this.#isDragged = isDragged;
    this.trigger(isDragged ? 'drag:start' : 'drag:end');
  }

  #onWheel(event: WheelEvent): void {
    const { target, ctrlKey } = event;
    if (event.defaultPrevented || (target instanceof Element && target.closest(ownScrolling))) return;
    event.preventDefault();
    if (this.#isDisabled) return;
    const { entityManager } = this.#options;
    const { dx, dy, zoom } = readWheel(event);
    const scrolls = entityManager.user?.getNavigationMode(entityManager) === 1;
    if (!ctrlKey && (scrolls || Math.abs(dx) > Math.abs(dy))) return this.scrollBy(dx, scrolls ? dy : 0);
    const { left, top } = this.el.getBoundingClientRect();
    const factor = ctrlKey && Math.abs(dy) < 50 ? zoom : wheelStep ** Math.max(-3, Math.min(3, -dy / 100));
    this.#cancelRequest();
    this.#engine.zoomBy(factor, false, { x: event.clientX - left, y: event.clientY - top });
    this.trigger('event:mouseWheelZoom');
  }

  #onKeyDown(event: KeyboardEvent): void {
    const { key, target } = event;
    if (!key?.startsWith('Arrow') || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    if ((target instanceof Element && target.closest(ownArrows)) || hasOpenDialogs()) return;
    if (this.#isDisabled || !this.#options.mayPanByKeys()) return;
    const keys = this.#keys.add(key);
    const along = (back: string, on: string): number => (keys.has(on) ? keyStep : keys.has(back) ? -keyStep : 0);
    this.scrollBy(along('ArrowLeft', 'ArrowRight'), along('ArrowUp', 'ArrowDown'));
  }
}

const ownScrolling = '[data-map-scrolls], #paper-item-input-root';
const ownArrows = `${fields}, [role="menu"], [role="listbox"], [role="dialog"], [role="toolbar"], [role="tablist"]`;

/** Whether the pointer has gone too far from its press for a click. */
export const hasLeft = (press: MouseEvent, now: MouseEvent): boolean =>
  (now.clientX - press.clientX) ** 2 + (now.clientY - press.clientY) ** 2 > 10;

export const isInside = (inner: Rect, outer: Rect): boolean =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;
