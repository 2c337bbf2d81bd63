import type { Point } from './picture';

type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

/** One axis: negative at its start, which wins where both bands meet. */
class Band {
  #sparedAtStart = Infinity;
  #sparedAtEnd = Infinity;

  reach(at: number, start: number, end: number, width: number): number {
    const [before, after] = [start + width - at, at - (end - width)];
    this.#sparedAtStart = Math.min(this.#sparedAtStart, Math.max(0, before + width));
    this.#sparedAtEnd = Math.min(this.#sparedAtEnd, Math.max(0, after + width));
    const within = (reach: number): number => Math.max(0, Math.min(width, reach));
    return -within(before - this.#sparedAtStart) || within(after - this.#sparedAtEnd);
  }
}

/**
 * How far a drag reaches into the bands along the edges of its drawing, which then moves on. Whoever drags something that stands there
 * or close by means it, not what lies beyond: an edge counts only as far as the pointer has come nearer to it by more than a band.
 */
export class EdgeBands {
  readonly #x = new Band();
  readonly #y = new Band();

  /** `width` in pixels. */
  constructor(
    private readonly drawing: Element,
    private readonly width: number,
    press: Point,
  ) {
    this.#measure(press, drawing.getBoundingClientRect());
  }

  /** In pixels, up to the width of a band. Over a panel nothing is meant to move on. */
  reach(pointer: Point): Point {
    const reach = this.#measure(pointer, this.drawing.getBoundingClientRect());
    return (reach.x || reach.y) && isBeside(this.drawing, pointer) ? { x: 0, y: 0 } : reach;
  }

  #measure({ x, y }: Point, { left, top, right, bottom }: Edges): Point {
    return { x: this.#x.reach(x, left, right, this.width), y: this.#y.reach(y, top, bottom, this.width) };
  }
}

/** Whether the pointer is over something else than the drawing, such as a panel. Outside the window it is not. */
export function isBeside(drawing: Element, { x, y }: Point): boolean {
  const hit = document.elementFromPoint(x, y);
  return hit !== null && !drawing.contains(hit);
}

/** Whoever only lifts something stays within so many pixels. */
const liftPx = 24;

/**
 * The same for lists, whose bands are so wide that a way to the edge often begins in one. There a drag reaches only as far as it comes
 * nearer to the edge, and all of its reach counts once it has been away.
 */
export class Approach {
  #spared: number;

  /** Negative at the start of the list, as each reach. */
  constructor(first: number) {
    this.#spared = first && first + Math.sign(first) * liftPx;
  }

  reach(now: number): number {
    if (Math.sign(now) !== Math.sign(this.#spared)) this.#spared = 0;
    return Math.sign(now) * Math.max(0, Math.abs(now) - Math.abs(this.#spared));
  }
}
