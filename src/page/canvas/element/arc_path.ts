// In no screen of the program.
import { Path } from './path';
import type { Setting } from './settings';

/**
 * A full ring, drawn twice from its lowest point: first clockwise, then back. A text along it reads at 25 % of
 * the length over the top from outside, at 75 % the other way round.
 */
export class ArcPath extends Path {
  declare readonly radius: Setting<number | undefined>;

  static {
    this.define({
      radius: {
        initial: undefined,
        write(ring, radius) {
          if (!(ring instanceof ArcPath)) return;
          const r = Number(radius);
          const half = (sweep: 0 | 1, y: number): string => `A${r} ${r} 0 1 ${sweep} 0 ${y}`;
          ring.path(`M0 ${r}${half(1, -r)}${half(1, r)}${half(0, -r)}${half(0, r)}Z`);
        },
      },
    });
  }
}
