/*
 * Turns touches, wheel steps and arrow keys into calls to a scroll engine, which holds the offset
 * and zoom and calls back when there is something to draw. Each drawing goes to the zoom layer and
 * the zoom buttons, then out as an event. Around this, a flag and a timer join single steps into
 * one move with a start and an end. Render the view, put it in the page, then call
 * setupEventHandlers and reflow. The framing methods reflow by themselves, since they calculate
 * with the current size of the window.
 */
import type { EntityStore } from '../../collection/entities';
import { conf } from '../../base/conf';
import { View } from '../../base/halvoran/view';
import { hasOpenDialogs } from '../../base/overlay/modal';
import { cancelPress, fields, hasGrip } from '../../kit/drag/drag';
import type { StorageOwner } from '../../model/user';
import type { Bounds } from '../bounds/box';
import { Group } from '../element/group';
import { Rect } from '../element/rect';
import { SVG } from '../element/svg';
import { Input } from '../input/input';
import type { GestureEvent } from '../input/recognizer';
import { Matrix } from '../math/matrix';
import type { Point } from '../math/vector';
import { ScrollEngine, type ScrollValues } from './engine';
import { placeToFit } from './fitting';
import { readWheel } from './wheel';
import { ZoomButtons } from './zoom_buttons';
import { ZoomLayer } from './zoom_layer';

/**
 * Sizes left out come from conf.canvas.size. Panning is allowed unless allowPan is false, which
 * bars scrolling on both axes.
 */
export interface ScrollerOptions {
  entityManager: EntityStore & StorageOwner;
  scrollerWidth?: number;
  scrollerHeight?: number;
  allowPan?: boolean;
}

export interface ScrollerEvents {
  /** Each step of a move or zoom, in the frame that shows it. */
  'event:moved': [values: ScrollValues];
  /** The drawing has moved or was zoomed. */
  'event:scroll-changed': [values: ScrollValues];
  'event:scroll-start': [];
  'event:scroll-end': [];
  'event:zoomedIn': [];
  'event:zoomedOut': [];
  'event:fitToView': [];
  /** The target tells what was tapped. */
  'event:tap': [event: GestureEvent];
  'event:doubletap': [event: GestureEvent];
  'drag:end': [event: GestureEvent];
  'event:mouseWheelZoom': [];
  'event:pinched': [];
}

/** The side of a box to the edge of the window. */
const margin = 30;
/**
 * Added once per keydown, so the key repeat of the system makes a held key move on.
 */
const keyStep = 25;
/** Listeners place what floats over the drawing; more often would cost frames. */
const noticeMs = 30;
/** Steps of a wheel this close to each other are one move. */
const restMs = 150;
/** Below this zoom only discs and names can be told apart. */
const farZoom = 0.4;

/**
 * Signs of the scroll offset, not of the picture: ArrowRight raises left, and the drawing slides
 * to the left.
 */
const directions: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * The window onto the canvas of a task board. It has all gestures of the drawing; who wants to take a press for something else, such
 * as dragging a task, prevents the default of its pointer event.
 */
export class HalvoranScroller extends View<ScrollerEvents> {
  readonly scrollerWidth: number;
  readonly scrollerHeight: number;
  readonly entityManager: EntityStore & StorageOwner;
  readonly #engine: ScrollEngine;
  readonly #layer: ZoomLayer;
  readonly #contentEl = new Group();
  /**
   * Arrow keys held at the moment, kept so that two of them can move diagonally.
   */
  readonly #keys = new Set<string>();
  /**
   * Stays undefined until render, and for good when the user is a renderer.
   */
  #buttons: ZoomButtons | undefined;
  /**
   * True from event:scroll-start to event:scroll-end.
   */
  #isMoving = false;
  /**
   * Does nothing until a rest has been scheduled, so it can be called without a check.
   */
  #cancelRest = (): void => {};
  /**
   * With 'none' a change is told at once, 'told' means that one went out within the last noticeMs,
   * and 'waiting' that another has come since.
   */
  #notice: 'none' | 'told' | 'waiting' = 'none';

