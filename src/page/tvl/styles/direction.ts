/*
 * Holds the tables of a style without visible boxes, which Lookup reads by depth.
 */
import { branchPalette, textSizes } from './palettes';
import { Style } from './style';

/** Bare texts, arrows that appear on their way. */
export class Direction extends Style {
  static override readonly StrokeColours = { 0: ['transparent'] };
  /**
   * With only level 0 given, deeper items fall back to this entry too.
   */
  static override readonly FillStartColours = { 0: ['transparent'] };
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'] };
  static override readonly TextProperties = textSizes(24, 18, 14, 12);
  static override readonly BoxShapes = { 0: ['rounded'] } as const;
  static override readonly ArrowStartStyles = { 1: ['none'] } as const;
  static override readonly ArrowEndStyles = { 1: ['arrow'] } as const;
  /**
   * Starts unseen and ends in the branch's colour, so the line fades in towards its arrow.
   */
  static override readonly EdgeStartColours = { 1: ['transparent'] };
  static override readonly EdgeEndColours = { 1: branchPalette };
}
