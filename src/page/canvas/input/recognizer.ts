import { PointerHold } from '../../kit/drag/pointer_hold';
import type { Point } from '../math/vector';

/** The pointer goes down; it goes up, after whatever the press became; and what it may become. */
export type GestureName = 'touch' | 'release' | 'tap' | 'doubletap' | 'hold' | 'dragstart' | 'drag' | 'dragend';

export interface TouchPoint {
  identifier: number;
  pageX: number;
  pageY: number;
  clientX: number;
  clientY: number;
}

export interface Gesture {
  /** The middle of all pointers, in the page. */
  center: { pageX: number; pageY: number };
  startEvent: PointerEvent;
  srcEvent: PointerEvent;
  /** The pointers that are down; at a release, those that were. */
  touches: readonly TouchPoint[];
  timeStamp: number;
  preventDefault(): void;
  stopPropagation(): void;
}

export interface GestureEvent {
  type: GestureName;
  /** What was pressed: hosts of many items find theirs by it. */
  target: Element;
  gesture: Gesture;
  /** Both are the same record: the middle of the pointers, in the page. */
  pagePosition: Point;
  position: Point;
  /** At the end of a drag: it was given up by Escape, or the pointer or the window was lost. Nothing is to be dropped. */
  isCancelled: boolean;
  preventDefault(): void;
  stopPropagation(): void;
}

export interface RecognizerSettings {
  /** A press this long without a move is a hold. */
  holdTimeout: number;
  /** A press becomes a drag once it has moved further than this. */
  dragMinDistance: number;
  /** Keeps the browser from selecting, scrolling and dragging by itself. */
  preventDefault: boolean;
}

interface Press {
  start: PointerEvent;
  target: Element;
  kind: 'pressed' | 'dragging' | 'held';
  hold: PointerHold;
  /** The newest move, while it is not told. */
  untold?: PointerEvent | undefined;
  isCancelled?: true;
}

const doubleTapMs = 300;
const doubleTapDistance = 20;
/** Fingers and pens never rest quite still. */
const tremorDistance = 5;

/** The elements that have kept an event from those around them. */
const keepers = new WeakMap<Event, Element>();

/** Tells the gestures of mouse, fingers and pen on one element. */
export class Recognizer {
  isEnabled = true;
  readonly #pointers = new Map<number, PointerEvent>();
  readonly #ending = new AbortController();
  #press: Press | undefined;
  #holdTimer = 0;
  #lastTap: { at: number; x: number; y: number } | undefined;

  constructor(
    private readonly el: HTMLElement | SVGElement,
    private readonly settings: RecognizerSettings,
    private readonly tell: (event: GestureEvent) => void,
  ) {
    el.addEventListener('pointerdown', (event) => this.#onDown(event as PointerEvent), { signal: this.#ending.signal });
    // Otherwise the browser takes a finger's drag over and scrolls.
    if (settings.preventDefault) el.style.touchAction = 'none';
  }

  remove(): void {
    this.#ending.abort();
    this.#finish();
  }

  #onDown(event: PointerEvent): void {
    if (!this.isEnabled || !(event.target instanceof Element)) return;
    if (this.settings.preventDefault) event.preventDefault();
    this.#pointers.set(event.pointerId, event);
    if (!this.#press) {
      this.#press = { start: event, target: event.target, kind: 'pressed', hold: this.#follow() };
      this.#holdTimer = window.setTimeout(() => this.#hold(), this.settings.holdTimeout);
    }
    this.#tell('touch', event);
  }

