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

/** Whoever only lifts something, or shifts it a little, comes nearer to an edge by no more pixels. */
const liftPx = 24;

/**
 * Whoever drags something that stands near an edge means it, not what lies beyond. An edge counts once the drag has come nearer to it by
 * more than a lift, or has been away, and from then on with all that reaches into its band.
 */
export class Approach {
  readonly #meant = new Set<Edge>();

  constructor(private readonly first: Depths) {}

  reach(now: Depths): Depths {
    const reachOf = (edge: Edge): number => {
      const [first, at] = [this.first[edge], now[edge]];
      if (at > first + liftPx || at < Math.min(0, first - liftPx)) this.#meant.add(edge);
      return this.#meant.has(edge) ? Math.max(0, at) : 0;
    };
    return { left: reachOf('left'), top: reachOf('top'), right: reachOf('right'), bottom: reachOf('bottom') };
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
    this.#approach = new Approach(this.#measure(press));
  }

  /** In pixels, up to the width of a band; the edge where an axis begins wins. Over a panel nothing is meant to move on. */
  reach(pointer: Point): Point {
    const { left, top, right, bottom } = this.#approach.reach(this.#measure(pointer));
    const within = (depth: number): number => Math.min(this.width, depth);
    const reach = { x: -within(left) || within(right), y: -within(top) || within(bottom) };
    return (reach.x || reach.y) && isBeside(this.drawing, pointer) ? { x: 0, y: 0 } : reach;
  }

  #measure(pointer: Point): Depths {
    return depthsAt(pointer, this.drawing.getBoundingClientRect(), this.width);
  }
}

/** What lies above a drawing is its upper edge: whatever is carried there stays in sight below the tools. */
export const ontoDrawing = (drawing: Element, { x, y }: Point): Point => ({
  x,
  y: Math.max(y, drawing.getBoundingClientRect().top),
});

/** Whether the pointer is over a panel that lies beside the drawing, or on it. Tools are no panel, and outside the window there is none. */
export function isBeside(drawing: Element, pointer: Point): boolean {
  const { x, y } = ontoDrawing(drawing, pointer);
  const hit = document.elementFromPoint(x, y);
  return hit !== null && !drawing.contains(hit) && !hit.closest('.tray');
}
