// In no screen of the program.
import { Base, entryFor, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** The row and bar of a task or milestone in the Gantt chart. */
export class GanttTask extends Base<StyleEntry['ganttTask']> {
  /**
   * Without a style a task takes the workspace colours, whereas a `GanttGroup` then takes those of
   * `STYLE_10`. A style that the palette lacks gives `STYLE_10` in both.
   */
  static createStyle(styleId: StyleId, palette: ThemePalette): GanttTask {
    return new GanttTask(entryFor(styleId, palette).ganttTask, palette.defaults);
  }

  getRowTaskBackgroundColor(): string {
    return this.colors.rowTaskBackgroundColor;
  }

  getBarTaskBorderColor(): string {
    return this.colors.barTaskBorderColor;
  }

  getBarTaskBackgroundColor(): string {
    return this.colors.barTaskBackgroundColor;
  }

  getBarTaskBoxShadow(): string {
    return this.colors.barTaskBoxShadow;
  }

  getBarTaskProgessColor(): string {
    return this.colors.barTaskProgressColor;
  }

  /**
   * Milestones have their own border and background, so a change to the bar colours of tasks
   * leaves them as they are.
   */
  getBarMilestoneBorderColor(): string {
    return this.colors.barMilestoneBorderColor;
  }

  getBarMilestoneBackgroundColor(): string {
    return this.colors.barMilestoneBackgroundColor;
  }
}
