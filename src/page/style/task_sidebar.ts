/*
 * Answers what the head of a task's sidebar and its checkbox look like. createStyle takes the
 * sidebar record of one category style from the palette, and each getter reads one field of it, so
 * the values are decided where the palette is built.
 */
import { Base, entryFor, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** The coloured head of the sidebar of a task. */
export class TaskSidebar extends Base<StyleEntry['taskSidebar']> {
  static createStyle(styleId: StyleId, palette: ThemePalette): TaskSidebar {
    return new TaskSidebar(entryFor(styleId, palette).taskSidebar, palette.defaults);
  }

  getBorderColor(): string {
    return this.colors.taskSidebarHeaderBorderColor;
  }

  getBackgroundColor(): string {
    return this.colors.taskSidebarHeaderBackgroundColor;
  }

  /**
   * The shadow getters hand out whole CSS values, not colours; 'none' means there is no shadow.
   */
  getBoxShadow(): string {
    return this.colors.taskSidebarHeaderBoxShadow;
  }

  override getTextColor(): string {
    return this.colors.taskSidebarHeaderTextColor;
  }

  getTextShadow(): string {
    return this.colors.taskSidebarHeaderTextShadow;
  }

  getCheckboxBackgroundColor(): string {
    return this.colors.taskSidebarHeaderCheckboxBackgroundColor;
  }

  getCheckboxBorderColor(): string {
    return this.colors.taskSidebarHeaderCheckboxBorderColor;
  }

  getCheckboxBoxShadow(): string {
    return this.colors.taskSidebarHeaderCheckboxBoxShadow;
  }

  getCheckboxCheckmarkColor(): string {
    return this.colors.taskSidebarHeaderCheckboxCheckmarkColor;
  }

  getCheckboxCheckmarkShadow(): string {
    return this.colors.taskSidebarHeaderCheckboxCheckmarkShadow;
  }

  /**
   * The palette fills this from the tone `text` and the open checkmark from `mark`. In the classic
   * theme both tones are `on`, so the two look alike there.
   */
  getCheckboxCheckmarkCompletedColor(): string {
    return this.colors.taskSidebarHeaderCheckboxCheckmarkCompletedColor;
  }

  getCheckboxCheckmarkCompletedShadow(): string {
    return this.colors.taskSidebarHeaderCheckboxCheckmarkCompletedShadow;
  }
}