  #follow(): PointerHold {
    return new PointerHold({
      isOurs: (pointerId) => this.#pointers.has(pointerId),
      isDragging: () => this.#press?.kind === 'dragging',
      onMove: (event) => this.#onMove(event),
      onRelease: (event) => this.#onUp(event),
      onCancel: () => this.#cancel(),
    });
  }

  #onMove(event: PointerEvent): void {
    const press = this.#press;
    if (!press) return;
    this.#pointers.set(event.pointerId, event);
    const moved = Math.hypot(event.pageX - press.start.pageX, event.pageY - press.start.pageY);
    if (press.kind !== 'dragging') {
      const tremor = event.pointerType === 'mouse' ? 0 : tremorDistance;
      const isDrag = this.#pointers.size > 1 || moved > Math.max(this.settings.dragMinDistance, tremor);
      if (!isDrag) return;
      clearTimeout(this.#holdTimer);
      press.kind = 'dragging';
      this.#tell('dragstart', event);
      if (this.#press !== press) return;
    }
    // A click with a trembling hand still reaches what was pressed. Fingers are captured by the browser.
    if (moved > tremorDistance && event.pointerType === 'mouse') press.hold.capture(event);
    press.untold = event;
    if (!press.hold.isStepDue) this.#step(press);
  }

  /** Tells the newest move; those that come before the next frame wait for it. */
  #step(press: Press): void {
    const { untold } = press;
    if (!untold) return;
    press.untold = undefined;
    press.hold.stepNextFrame(() => this.#step(press));
    this.#tell('drag', untold);
  }

  #hold(): void {
    if (this.#press?.kind !== 'pressed' || this.#pointers.size > 1) return;
    this.#press.kind = 'held';
    this.#tell('hold', this.#press.start);
  }

  #onUp(event: PointerEvent): void {
    const press = this.#press;
    if (!press || !this.#pointers.has(event.pointerId)) return;
    if (this.#pointers.size > 1) {
      this.#pointers.delete(event.pointerId);
      return;
    }
    this.#step(press);
    this.#pointers.set(event.pointerId, event);
    if (press.kind === 'pressed') this.#tap(event);
    this.#release(press, event);
  }

  #cancel(): void {
    const press = this.#press;
    if (!press) return;
    press.isCancelled = true;
    this.#release(press, [...this.#pointers.values()].at(-1) ?? press.start);
  }

  #release(press: Press, last: PointerEvent): void {
    try {
      if (press.kind === 'dragging') this.#tell('dragend', last);
      this.#tell('release', last);
    } finally {
      this.#finish();
    }
  }

  #tap(event: PointerEvent): void {
    const last = this.#lastTap;
    const { timeStamp: at, pageX: x, pageY: y } = event;
    const isSecond = last && at - last.at < doubleTapMs && Math.hypot(x - last.x, y - last.y) < doubleTapDistance;
    this.#lastTap = isSecond ? undefined : { at, x, y };
    this.#tell('tap', event);
    if (isSecond) this.#tell('doubletap', event);
  }

  #finish(): void {
    clearTimeout(this.#holdTimer);
    this.#press?.hold.end();
    this.#press = undefined;
    this.#pointers.clear();
  }

  #tell(type: GestureName, source: PointerEvent): void {
    const press = this.#press;
    const keeper = keepers.get(source) ?? this.el;
    if (!press || !this.isEnabled || (keeper !== this.el && this.el.contains(keeper))) return;
    const touches = Array.from(this.#pointers.values(), touchPointOf);
    const middle = (read: (point: TouchPoint) => number): number =>
      touches.reduce((sum, point) => sum + read(point), 0) / touches.length;
    const position = { x: middle(({ pageX }) => pageX), y: middle(({ pageY }) => pageY) };
    const preventDefault = (): void => source.preventDefault();
    const stopPropagation = (): void => {
      if (source.type === 'pointerdown') source.stopPropagation();
      keepers.set(source, this.el);
    };
    const center = { pageX: position.x, pageY: position.y };
    const { timeStamp } = source;
    const gesture = {
      center,
      startEvent: press.start,
      srcEvent: source,
      touches,
      timeStamp,
      preventDefault,
      stopPropagation,
    };
    this.tell({
      type,
      target: press.target,
      gesture,
      pagePosition: position,
      position,
      isCancelled: press.isCancelled ?? false,
      preventDefault,
      stopPropagation,
    });
  }
}

const touchPointOf = ({ pointerId, pageX, pageY, clientX, clientY }: PointerEvent): TouchPoint => ({
  identifier: pointerId,
  pageX,
  pageY,
  clientX,
  clientY,
});
