import type { Point } from './picture';

type Edge = 'left' | 'top' | 'right' | 'bottom';

/** How far something reaches into the band along each edge; negative before it. */
export type Depths = Record<Edge, number>;

export const depthsAt = ({ x, y }: Point, { left, top, right, bottom }: Depths, width: number): Depths => ({
  left: left + width - x,
  top: top + width - y,
  right: x - (right - width),
  bottom: y - (bottom - width),
});

/** Whoever sorts something, or shifts it a little, comes nearer to an edge by less. */
const wayPx = 100;
/** More than a lift: it is enough for whoever goes as close to the edge as this, or past it. */
const [shortWayPx, closePx] = [24, 8];

/**
 * Whoever drags something that stands near an edge means it, not what lies beyond. An edge counts once the drag has come a long way
 * towards it, from where it was farthest away, or a short one up to the edge itself. From then on all that reaches into its band counts.
 */
export class Approach {
  readonly #meant = new Set<Edge>();
  readonly #farthest: Depths;

  /** `widths` of the bands along each axis. */
  constructor(
    press: Depths,
    private readonly widths: Point,
  ) {
    this.#farthest = { ...press };
  }

  reach(now: Depths): Depths {
    const reachOf = (edge: Edge, width: number): number => {
      const at = now[edge];
      const farthest = (this.#farthest[edge] = Math.min(this.#farthest[edge], at));
      if (at - farthest >= (at >= width - closePx ? shortWayPx : wayPx)) this.#meant.add(edge);
      return this.#meant.has(edge) ? Math.max(0, at) : 0;
    };
    const { x, y } = this.widths;
    return {
      left: reachOf('left', x),
      top: reachOf('top', y),
      right: reachOf('right', x),
      bottom: reachOf('bottom', y),
    };
  }
}

/** A frame of an ordinary screen. */
const frameMs = 16;
/** After a pause nothing must jump. */
const mostFrames = 3;

/** For what moves on a little in each frame: a screen that shows more of them must not make it faster, nor a busy machine slower. */
export class Pace {
  #last: number | undefined;

  /** How many frames an ordinary screen has shown since the last step; one at the first. */
  step(now = performance.now()): number {
    const frames = this.#last === undefined ? 1 : (now - this.#last) / frameMs;
    this.#last = now;
    return Math.min(mostFrames, frames);
  }
}

/** How far a drag reaches into the bands along the edges of its drawing, which then moves on. */
export class EdgeBands {
  readonly #approach: Approach;

  /** `width` in pixels. */
  constructor(
    private readonly drawing: Element,
    private readonly width: number,
    press: Point,
  ) {
    this.#approach = new Approach(this.#measure(press), { x: width, y: width });
  }

  /** In pixels, up to the width of a band; the edge where an axis begins wins. Over a panel nothing is meant to move on. */
  reach(pointer: Point): Point {
    const { left, top, right, bottom } = this.#approach.reach(this.#measure(pointer));
    const within = (depth: number): number => Math.min(this.width, depth);
    const reach = { x: -within(left) || within(right), y: -within(top) || within(bottom) };
    return (reach.x || reach.y) && isOnPanel(this.drawing, pointer) ? { x: 0, y: 0 } : reach;
  }

  #measure(pointer: Point): Depths {
    return depthsAt(pointer, this.drawing.getBoundingClientRect(), this.width);
  }
}

/** What lies above a drawing, or at its sides, is its edge there: whatever is carried there stays in sight. */
export function ontoDrawing(drawing: Element, { x, y }: Point): Point {
  const { left, top, right } = drawing.getBoundingClientRect();
  return { x: Math.min(Math.max(x, left), right - 1), y: Math.max(y, top) };
}

/** Whether the pointer is over a panel that lies on the drawing, or below it. Tools are no panel, and outside the window there is none. */
export function isOnPanel(drawing: Element, pointer: Point): boolean {
  const { x, y } = ontoDrawing(drawing, pointer);
  const hit = document.elementFromPoint(x, y);
  return hit !== null && !drawing.contains(hit) && !hit.closest('.tray');
}
