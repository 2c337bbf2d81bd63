/*
 * Gives the look of a category's circle and tab from the `group` record of the palette.
 */
import { Base, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** The circle of a category on the canvas. */
export class Group extends Base<StyleEntry['group']> {
  /**
   * No style means `STYLE_10` here, not the workspace colours.
   */
  static createStyle(styleId: StyleId, palette: ThemePalette): Group {
    return new Group(Base.lookupStyleRef(styleId, palette).group);
  }

  override getTextFontSize(): number {
    return 24;
  }

  getFillColor(): string {
    return this.colors.innerFill;
  }

  getStrokeColor(): string {
    return this.colors.outerFill;
  }

  /**
   * The active outline shares the text colour, so changing one changes both.
   */
  getStrokeColorActive(): string {
    return this.colors.text;
  }

  override getTextColor(): string {
    return this.colors.text;
  }

  getTabFillColor(): string {
    return this.colors.outerFill;
  }

  getTabTextColor(): string {
    return this.colors.uiText;
  }

  getStrokeWidth(): number {
    return 5;
  }

  /**
   * Equal to the resting width, so only the colour marks the active state.
   */
  getStrokeWidthActive(): number {
    return 5;
  }
}
