/*
 * Gives a map thick tapered lines in eight colours and unfilled boxes on a coloured background, as
 * tables by depth that the lookups inherited from Style read.
 */
import { alternatePalette, textSizes } from './palettes';
import { Style } from './style';

/** Grown branches on warm paper. */
export class OrganicVey extends Style {
  static override readonly Background = '#FFF6DD';
  static override readonly BranchThickness = 60;
  static override readonly StrokeColours = { 0: ['#BABABA'], 1: alternatePalette };
  static override readonly FillStartColours = { 0: ['transparent'] };
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'] };
  /**
   * The central idea gets 30, main branches 24, and everything from depth 2 down 18.
   */
  static override readonly TextProperties = textSizes(30, 24, 18);
  static override readonly BoxShapes = { 0: ['rounded'], 1: ['none'] } as const;
  static override readonly EdgeShapes = { 1: ['tapered'] } as const;
  static override readonly EdgeStartColours = { 1: alternatePalette };
  static override readonly EdgeEndColours = this.EdgeStartColours;
}
