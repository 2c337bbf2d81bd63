import { easeCubicInOut } from 'd3-ease';
import type { Point } from '../math/vector';

/** Offsets in pixels of the screen, and how many of them one unit of the drawing takes. */
export interface ScrollValues {
  left: number;
  top: number;
  zoom: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface EngineOptions {
  /** Draws the values. Called for every change. */
  onRender: (values: ScrollValues) => void;
  /** Once a frame, for all changes since the last one. */
  onFrame?: (values: ScrollValues) => void;
  /** A move, an animation or the momentum has come to rest. */
  onRest?: () => void;
  canScrollX?: boolean;
  canScrollY?: boolean;
  canZoom?: boolean;
  /** How much of the window may lie beyond the edges of the drawing: none when 0, and half of it when 0.5. */
  overscroll?: number;
  /** For a drawing without edges: answers the nearest values that are allowed, in place of the rule above. */
  limit?: (values: ScrollValues) => ScrollValues;
  minZoom?: number;
  maxZoom?: number;
  animationMs?: number;
  hasMomentum?: boolean;
  /** While off, moves that ask for an animation happen at once. */
  isAnimated?: boolean;
}

/** Where a pointer is, in the page. */
interface PagePoint {
  pageX: number;
  pageY: number;
}

/** How long the momentum of a flick lasts: after each of these times a third of its speed is left. */
const momentumMs = 325;
/** A pointer that rested this long before it went up has no momentum. */
const flickMs = 80;
const slowestFlick = 0.05;

type Motion =
  | { kind: 'rest' }
  | { kind: 'tracking'; points: readonly PagePoint[]; trail: { at: number; x: number; y: number }[] }
  | { kind: 'coasting'; from: ScrollValues }
  | { kind: 'animating'; target: ScrollValues };

/**
 * Where a drawing stands in its window, and how large. It knows no element: who makes it draws the values. A point (x, y) of the
 * drawing shows at (x * zoom - left, y * zoom - top).
 */
export class ScrollEngine {
  minZoom: number;
  maxZoom: number;
  animationMs: number;
  isAnimated: boolean;
  readonly #options: EngineOptions;
  #values: ScrollValues = { left: 0, top: 0, zoom: 1 };
  #client: Size = { width: 0, height: 0 };
  #content: Size = { width: 0, height: 0 };
  /** Where the window stands in the page. */
  #place: Point = { x: 0, y: 0 };
  #motion: Motion = { kind: 'rest' };
  #frame = 0;
  #notice = 0;
  #panFrame = 0;
  #direction: Point = { x: 0, y: 0 };

  constructor(options: EngineOptions) {
    this.#options = options;
    const { minZoom = 0.1, maxZoom = 3, animationMs = 250, isAnimated = true } = options;
    this.minZoom = minZoom;
    this.maxZoom = maxZoom;
    this.animationMs = animationMs;
    this.isAnimated = isAnimated;
  }

