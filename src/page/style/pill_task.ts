/*
 * Gives the colours of a task in lists and columns, read from the `pillTask` record that
 * `createStyle` picks from the palette. The getters hold no state and do no reckoning, so a change
 * of look is made in the palette. Several parts have one colour for completed tasks and another
 * for open ones, and the caller chooses between the two getters.
 */
import { Base, entryFor, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** A task as a row or card in lists and columns. */
export class PillTask extends Base<StyleEntry['pillTask']> {
  /**
   * A task without a style gets the workspace colours, one with an unknown style those of
   * `STYLE_10`. The palette's defaults go along, such as an inner shadow radius.
   */
  static createStyle(styleId: StyleId, palette: ThemePalette): PillTask {
    return new PillTask(entryFor(styleId, palette).pillTask, palette.defaults);
  }

  getFillColor(): string {
    return this.colors.fill;
  }

  getCompleteBackgroundColor(): string {
    return this.colors.completeBackground;
  }

  getCompleteBackgroundNotCompletedColor(): string {
    return this.colors.completeBackgroundNotCompleted;
  }

  getCompleteIconColor(): string {
    return this.colors.completeIcon;
  }

  getCompleteIconShadow(): string {
    return this.colors.completeIconShadow;
  }

  getCompleteIconNotCompletedColor(): string {
    return this.colors.completeIconNotCompleted;
  }

  getCompleteShadow(): string {
    return this.colors.completeShadow;
  }

  getCompleteShadowNotCompleted(): string {
    return this.colors.completeShadowNotCompleted;
  }

  getProgressBarColor(): string {
    return this.colors.progressBar;
  }

  /**
   * Replaces the white of `Base`, which would not suit every fill.
   */
  override getTextColor(): string {
    return this.colors.text;
  }

  getTextCompletedColor(): string {
    return this.colors.textCompleted;
  }

  getBreadcrumbColor(): string {
    return this.colors.breadcrumb;
  }

  getTagLabelTextColor(): string {
    return this.colors.tagLabelText;
  }

  getTagLabelTextStrikethroughColor(): string {
    return this.colors.tagLabelTextStrikethrough;
  }

  getTagLabelIconColor(): string {
    return this.colors.tagLabelIcon;
  }

  getUsersBadgeTextColor(): string {
    return this.colors.usersBadgeText;
  }

  getUsersBadgeBackgroundColor(): string {
    return this.colors.usersBadgeBackground;
  }

  getActionZoneBackgroundColor(): string {
    return this.colors.actionZoneBackground;
  }

  getActionZoneTextColor(): string {
    return this.colors.actionZoneText;
  }

  /**
   * Can be `none`, as in the Vey palette, so no opacity may be appended without a look at it.
   */
  getFooterShadow(): string {
    return this.colors.footerShadow;
  }

  getFooterShadowPercentComplete(): string {
    return this.colors.footerShadowPercentComplete;
  }

  getSortingColumnHeaderFillColor(): string {
    return this.colors.sortingColumnHeaderFill;
  }

  getSidebarCompleteShadow(): string {
    return this.colors.sidebarCompleteShadow;
  }

  /**
   * Read from a separate entry, so the sidebar can differ from the lists.
   */
  getSidebarCompleteIconNotCompletedColor(): string {
    return this.colors.sidebarIconNotCompleted;
  }
}
