import { packEnclose } from 'd3-hierarchy';
import type { Point } from '../math/vector';

export interface EnclosingCircle {
  cx: number;
  cy: number;
  /** Not a number when there was nothing to enclose. */
  radius: number;
}

/** The smallest circle around points, or around whole circles. */
export class MEC {
  constructor(readonly points: readonly (Point & { r?: number })[]) {}

  calculate(): EnclosingCircle {
    if (!this.points.length) return { cx: 0, cy: 0, radius: NaN };
    const { x, y, r } = packEnclose(this.points.map((point) => ({ x: point.x, y: point.y, r: point.r ?? 0 })));
    return { cx: x, cy: y, radius: r };
  }
}