  getValues(): ScrollValues {
    return { ...this.#values };
  }

  get isTracking(): boolean {
    return this.#motion.kind === 'tracking';
  }

  get isAnimating(): boolean {
    return this.#motion.kind === 'animating';
  }

  // Sizes

  /** The content's size counts at a zoom of 1. */
  setSizes(client: Size, content: Size): void {
    this.#client = client;
    this.#content = content;
  }

  setPlace(place: Point): void {
    this.#place = place;
  }

  getMaxScroll(zoom = this.#values.zoom): { left: number; top: number } {
    const { width, height } = this.#client;
    return {
      left: Math.max(0, this.#content.width * zoom - width),
      top: Math.max(0, this.#content.height * zoom - height),
    };
  }

  /** The point of the drawing at a point of the window. */
  toContent({ x, y }: Point): Point {
    const { left, top, zoom } = this.#values;
    return { x: (x + left) / zoom, y: (y + top) / zoom };
  }

  /** The part of the drawing that shows, and so many pixels around it. */
  getVisibleRect(margin = 0): { left: number; top: number; right: number; bottom: number } {
    const { width, height } = this.#client;
    const { x: left, y: top } = this.toContent({ x: -margin, y: -margin });
    const { x: right, y: bottom } = this.toContent({ x: width + margin, y: height + margin });
    return { left, top, right, bottom };
  }

  // Moves

  /** As near to it as the limits allow. */
  placeWithin(target: ScrollValues, isAnimated = false): void {
    this.place(this.#limited(target), isAnimated);
  }

  /** Exactly there, whatever the limits. */
  place(target: ScrollValues, isAnimated = false): void {
    this.#halt();
    if (![target.left, target.top, target.zoom].every(Number.isFinite) || target.zoom <= 0) return this.#settle();
    if (isAnimated && this.isAnimated && this.animationMs > 0) return this.#animateTo(target);
    this.#draw(target);
    this.#settle();
  }

  scrollTo(left: number, top: number, isAnimated = false): void {
    this.placeWithin({ left, top, zoom: this.#values.zoom }, isAnimated);
  }

  scrollBy(dx: number, dy: number, isAnimated = false): void {
    const { left, top } = this.#values;
    const { x, y } = this.#allowed({ x: dx, y: dy });
    this.scrollTo(left + x, top + y, isAnimated);
  }

  /** The point of the window that is given keeps its place in the drawing; the middle when none is. */
  zoomTo(level: number, isAnimated = false, about: Point = this.#middle()): void {
    if (this.#options.canZoom === false) return;
    this.placeWithin(this.#zoomed(level, about), isAnimated);
  }

  /** Steps that follow each other quickly add up. */
  zoomBy(factor: number, isAnimated = false, about?: Point): void {
    const motion = this.#motion;
    const { zoom } = motion.kind === 'animating' ? motion.target : this.#values;
    this.zoomTo(zoom * factor, isAnimated, about);
  }

  /** The drawing itself has moved by so many of its units: the window goes along. A hand on it keeps its hold, and a flick its momentum. */
  shift(dx: number, dy: number): void {
    const moved = ({ left, top, zoom }: ScrollValues): ScrollValues => ({
      left: left + dx * zoom,
      top: top + dy * zoom,
      zoom,
    });
    const motion = this.#motion;
    if (motion.kind === 'coasting') motion.from = moved(motion.from);
    this.#draw(moved(this.#values));
    if (motion.kind === 'animating') this.place(moved(motion.target), true);
  }

  stop(): void {
    const { kind } = this.#motion;
    this.#halt();
    if (kind !== 'rest') this.#settle();
  }

  /** Goes on in a direction, so many pixels in each 25 ms, until it is stopped; meant for what is dragged to the edge. */
  autoPan(direction: Point): void {
    this.#direction = direction;
    if (this.#panFrame) return;
    let last = performance.now();
    const run = (now: number): void => {
      this.#panFrame = requestAnimationFrame(run);
      const steps = Math.min(4, Math.max(0, now - last) / 25);
      last = now;
      const { x, y } = this.#direction;
      if (x || y) this.scrollBy(x * steps, y * steps);
    };
    this.#panFrame = requestAnimationFrame(run);
  }

  stopAutoPan(): void {
    cancelAnimationFrame(this.#panFrame);
    this.#panFrame = 0;
  }

  /** Ends everything, also the notice that still waits. */
  destroy(): void {
    this.#halt();
    this.stopAutoPan();
    cancelAnimationFrame(this.#notice);
  }

  // Pointers

  startTouch(points: readonly PagePoint[], timeStamp: number): void {
    this.#halt();
    const { x, y } = middleOf(points);
    this.#motion = { kind: 'tracking', points, trail: [{ at: timeStamp, x, y }] };
  }

  /** One pointer moves the drawing, two also zoom it. */
  moveTouch(points: readonly PagePoint[], timeStamp: number): void {
    const motion = this.#motion;
    if (motion.kind !== 'tracking') return;
    // A finger more or less: the drawing must not jump to the new middle.
    if (points.length !== motion.points.length) return this.startTouch(points, timeStamp);
    const from = middleOf(motion.points);
    const to = middleOf(points);
    const { canZoom = true } = this.#options;
    const spread = spreadOf(motion.points);
    const about = { x: from.x - this.#place.x, y: from.y - this.#place.y };
    const isPinch = canZoom && spread > 0;
    const values = isPinch ? this.#zoomed((this.#values.zoom * spreadOf(points)) / spread, about) : this.#values;
    const { x, y } = this.#allowed({ x: from.x - to.x, y: from.y - to.y });
    this.#draw(this.#limited({ left: values.left + x, top: values.top + y, zoom: values.zoom }));
    const trail = motion.trail.filter(({ at }) => timeStamp - at < flickMs);
    this.#motion = { kind: 'tracking', points, trail: [...trail, { at: timeStamp, ...to }] };
  }

  endTouch(timeStamp: number): void {
    const motion = this.#motion;
    if (motion.kind !== 'tracking') return;
    this.#motion = { kind: 'rest' };
    const trail = motion.trail.filter(({ at }) => timeStamp - at < flickMs);
    const [first] = trail;
    const last = trail.at(-1);
    const ms = last && first ? last.at - first.at : 0;
    const speed = ms && last && first ? { x: (first.x - last.x) / ms, y: (first.y - last.y) / ms } : { x: 0, y: 0 };
    const isFlick = Math.hypot(speed.x, speed.y) > slowestFlick && motion.points.length === 1;
    if (isFlick && this.#options.hasMomentum !== false) this.#coast(speed);
    else this.#settle();
  }

  // Inside

  /** The part of a way on which people may move the drawing. */
  #allowed({ x, y }: Point): Point {
    const { canScrollX = true, canScrollY = true } = this.#options;
    return { x: canScrollX ? x : 0, y: canScrollY ? y : 0 };
  }

  #middle(): Point {
    return { x: this.#client.width / 2, y: this.#client.height / 2 };
  }

  #zoomed(level: number, about: Point): ScrollValues {
    const zoom = Math.min(this.maxZoom, Math.max(this.minZoom, level));
    const { x, y } = this.toContent(about);
    return { left: x * zoom - about.x, top: y * zoom - about.y, zoom };
  }

  #limited({ left, top, zoom }: ScrollValues): ScrollValues {
    if (this.#options.limit) return this.#options.limit({ left, top, zoom });
    const most = this.getMaxScroll(zoom);
    const { overscroll = 0 } = this.#options;
    const within = (value: number, max: number, size: number): number =>
      Math.min(max + size * overscroll, Math.max(-size * overscroll, value));
    const { width, height } = this.#client;
    return { left: within(left, most.left, width), top: within(top, most.top, height), zoom };
  }

  #draw(values: ScrollValues): void {
    this.#values = values;
    this.#options.onRender({ ...values });
    this.#notice ||= requestAnimationFrame(() => {
      this.#notice = 0;
      this.#options.onFrame?.(this.getValues());
    });
  }

  /** Left, top and zoom run in step: a point that stays in place at the end also does so on the way. */
  #animateTo(target: ScrollValues): void {
    const from = this.#values;
    const { animationMs } = this;
    this.#motion = { kind: 'animating', target };
    this.#eachFrame((ms) => {
      const part = easeCubicInOut(Math.min(1, ms / animationMs));
      const between = (a: number, b: number): number => a + (b - a) * part;
      const isOver = ms >= animationMs;
      this.#draw(
        isOver
          ? target
          : {
              left: between(from.left, target.left),
              top: between(from.top, target.top),
              zoom: between(from.zoom, target.zoom),
            },
      );
      return isOver;
    });
  }

  #coast(speed: Point): void {
    const motion = { kind: 'coasting' as const, from: this.#values };
    this.#motion = motion;
    this.#eachFrame((ms) => {
      const { left, top, zoom } = motion.from;
      const way = momentumMs * (1 - Math.exp(-ms / momentumMs));
      const before = this.#values;
      const { x, y } = this.#allowed({ x: speed.x * way, y: speed.y * way });
      this.#draw(this.#limited({ left: left + x, top: top + y, zoom }));
      const { left: newLeft, top: newTop } = this.#values;
      return ms > 50 && Math.hypot(newLeft - before.left, newTop - before.top) < 0.25;
    });
  }

  /** Until the step says that it is over, or something else begins. */
  #eachFrame(step: (ms: number) => boolean): void {
    const start = performance.now();
    const run = (): void => {
      this.#frame = requestAnimationFrame(run);
      if (!step(performance.now() - start)) return;
      this.#halt();
      this.#settle();
    };
    this.#frame = requestAnimationFrame(run);
  }

  #halt(): void {
    cancelAnimationFrame(this.#frame);
    this.#motion = { kind: 'rest' };
  }

  #settle(): void {
    this.#options.onRest?.();
  }
}

function middleOf(points: readonly PagePoint[]): Point {
  const middle = (read: (point: PagePoint) => number): number =>
    points.reduce((sum, point) => sum + read(point), 0) / (points.length || 1);
  return { x: middle(({ pageX }) => pageX), y: middle(({ pageY }) => pageY) };
}

/** How far apart the first two pointers are; 0 when there is one. */
function spreadOf([a, b]: readonly PagePoint[]): number {
  return a && b ? Math.hypot(a.pageX - b.pageX, a.pageY - b.pageY) : 0;
}
