import { Emitter } from '../../base/halvoran/emitter';
import { hideTooltip } from '../../base/overlay/tooltip';
import { flushViews } from '../../base/halvoran/view';
import { showToast } from '../../base/overlay/toast';
import { i18n } from '../../../shared/i18n/current';
import { holdRows, letRowsMove } from '../still_rows';
import { type Drop, findDrop } from './drop_target';
import { fingerRestMs, PointerHold } from './pointer_hold';
import type { DragHandlers, DragOptions, DragOutcome, DragSession } from './session';
import { copyOf, Picture, type Point, zoomOf } from './picture';

export type { DragHandlers, DragOptions, DragOutcome, DragSession } from './session';

/** Lists also steer what stands for the dragged row. */
type InnerOptions = Omit<DragOptions, keyof DragHandlers> & DragHandlers<Drag>;

let pressed: Drag | undefined;
let lastPicture: Picture | undefined;

/** Tells of every drag of the page, so that targets can show at its start whether they would take it. */
export const drags = new Emitter<{ start: [DragSession]; end: [DragSession] }>();

/** The drag that is under way. */
export const currentDrag = (): Drag | undefined => (pressed?.isDragging ? pressed : undefined);

/** Whether the press under way takes something along when it moves at this time. */
export const hasGrip = ({ timeStamp }: Pick<Event, 'timeStamp'>): boolean => pressed?.isReadyAt(timeStamp) ?? false;

/** Also ends a press that has not become a drag yet. */
export const cancelPress = (): void => pressed?.cancel();

/** Elements that presses and keys belong to, so that they move nothing around them. */
export const fields = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

const followers = new WeakMap<Element, (press: PointerEvent, target: Element) => void>();

/** What stands beside something that can be dragged, such as its name, drags it too. */
export const pressBeside = (press: PointerEvent, host: Element): void => followers.get(host)?.(press, host);

/** Follows each press on an item within the host. The innermost item that may be dragged is. Answers how to end that. */
export function followPresses(
  host: HTMLElement,
  findItem: (pressedEl: Element) => HTMLElement | null | undefined,
  options: InnerOptions,
): () => void {
  const ending = new AbortController();
  const { signal } = ending;
  let own: Drag | undefined;
  const onPress = (press: PointerEvent, target: EventTarget | null = press.target): void => {
    if (press.button !== 0 || !press.isPrimary || !(target instanceof Element)) return;
    // An item further inside has taken this press.
    if (pressed?.press === press && pressed.isOpen) return;
    const item = findItem(target);
    const field = target.closest(fields);
    if (!item || (field && field !== item && item.contains(field)) || options.canDrag?.(item) === false) return;
    if (pressed?.isOpen) pressed.cancel();
    own = pressed = new Drag(press, item, host, options);
  };
  followers.set(host, onPress);
  host.addEventListener('pointerdown', (press) => onPress(press), { signal });
  // The browser's own dragging of pictures and links would take the pointer away.
  host.addEventListener('dragstart', (event) => own?.isOpen && event.preventDefault(), { signal });
  // Only where somebody listens does the browser ask each touch whether it may scroll.
  host.addEventListener('touchmove', () => undefined, { signal, passive: false });
  return () => {
    if (followers.get(host) === onPress) followers.delete(host);
    ending.abort();
    if (own?.isOpen) own.cancel();
  };
}

export interface DraggableOptions extends DragOptions {
  /** A selector for the elements within the host that can be dragged, in place of the host itself. */
  items?: string | undefined;
}

/** Lets an element, or many within it, be dragged onto drop targets. Answers how to end that. */
export function makeDraggable(host: HTMLElement, options: DraggableOptions = {}): () => void {
  const { items } = options;
  const findItem = (el: Element): HTMLElement | null => {
    const item = items === undefined ? host : el.closest<HTMLElement>(items);
    return host.contains(item) ? item : null;
  };
  return followPresses(host, findItem, options);
}

/** One press that may become a drag. */
export class Drag implements DragSession {
  point: Point;
  readonly start: Point;
  readonly isByKeys = false;
  hit: Element | null = null;
  drop: Drop | undefined;
  placeholder: HTMLElement | undefined;
  sender: HTMLElement | undefined;
  /** Undoes what the drag has moved in the page. */
  putBack: (() => void) | undefined;
  /** What the picture slides to at the end, when this is not the item. */
  findPlace: (() => Element | undefined) | undefined;
  /** Refused: cancelled by whoever was told of the start. It ends after all have been told. */
  #state: 'pressed' | 'starting' | 'refused' | 'dragging' | 'ended' = 'pressed';
  #picture: Picture | undefined;
  #grip: Point = { x: 0, y: 0 };
  #origin: Point = { x: 0, y: 0 };
  #timer = 0;
  readonly #readyAt: number;
  readonly #hold: PointerHold;

