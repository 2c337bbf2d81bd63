/*
 * Gives boxes a white fill and both outline and line one palette colour, leaving the line's shape,
 * width and arrows to the defaults of Style.
 */
import { alternatePalette, textSizes } from './palettes';
import { Style } from './style';

/** White boxes with coloured outlines. */
export class Speed extends Style {
  static override readonly StrokeColours = { 0: ['#BABABA'], 1: alternatePalette };
  static override readonly FillStartColours = { 0: ['#FFFFFF'] };
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'] };
  static override readonly TextProperties = textSizes(30, 24, 18);
  /**
   * Depth 0 serves deeper items too: one at level 5 is rounded as well.
   */
  static override readonly BoxShapes = { 0: ['rounded'] } as const;
  static override readonly EdgeStartColours = { 1: alternatePalette };
  static override readonly EdgeEndColours = this.EdgeStartColours;
}
