/*
 * Holds the tables of a style whose colours depend on the level alone, so that items of the same
 * depth look alike in all branches.
 */
import { textSizes } from './palettes';
import { Style } from './style';

/** A colour for each level. */
export class DescendingColour extends Style {
  /**
   * Entry depth - 1 is taken, round and round: depth 1 gets #4DC9FF, depth 6 #767676 and depth 7
   * #4DC9FF again.
   */
  static override readonly StrokeColours = {
    0: ['#BABABA'],
    byDepth: ['#4DC9FF', '#7BDA42', '#FB8E00', '#F24E54', '#B088F6', '#767676'],
  };
  static override readonly FillStartColours = {
    0: ['#FFFFFF'],
    byDepth: ['#00A0FF', '#0CD3AB', '#FF792B', '#F53B83', '#40C6FC', '#595959'],
  };
  static override readonly FillEndColours = {
    0: ['#FFFFFF'],
    byDepth: ['#5BDAFF', '#99E06F', '#FAD65F', '#FF9E33', '#A97EF3', '#888888'],
  };
  static override readonly TextColours = { 0: ['#3A3A3C'], byDepth: ['#FFFFFF'] };
  static override readonly TextProperties = textSizes(24, 18, 14, 12);
  static override readonly BoxShapes = { 0: ['rounded'] } as const;
  static override readonly EdgeStartColours = {
    byDepth: ['#69D2FF', '#99E06F', '#FF792B', '#F53B83', '#BA9AF2', '#595959'],
  };
  static override readonly EdgeEndColours = this.EdgeStartColours;
}
