import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { Alert } from '../../base/alert/alert';
import { type Unit, zoomLevels } from '../../kit/gantt/scale';
import { type MenuEntry, openMenu } from '../../kit/menu';
import { drawTool } from '../common/tool_button';
import { DateRangePickerPopover } from '../widgets/date_range_picker_popover';
import { spanOfRange } from './dates';
import type { GanttView } from './gantt';

const levelNames: Record<Unit, () => string> = {
  day: () => i18n.getSingular('Day'),
  week: () => i18n.getSingular('Week'),
  month: () => i18n.getSingular('Month'),
  quarter: () => i18n.getSingular('Quarter'),
  year: () => i18n.getSingular('Year'),
};

function askForRange(view: GanttView, triggerEl: Element): void {
  const id = 'range-picker-popover';
  const picker = new DateRangePickerPopover({ triggerEl, showTimePicker: false, showEndDateAfterStartDateClick: true });
  picker.on('view:closed', () => view.removeView(id));
  picker.on('event:submit', (range) => {
    if (view.chart.fit(spanOfRange(range))) return;
    Alert.warn(i18n.getSingular('These dates lie too far apart to be shown at once.'));
  });
  document.body.append(view.replaceView(id, picker).render().el);
}

function showOptions(view: GanttView, button: Element): void {
  const isActive = view.showUnscheduled;
  const run = (): void => view.toggleShowUnscheduled(!isActive);
  const entries: MenuEntry[] = [{ icon: 'unscheduled', label: i18n.getSingular('Show unscheduled'), isActive, run }];
  if (hasAbility('PDF_EXPORT'))
    entries.push({ icon: 'export', label: i18n.getSingular('Export to PDF'), run: () => view.showExporter() });
  openMenu(button, entries, { placement: 'top-end', gap: 20, label: i18n.getSingular('Options') });
}

/** The tray over the timeline: zoom, the dates to show, and the options where the sub-header has none. */
export function drawControls(view: GanttView): TemplateResult {
  const { chart } = view;
  const { level } = chart.viewport.scale;
  const zoom = (step: 1 | -1, icon: string, label: string, className: string): TemplateResult =>
    drawTool(icon, label, () => chart.zoom(step), {
      className,
      isDisabled: !zoomLevels[zoomLevels.indexOf(level) + step],
    });
  const options = drawTool('sliders', i18n.getSingular('Options'), (button) => showOptions(view, button), {
    className: 'show-gantt-options',
  });
  return html`<div class="tray zoom zoom-options-wrapper" data-keeps-details>
    ${zoom(1, 'minus', i18n.getSingular('Zoom out'), 'zoom-out')}
    <span class="label" role="status">${levelNames[level.name]()}</span>
    ${zoom(-1, 'plus', i18n.getSingular('Zoom in'), 'zoom-in')}
    <span class="divider"></span>
    ${drawTool('fit', i18n.getSingular('Choose the dates to show'), (button) => askForRange(view, button), { className: 'fit-to-range' })}
    ${view.showGanttOptions ? options : nothing}
  </div>`;
}
