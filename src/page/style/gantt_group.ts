// In no screen of the program.
import { Base, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** The row and bar of a category in the Gantt chart. */
export class GanttGroup extends Base<StyleEntry['ganttGroup']> {
  static createStyle(styleId: StyleId, palette: ThemePalette): GanttGroup {
    return new GanttGroup(Base.lookupStyleRef(styleId, palette).ganttGroup);
  }

  getRowGroupBorderColor(): string {
    return this.colors.rowGroupBorderColor;
  }

  getRowGroupBackgroundColor(): string {
    return this.colors.rowGroupBackgroundColor;
  }

  getRowGroupHighlightBackgroundColor(): string {
    return this.colors.rowGroupHighlightBackgroundColor;
  }

  getBarGroupBorderColor(): string {
    return this.colors.barGroupBorderColor;
  }
}
