/*
 * Holds the tables of a style with an oval central idea and unfilled, coloured items below it,
 * which Lookup reads by depth.
 */
import { textSizes } from './palettes';
import { Style } from './style';
import type { StyleTable } from './tables';

const lineColours = ['#69AAFF', '#7BDA42', '#F5B500', '#F24E54'];

/** Coloured texts on lines that begin in the colour in which their parent's end. */
export class Line extends Style {
  static override readonly StrokeColours = { 0: ['#BABABA'], 1: lineColours, 2: ['transparent'] };
  static override readonly FillStartColours = { 0: ['#FFFFFF'], 1: ['transparent'] };
  static override readonly FillEndColours = this.FillStartColours;
  static override readonly TextColours = { 0: ['#3A3A3C'], 1: ['#1F58B2', '#1A922C', '#DA6400', '#B52B2F'] };
  static override readonly TextProperties = textSizes(24, 18, 14, 12);
  static override readonly BoxShapes = { 0: ['oval'] } as const;
  /**
   * Main branches have start colours of their own; a deeper line takes its parent's end colour.
   * Below the main branch with index 1, which ends in #7BDA42, lines start in that colour.
   */
  static override readonly EdgeStartColours: StyleTable<string> = {
    mainBranch: ['#AD61E6', '#0DD3AB', '#FCA302', '#FF9E33'],
    inheritFrom: ['edgeEndColour'],
  };
  static override readonly EdgeEndColours = { 1: lineColours };
  static override readonly EdgeWidths = { 1: [4], 2: [2] };
}
