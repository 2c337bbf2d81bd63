// In no screen of the program.
import { Base, entryFor, type StyleId } from './base';
import type { StyleEntry, ThemePalette } from './theme/palette';

/** A task on a day of the calendar. */
export class CalendarTask extends Base<StyleEntry['calendarTask']> {
  static createStyle(styleId: StyleId, palette: ThemePalette): CalendarTask {
    return new CalendarTask(entryFor(styleId, palette).calendarTask, palette.defaults);
  }

  getFooterShadow(): string {
    return this.colors.footerShadow;
  }

  getSelectedFooterShadow(): string {
    return this.colors.selectedFooterShadow;
  }
}
