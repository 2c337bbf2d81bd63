/*
 * Gives a map tapered lines and pastel main branches around a white central idea, all as tables by
 * depth that the lookups inherited from Style read.
 */
import { branchPalette, pastelFills, textSizes } from './palettes';
import { Style } from './style';

/** Branches that grow out of the central idea. */
export class Organic extends Style {
  static override readonly BranchThickness = 30;
  static override readonly StrokeColours = { 0: ['#BABABA'], 1: branchPalette };
  static override readonly FillStartColours = { 0: ['#FFFFFF'], 1: pastelFills, 2: ['#FFFFFF'] };
  /**
   * Static fields are filled from top to bottom, so this line must stay below FillStartColours;
   * above it, the empty table of Style would be taken.
   */
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'] };
  static override readonly TextProperties = textSizes(24, 18, 14, 12);
  static override readonly BoxShapes = { 0: ['stadium'], 1: ['none'] } as const;
  static override readonly EdgeShapes = { 1: ['tapered'] } as const;
  static override readonly EdgeStartColours = { 1: branchPalette };
  static override readonly EdgeEndColours = this.EdgeStartColours;
}
