/*
 * Moves nodes step by step to a target disc. Sending a node records one glide for it and starts
 * the frame loop if none runs; each frame then moves all of them, drops those that have arrived
 * and reports the moved nodes in one call.
 */
import type { Disc, Node } from './node';

interface Glide {
  from: Disc;
  to: Disc;
  startedAt: number;
  ms: number;
  onEnd: (() => void) | undefined;
}

export const isAt = (a: Disc, b: Disc): boolean =>
  Math.abs(a.x - b.x) + Math.abs(a.y - b.y) + Math.abs(a.r - b.r) < 0.1;

/** Carries circles to their places and sizes, all in the same frames. */
export class Glides {
  readonly #glides = new Map<Node, Glide>();
  #frame = 0;

  constructor(private readonly onMoved: (nodes: readonly Node[]) => void) {}

  /** Answers whether the circle has jumped there. */
  send(node: Node, { x, y, r }: Disc, ms: number, onEnd?: () => void): boolean {
    const to = { x, y, r };
    const running = this.#glides.get(node);
    // A node already on its way there keeps its running glide, with the old clock and the old
    // onEnd; the new onEnd is not called.
    if (ms && running && isAt(running.to, to)) return false;
    this.#glides.delete(node);
    const isThere = isAt(node, to);
    if (isThere || !ms) {
      if (!isThere) node.moveTo(to);
      onEnd?.();
      return !isThere;
    }
    this.#glides.set(node, { from: { x: node.x, y: node.y, r: node.r }, to, startedAt: performance.now(), ms, onEnd });
    this.#frame ||= requestAnimationFrame(this.#step);
    return false;
  }

  stop(): void {
    cancelAnimationFrame(this.#frame);
  }

  readonly #step = (): void => {
    const now = performance.now();
    const moved = [...this.#glides.keys()];
    for (const [node, { from, to, startedAt, ms, onEnd }] of this.#glides) {
      // The share of the way still to go, quick at first: after half the time it is 0.5 ** 3 =
      // 0.125.
      const left = Math.max(0, 1 - (now - startedAt) / ms) ** 3;
      const between = (name: keyof Disc): number => to[name] + (from[name] - to[name]) * left;
      node.moveTo({ x: between('x'), y: between('y'), r: between('r') });
      if (left) continue;
      this.#glides.delete(node);
      onEnd?.();
    }
    this.#frame = this.#glides.size && requestAnimationFrame(this.#step);
    this.onMoved(moved);
  };
}