  constructor(options: ScrollerOptions) {
    super();
    const { entityManager, allowPan = true } = options;
    const { scrollerWidth = conf.canvas.size.width, scrollerHeight = conf.canvas.size.height } = options;
    this.entityManager = entityManager;
    this.scrollerWidth = scrollerWidth;
    this.scrollerHeight = scrollerHeight;
    this.el.className = 'canvas-scroller';
    this.#layer = new ZoomLayer({ width: scrollerWidth, height: scrollerHeight }, (zoom) => {
      this.el.classList.toggle('is-far', zoom < farZoom);
    });
    // The callbacks use #engine, which is set only once this constructor call returns, so the
    // engine must not call them while it is being built. The minZoom given here holds until reflow
    // derives one from the window.
    this.#engine = new ScrollEngine({
      onRender: (values) => this.#draw(values),
      onFrame: () => this.#tellChange(),
      onRest: () => this.#restSoon(),
      canScrollX: allowPan,
      canScrollY: allowPan,
      // The middle of the window stays on the drawing: so the pointer keeps its place while zooming, and nobody gets lost.
      overscroll: 0.5,
      minZoom: 0.1,
      maxZoom: 1.4,
      animationMs: 1000,
      isAnimated: !matchMedia('(prefers-reduced-motion: reduce)').matches,
    });
    this.own(() => this.#engine.destroy());
    this.own(() => this.#layer.remove());
    // Heard on the document, because the scroller need not have the focus when an arrow key is
    // pressed.
    this.listenToDom(document, 'keydown', (event) => this.#onKeyDown(event));
    this.listenToDom(document, 'keyup', ({ key }) => this.#keys.delete(key));
    // Keys that are released in another window are never told.
    this.listenToDom(window, 'blur', () => this.#keys.clear());
  }

  override render(): this {
    const { scrollerWidth: width, scrollerHeight: height } = this;
    const root = new SVG().id('canvas').size(width, height);
    // The root has no drawn parent, so the view takes that place and gives elements a way up to
    // getTransform.
    root.parent = this;
    this.#contentEl.appendTo(root);
    // As the first child the paper is painted beneath all that is added later. panToAll knows it
    // by its class and leaves it out.
    new Rect().size(width, height).fill('#fff').class('canvas-paper').appendTo(this.#contentEl);
    this.#layer.drawing.append(root.getElement());
    this.el.append(this.#layer.el);
    if (!this.entityManager.user?.isRenderer()) this.#renderZoomButtons();
    // Shows the starting values without waiting for a move; it comes after the buttons so that
    // they get the zoom as well.
    this.#draw(this.getScrollerValues());
    return this;
  }

  #renderZoomButtons(): void {
    const buttons = this.addView('zoom-buttons', new ZoomButtons(this.#engine, () => this.panToAll()));
    this.#buttons = buttons;
    // In #content-wrapper the buttons stand outside this element; a page without that wrapper gets
    // them inside the scroller.
    (document.querySelector('#content-wrapper') ?? this.el).append(buttons.render().el);
    for (const event of ['event:zoomedIn', 'event:zoomedOut', 'event:fitToView'] as const) {
      this.listenTo(buttons, event, () => this.trigger(event));
    }
  }

  /** Call it once, when the element stands in the page. */
  setupEventHandlers(): void {
    const input = new Input(this.el, { dragMinDistance: 3 });
    this.own(() => input.remove());
    const engine = this.#engine;
    // A single touch that someone else has taken never reaches startTouch, and the drag handlers
    // below go by isTracking.
    input.on('touch', (event) => {
      const { srcEvent, touches, timeStamp } = event.gesture;
      // Two fingers always zoom, whatever they began on.
      const isTaken = srcEvent.defaultPrevented && touches.length === 1;
      if (isTaken || input.isMouseAndNotLeftClick(event)) return;
      // The first finger may have begun to press or drag a task, which must not go on beside the
      // zoom.
      if (touches.length > 1) cancelPress();
      // The element may have moved in the page since the last reflow, so its place is measured
      // before the touch starts.
      this.#measurePlace();
      engine.startTouch(touches, timeStamp);
    });
    input.on('drag', ({ gesture }) => {
      if (!engine.isTracking) return;
      // Once the drag kit has a grip on the only finger, the drawing must stop following it. Two
      // fingers go on zooming.
      if (gesture.touches.length === 1 && hasGrip(gesture)) return engine.stop();
      this.el.classList.add('panning');
      this.#startMove();
      engine.moveTouch(gesture.touches, gesture.timeStamp);
      if (gesture.touches.length > 1) this.trigger('event:pinched');
    });
    input.on('dragend', (event) => {
      if (engine.isTracking) this.trigger('drag:end', event);
    });
    // Nothing checks here whether startTouch was called, so endTouch has to bear a call without
    // it.
    input.on('release', ({ gesture }) => {
      this.el.classList.remove('panning');
      engine.endTouch(gesture.timeStamp);
    });
    input.on('tap', (event) => this.#isMain(input, event) && this.trigger('event:tap', event));
    input.on('doubletap', (event) => this.#isMain(input, event) && this.trigger('event:doubletap', event));
    // Only a listener that is not passive can prevent the default; otherwise the browser would
    // scroll or zoom the page as well.
    this.listenToDom(this.el, 'wheel', (event) => this.#onWheel(event), { passive: false });
  }

  #isMain(input: Input, event: GestureEvent): boolean {
    return !input.isMouseAndNotLeftClick(event);
  }

  #onWheel(event: WheelEvent): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const { dx, dy, zoom } = readWheel(event);
    // In navigation mode 1 the wheel scrolls on both axes, otherwise it zooms. Browsers report a
    // pinch on a trackpad as a wheel event with ctrlKey, so that zooms in both modes. Without a
    // user the wheel zooms.
    const scrolls = this.entityManager.user?.getNavigationMode(this.entityManager) === 1 && !event.ctrlKey;
    this.#startMove();
    // A sideways swipe never zooms.
    if (scrolls || zoom === 1) return this.#engine.scrollBy(dx, scrolls ? dy : 0);
    const { left, top } = this.el.getBoundingClientRect();
    // The engine wants the fixed point counted from the corner of the window: a clientX of 720
    // with the element at 20 gives 700.
    this.#engine.zoomBy(zoom, false, { x: event.clientX - left, y: event.clientY - top });
    this.trigger('event:mouseWheelZoom');
  }

  #onKeyDown(event: KeyboardEvent): void {
    const { key, target, defaultPrevented } = event;
    // Combinations with Alt, Ctrl or Meta are left to the browser, such as going back with Alt and
    // ArrowLeft. Shift makes no difference.
    if (!Object.hasOwn(directions, key) || defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    if ((target instanceof Element && target.closest(fields)) || hasOpenDialogs()) return;
    // Added only after the checks, so a key pressed in a field or under a dialog does not count as
    // held.
    this.#keys.add(key);
    // With ArrowUp and then ArrowRight held, the list is [0, 1] across and [-1, 0] down, which
    // gives 25 and -25.
    const along = (axis: 0 | 1): number => {
      const held = [...this.#keys].map((held) => directions[held]?.[axis] ?? 0);
      // Of two opposite keys, right and down win.
      return keyStep * (held.includes(1) ? 1 : held.includes(-1) ? -1 : 0);
    };
    this.#startMove();
    this.#engine.scrollBy(along(0), along(1));
  }

  // Drawing and telling

  #draw(values: ScrollValues): void {
    // Animated moves, such as framing a box, come through no gesture handler, so their start is
    // told here.
    if (this.#engine.isAnimating) this.#startMove();
    // The layer is moved before the event goes out, so listeners that measure find the drawing in
    // its new place.
    this.#layer.show(values);
    this.#buttons?.showZoom(values.zoom);
    this.trigger('event:moved', values);
  }

  /**
   * Tells the first change at once and gathers the later ones. Changes at 0, 10 and 20 ms are told
   * at 0 and once more at 30, with the values of that moment, so the last position is not lost.
   */
  #tellChange(): void {
    if (this.#notice !== 'none') {
      this.#notice = 'waiting';
      return;
    }
    this.#notice = 'told';
    this.trigger('event:scroll-changed', this.getScrollerValues());
    this.after(noticeMs, () => {
      const hasMore = this.#notice === 'waiting';
      // Has to be reset before the next call, which would otherwise only note 'waiting' again,
      // with no timer left to end it.
      this.#notice = 'none';
      if (hasMore) this.#tellChange();
    });
  }

  #startMove(): void {
    // Also done in the middle of a move: a new step puts off the end that the last rest had
    // scheduled.
    this.#cancelRest();
    if (this.#isMoving) return;
    // Set before the event, so a listener that moves the drawing itself does not start a second
    // move.
    this.#isMoving = true;
    this.el.classList.add('moving');
    this.trigger('event:scroll-start');
  }

  #restSoon(): void {
    // A rest without a move before it has no end to tell, and a removed view gets no new timer.
    if (!this.#isMoving || this.isRemoved) return;
    // Leaves one timer at a time: rests at 0 and 100 ms give a single end at 250 ms.
    this.#cancelRest();
    this.#cancelRest = this.after(restMs, () => {
      this.#isMoving = false;
      this.el.classList.remove('moving');
      this.trigger('event:scroll-end');
    });
  }

  // What others ask

  getContentEl(): Group {
    return this.#contentEl;
  }

  getScroller(): ScrollEngine {
    return this.#engine;
  }

  getScrollerValues(): ScrollValues {
    return this.#engine.getValues();
  }

  /** From the drawing to the page: the last of the transforms above what is drawn. */
  getTransform(): Matrix {
    // A point of the drawing is scaled, then shifted by the place less the scroll offset. With the
    // element at 20, left at 3000 and a zoom of 0.5, x = 7000 lands at 20 - 3000 + 3500 = 520.
    const { left, top, zoom } = this.getScrollerValues();
    const { x, y } = this.getPosition();
    return new Matrix().translate(x - left, y - top).scale(zoom);
  }

  getWidth(): number {
    // Without the border, which getPosition steps over to match, and 0 while the element has no
    // layout.
    return this.el.clientWidth;
  }

  getHeight(): number {
    return this.el.clientHeight;
  }

  /** In the page. */
  getPosition(): Point {
    const { left, top } = this.el.getBoundingClientRect();
    return { x: left + this.el.clientLeft + window.scrollX, y: top + this.el.clientTop + window.scrollY };
  }

  /**
   * Takes a point of the page. The edges count as inside: at 20 with a width of 1000, both 20 and
   * 1020 are within.
   */
  isPositionWithinBounds(x: number, y: number): boolean {
    const at = this.getPosition();
    return x >= at.x && y >= at.y && x <= at.x + this.getWidth() && y <= at.y + this.getHeight();
  }

  /** Adapts to the size of the window. */
  reflow(): void {
    const [width, height] = [this.getWidth(), this.getHeight()];
    const smaller = Math.min(width, height);
    // A hidden element has no size and would give a lowest zoom of 0, so the last sizes are kept.
    if (!smaller) return;
    const engine = this.#engine;
    // At this zoom the whole width of the drawing equals the smaller side of the window.
    const minZoom = smaller / this.scrollerWidth;
    engine.minZoom = minZoom;
    engine.setSizes({ width, height }, { width: this.scrollerWidth, height: this.scrollerHeight });
    this.#measurePlace();
    // A larger window raises the limit: when the smaller side grows from 600 to 900 on a width of
    // 12000, a zoom of 0.05 has to become 0.075.
    if (engine.getValues().zoom < minZoom) engine.zoomTo(minZoom);
  }

  /** After a jump: draws the picture in its right size now, not once the zoom has rested. */
  sharpen(): void {
    this.#layer.sharpen();
  }

  #measurePlace(): void {
    this.#engine.setPlace(this.getPosition());
  }

  // Framing

  panToCenter(isAnimated = true): void {
    this.reflow();
    const { zoom } = this.getScrollerValues();
    // May be negative: at 0.05 a drawing of 12000 is 600 wide, and in a window of 1000 left
    // becomes -200, which leaves the same space on both sides.
    const left = (this.scrollerWidth * zoom - this.getWidth()) / 2;
    const top = (this.scrollerHeight * zoom - this.getHeight()) / 2;
    this.#engine.scrollTo(left, top, isAnimated);
  }

  /** Brings everything drawn into view. */
  panToAll(isAnimated = true): void {
    const drawings = [...this.#contentEl.getElement().children].filter((el) => !el.matches('.canvas-paper'));
    const boxes = drawings.flatMap((el) => (el instanceof SVGGraphicsElement ? [el.getBBox()] : []));
    // An empty group has a box of no size at the origin, which would stretch the frame to that
    // corner.
    const shown = boxes.filter(({ width, height }) => width && height);
    // Without this, the minimum of an empty list would be Infinity and no place could be
    // calculated.
    if (!shown.length) return this.panToCenter(isAnimated);
    const left = Math.min(...shown.map(({ x }) => x));
    const top = Math.min(...shown.map(({ y }) => y));
    const right = Math.max(...shown.map(({ x, width }) => x + width));
    const bottom = Math.max(...shown.map(({ y, height }) => y + height));
    const all = { x: left, y: top, width: right - left, height: bottom - top };
    // Comes before minZoom is read, because reflow sets it.
    this.reflow();
    const { minZoom, maxZoom } = this.#engine;
    this.#engine.placeWithin(placeToFit(all, this.el, minZoom, maxZoom), isAnimated);
  }

  panToBBox(box: Bounds, isAnimated = true): void {
    this.reflow();
    // centerX and centerY are distances from left and top, thus half the sides.
    const [width, height] = [box.centerX * 2, box.centerY * 2];
    if (!width || !height) return this.panToCenter(isAnimated);
    const engine = this.#engine;
    const usableWidth = this.getWidth() - 2 * margin;
    // The tighter side decides: a box of 910 by 270 in a window of 1000 by 600 allows 940 / 940 =
    // 1 across and 600 / 300 = 2 down, so the zoom is 1.
    const fit = Math.min(usableWidth / (width + margin), this.getHeight() / (height + margin));
    const zoom = Math.min(engine.maxZoom, Math.max(engine.minZoom, fit));
    // The middle of the box in zoomed pixels, less half the window, puts it in the middle of the
    // window.
    const left = (box.left + box.centerX) * zoom - this.getWidth() / 2;
    const top = (box.top + box.centerY) * zoom - this.getHeight() / 2;
    this.#engine.placeWithin({ left, top, zoom }, isAnimated);
  }

  /** Moves as little as possible. */
  ensureBBoxFitsInView(box: Bounds, isAnimated = true): void {
    this.reflow();
    const { left, top, right, bottom } = box;
    const { zoom, ...at } = this.getScrollerValues();
    // The margin is added in units of the drawing here, so at a zoom of 0.5 it is 15 pixels wide
    // on the screen.
    const wide = { left: left - margin, top: top - margin, right: right + margin, bottom: bottom + margin };
    const [width, height] = [this.getWidth() / zoom, this.getHeight() / zoom];
    // With its margins the box can't be shown at this zoom, so the zoom has to change too.
    if (width < wide.right - wide.left || height < wide.bottom - wide.top) return this.panToBBox(box, isAnimated);
    // Goes back to the start of the box if that lies before the window, or forward by what sticks
    // out at the end. Only one can apply, since the box is known to fit. From 3000 with a size of
    // 1000, an end at 4080 gives 3080, and a start at 2870 gives 2870.
    const along = (from: number, size: number, start: number, end: number): number =>
      Math.min(from, start) + Math.max(0, end - (from + size));
    // The engine counts offsets in zoomed pixels and the box in units of the drawing, hence the
    // division here and the multiplication at the end.
    const from = { x: at.left / zoom, y: at.top / zoom };
    const x = along(from.x, width, wide.left, wide.right);
    const y = along(from.y, height, wide.top, wide.bottom);
    // A box already in view leaves the engine alone.
    if (x === from.x && y === from.y) return;
    this.#engine.placeWithin({ left: x * zoom, top: y * zoom, zoom }, isAnimated);
  }

  /** Goes on in this direction until it is stopped. */
  autoPan(direction: Point): void {
    this.#engine.autoPan(direction);
  }

  stopAutoPan(): void {
    this.#engine.stopAutoPan();
  }
}
