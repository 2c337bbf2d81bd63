import type { Point } from '../math/vector';

export interface Bounds {
  top: number;
  bottom: number;
  left: number;
  right: number;
  /** Half the width and half the height, not a place. */
  centerX: number;
  centerY: number;
}

/** The upright box around points. */
export class Box {
  constructor(readonly points: readonly Point[]) {}

  calculate(): Bounds {
    const [first] = this.points;
    if (!first) return { top: 0, bottom: 0, left: 0, right: 0, centerX: 0, centerY: 0 };
    let [left, right, top, bottom] = [first.x, first.x, first.y, first.y];
    for (const { x, y } of this.points) {
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = Math.max(bottom, y);
    }
    return { top, bottom, left, right, centerX: (right - left) / 2, centerY: (bottom - top) / 2 };
  }
}