  constructor(
    readonly press: PointerEvent,
    readonly item: HTMLElement,
    private readonly host: HTMLElement,
    private readonly options: InnerOptions,
  ) {
    this.start = { x: press.clientX, y: press.clientY };
    this.point = this.start;
    const isScrolledByTouch =
      press.pointerType === 'touch' && (options.isOnDrawing || getComputedStyle(item).touchAction !== 'none');
    const delayMs = Math.max(options.delayMs ?? 0, isScrolledByTouch ? fingerRestMs : 0);
    this.#readyAt = press.timeStamp + delayMs;
    if (delayMs) this.#timer = window.setTimeout(() => this.#startWhenMoved(performance.now()), delayMs);
    item.classList.add('drag-pressed');
    this.#hold = new PointerHold({
      isOurs: (pointerId) => pointerId === press.pointerId,
      isDragging: () => this.isDragging,
      onMove: (event) => this.#onMove(event),
      onRelease: (event) => this.#onRelease(event),
      onCancel: () => this.cancel(),
    });
    // A finger's moves are told where it went down, wherever that stands by now: a row has left its list with the drag.
    const { signal } = this.#hold;
    press.target?.addEventListener('touchmove', (event) => this.isReady && event.preventDefault(), {
      signal,
      passive: false,
    });
  }

  get helper(): HTMLElement {
    return this.#picture?.el ?? this.item;
  }

  get isDragging(): boolean {
    return this.#state !== 'pressed' && this.isOpen;
  }

  /** Whether the press still lasts. */
  get isOpen(): boolean {
    return this.#state !== 'ended';
  }

  /** A browser that has begun to scroll can't be stopped any more: from this moment on it must not begin. */
  get isReady(): boolean {
    return this.isReadyAt(performance.now());
  }

  /** The times of the moves count: a busy page hears of them late. */
  isReadyAt(timeStamp: number): boolean {
    return this.isOpen && timeStamp >= this.#readyAt;
  }

  canDrop(target: Element): boolean {
    return this.options.canDrop?.(target, this) ?? true;
  }

  cancel(): void {
    if (this.#state === 'starting') this.#state = 'refused';
    else if (this.isOpen) this.#end('cancelled');
    else this.putBack?.();
  }

  revert(isAnimated = true): void {
    if (!this.isOpen) this.#land(isAnimated);
  }

  #onMove(event: PointerEvent): void {
    this.point = { x: event.clientX, y: event.clientY };
    this.#startWhenMoved(event.timeStamp);
  }

  #startWhenMoved(timeStamp: number): void {
    const { distance = 5, isOnDrawing } = this.options;
    const hasMoved = Math.hypot(this.point.x - this.start.x, this.point.y - this.start.y) >= distance;
    const isReady = this.isReadyAt(timeStamp);
    if (this.#state !== 'pressed' || (!isReady && !(isOnDrawing && hasMoved))) return;
    // A finger that moves too soon pushes the drawing. In lists the browser says so.
    if (!this.item.isConnected || !isReady) return this.cancel();
    if (hasMoved) this.#begin();
  }

  #begin(): void {
    lastPicture?.remove();
    this.#state = 'starting';
    hideTooltip();
    this.#hold.capture(this.press);
    document.documentElement.classList.add('is-dragging');
    document.addEventListener('selectstart', refuse);
    this.#draw();
    this.options.onStart?.(this);
    drags.trigger('start', this);
    const place = this.options.findScreen?.(this.item);
    if (place) {
      // What the start itself has changed is drawn before.
      flushViews();
      holdRows(place);
    }
    this.#follow();
  }

  #follow(): void {
    if (this.#state === 'refused') return this.#end('cancelled');
    this.#state = 'dragging';
    this.#step();
  }

  #draw(): void {
    const { item, options } = this;
    const { left, top } = item.getBoundingClientRect();
    const zoom = zoomOf(item);
    const own = options.makeHelper?.(item);
    this.#picture = lastPicture = new Picture(own ?? copyOf(item), own ? 1 : zoom);
    this.#origin = { x: left, y: top };
    const { grip = own ? 'centre' : { x: this.start.x - left, y: this.start.y - top } } = options;
    const { width, height } = this.helper.getBoundingClientRect();
    this.#grip = grip === 'centre' ? { x: width / 2, y: height / 2 } : grip;
  }

  readonly #step = (): void => {
    this.#hold.stepNextFrame(this.#step);
    const { item, options, point } = this;
    if (!this.host.isConnected) return this.cancel();
    const isThere = options.isThere?.(item) !== false;
    if (!isThere || options.canDrag?.(item) === false) {
      showToast(isThere ? reasonRefused() : reasonGone());
      return this.cancel();
    }
    if (!item.isConnected) return this.cancel();
    this.#picture?.moveTo({
      x: options.axis === 'y' ? this.#origin.x : point.x - this.#grip.x,
      y: options.axis === 'x' ? this.#origin.y : point.y - this.#grip.y,
    });
    const { x, y } = options.findPoint?.(point) ?? point;
    this.hit = document.elementFromPoint(x, y);
    this.#enter(findDrop(this, this.hit));
    this.drop?.options.onMove?.(this, this.drop.target);
    if (this.isDragging) options.onStep?.(this);
  };

  #enter(drop: Drop | undefined): void {
    const former = this.drop;
    if (former?.target === drop?.target && former?.options === drop?.options) return;
    this.drop = drop;
    former?.options.onOut?.(this, former.target);
    drop?.options.onOver?.(this, drop.target);
  }

  #onRelease(event: PointerEvent): void {
    if (!this.isDragging) return this.#end('cancelled');
    this.point = { x: event.clientX, y: event.clientY };
    // What lies under the last place counts, not what was there a frame ago.
    this.#step();
    swallowClick();
    if (this.isDragging) this.#end(this.drop && !this.drop.options.refuses ? 'dropped' : 'missed');
  }

  #end(outcome: DragOutcome): void {
    const wasDragging = this.isDragging;
    this.#state = 'ended';
    this.#hold.end();
    clearTimeout(this.#timer);
    this.item.classList.remove('drag-pressed');
    if (pressed === this) pressed = undefined;
    if (!wasDragging) return;
    if (outcome === 'cancelled') ignoreRelease();
    document.documentElement.classList.remove('is-dragging');
    document.removeEventListener('selectstart', refuse);
    const { drop, options } = this;
    try {
      // What no list takes is back at its place before its target is told.
      if (outcome === 'cancelled' || !this.placeholder) this.putBack?.();
      if (outcome === 'dropped') drop?.options.onDrop?.(this, drop.target);
    } finally {
      try {
        this.#enter(undefined);
        drags.trigger('end', this);
        options.onEnd?.(this, outcome);
      } finally {
        this.putBack = undefined;
        letRowsMove();
        this.#settle(outcome);
      }
    }
  }

  #settle(outcome: DragOutcome): void {
    const { ifMissed = 'revert' } = this.options;
    if (this.placeholder) this.#land(true);
    else if (outcome === 'dropped' || ifMissed === 'vanish') this.#land(false);
    else if (outcome === 'cancelled' || ifMissed === 'revert') this.#land(true);
  }

  #land(isAnimated: boolean): void {
    const find = (): Element | undefined => this.findPlace?.() ?? this.item;
    const isHidden = this.placeholder !== undefined;
    if (isAnimated) void this.#picture?.slideTo(find, this.options.revertMs ?? 200, isHidden);
    else this.#picture?.remove();
  }
}

const reasonRefused = (): string => i18n.getSingular('You can no longer move this.');
const reasonGone = (): string => i18n.getSingular('What you were moving has been deleted or moved away.');

/** For a target that would have taken the drag before somebody else changed it. */
export const tellTooLate = (): void => showToast(i18n.getSingular('This can no longer be dropped here.'));

const refuse = (event: Event): void => event.preventDefault();

/** The button may still be held when a drag is cancelled. */
function ignoreRelease(): void {
  const ending = new AbortController();
  const options = { capture: true, signal: ending.signal };
  window.addEventListener('pointerdown', () => ending.abort(), options);
  window.addEventListener(
    'pointerup',
    () => {
      ending.abort();
      swallowClick();
    },
    options,
  );
}

/** The release of a drag is no click on whatever lies there. */
function swallowClick(): void {
  const ending = new AbortController();
  const swallow = (event: Event): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('click', swallow, { capture: true, signal: ending.signal });
  setTimeout(() => ending.abort());
}
