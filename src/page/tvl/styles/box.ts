/*
 * Gives the colours, text sizes and box shapes of a style with strongly filled main branches and
 * white boxes below them, as tables that Lookup reads by depth.
 */
import { branchPalette, strongFills, textSizes } from './palettes';
import { Style } from './style';

/** Filled boxes, a colour for each branch of the central idea. */
export class Box extends Style {
  static override readonly StrokeColours = { 0: ['#BABABA'], 1: branchPalette };
  static override readonly FillStartColours = { 0: ['#FFFFFF'], 1: strongFills, 2: ['#FFFFFF'] };
  /**
   * The same table as for the start, so fills are even; it must stand below that one to read this
   * class's own.
   */
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'], 1: ['#FFFFFF'], 2: ['#3A3A3C'] };
  static override readonly TextProperties = textSizes(24, 18, 14, 12);
  static override readonly BoxShapes = { 0: ['rounded'] } as const;
  static override readonly EdgeStartColours = { 1: branchPalette };
  static override readonly EdgeEndColours = this.EdgeStartColours;
}
