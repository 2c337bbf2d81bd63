/*
 * Answers colour and size questions about a task drawn on the canvas. createStyle picks the task
 * record of one category style out of a palette, and most getters then read one field of that
 * record through `colors`, so another theme changes their answers without any change here. The
 * remaining getters return constants that hold for every theme.
 */
import { Base, entryFor, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** A task as a circle on the canvas, and the colour that other screens borrow from it. */
export class TaskStyle extends Base<StyleEntry['task']> {
  static createStyle(styleId: StyleId, palette: ThemePalette): TaskStyle {
    // `palette.defaults` is undefined unless the theme sets it; of the themes built here, only the
    // neon one does.
    return new TaskStyle(entryFor(styleId, palette).task, palette.defaults);
  }

  getFillColor(): string {
    return this.colors.fill;
  }

  override getTextColor(): string {
    return this.colors.text;
  }

  getStrokeColor(): string {
    return this.colors.stroke;
  }

  getStrokeColorActive(): string {
    return this.colors.strokeActive;
  }

  getStrokeWidthDropLoading(): number {
    return 8;
  }

  getUiFillColor(): string {
    return this.colors.uiFill;
  }

  getCoverImageTextColor(): string {
    return '#ffffff';
  }

  getTextDropShadowColor(): string {
    return this.colors.small;
  }

  getCompleteText(): string {
    return this.colors.textCompleted;
  }

  /**
   * Reads the same field as the completed text, so the line and the words it crosses cannot differ
   * in colour.
   */
  getCompleteTextStrikethrough(): string {
    return this.colors.textCompleted;
  }

  getCompleteTickFillColor(): string {
    return this.colors.tick;
  }

  getCompleteTickShadowColor(): string {
    return this.colors.tickShadow;
  }

  getBottomSectionColor(): string {
    return this.colors.section;
  }

  getDateTagColor(): string {
    return this.colors.dateTag;
  }

  /**
   * Has no value in any theme, so callers must be ready for undefined.
   */
  getInnerStrokeColor(): string | undefined {
    return undefined;
  }

  getInnerShadowColor(): string {
    return this.colors.innerShadow;
  }

  getPercentageCompleteFillColor(): string {
    return this.colors.progress;
  }

  getTextAlignment(): string {
    return 'center';
  }

  getDropEffectCircleFill(): string {
    return this.colors.dropFill;
  }

  getDropEffectCircleFillOpacity(): number {
    return 0.85;
  }

  getDropEffectTextFill(): string {
    return this.colors.dropText;
  }

  getDropEffectTextSize(): number {
    return 14;
  }

  getDropEffectTextAlignment(): string {
    return 'center';
  }

  getDependencyDropOpacity(): number {
    return 0.5;
  }
}
