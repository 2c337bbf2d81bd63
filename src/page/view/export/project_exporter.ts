/*
 * Leads the user through an export: a choice of format where both are possible, then a form whose
 * submit starts the job. What step() returns follows from the sources that were kept and the
 * picked format, so moving on means changing a field and drawing anew. Ticks, range mode and
 * custom dates live on the instance and outlast a single drawing. Spans are day numbers with an
 * exclusive end, whereas labels and the date picker name the last day itself.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { hasAbility } from '../../base/abilities';
import { formatTime, type Span } from '../../kit/gantt/scale';
import type { Project } from '../../model/project';
import type { ShellEntityManager } from '../app/contracts';
import { dateOfDay, spanOfRange } from '../gantt/dates';
import type { GanttView } from '../gantt/gantt';
import { DateRangePickerPopover } from '../widgets/date_range_picker_popover';
import { drawCheck, drawFormats, drawRadios, ExportBase, type Step } from './export';
import { ganttPage } from './gantt_page';
import { requestExport } from './requests';

export interface ProjectExporterOptions {
  entityManager: ShellEntityManager;
  /** Absent for the planner, which has only its chart. */
  project?: Project;
  /** The chart on screen. */
  gantt?: GanttView;
}

/**
 * Widens a span to whole days and gives it at least one. 3.4 to 5.2 becomes 3 to 6, and the empty
 * span 3 to 3 becomes 3 to 4, since the end may not fall below the first day plus one.
 */
const wholeDays = ({ start, end }: Span): Span => ({
  start: Math.floor(start),
  end: Math.max(Math.ceil(end), Math.floor(start) + 1),
});

/**
 * The end is exclusive, so a day is taken off for the reader: the span 3 to 6 is written with days
 * 3 and 5.
 */
const textOf = ({ start, end }: Span): string =>
  i18n.getSingular('{{startDate}} - {{endDate}}', {
    startDate: formatTime(start, 'D MMM YYYY'),
    endDate: formatTime(end - 1, 'D MMM YYYY'),
  });

/** Exports the tasks of a board as a table, or a Gantt chart as a document. */
export class ProjectExporter extends ExportBase {
  readonly #project: Project | undefined;
  readonly #gantt: GanttView | undefined;
  readonly #name: string | undefined;
  #picker: 'CSV' | 'GANTT' | undefined;
  readonly #csv = { includeSubtasks: true, includeArchivedTasks: false, removeNotesNewlines: false };
  #range: 'full' | 'range' = 'full';
  #customRange: Span | undefined;

  constructor({ entityManager, project, gantt }: ProjectExporterOptions) {
    super(entityManager);
    // Read from the argument, not from the field below: the chart needs this name as its title
    // even if the CSV ability is absent and the project is dropped.
    this.#name = project?.getName();
    // A missing ability drops its source. With one source left, step() goes straight to that form
    // and asks for no format.
    this.#project = hasAbility('CSV_EXPORT') ? project : undefined;
    this.#gantt = hasAbility('PDF_EXPORT') ? gantt : undefined;
  }

  protected step(): Step {
    const [project, gantt] = [this.#project, this.#gantt];
    // Only where both sources exist was there a choice to go back to; otherwise this is undefined.
    const back = project && gantt && (() => this.#pick(undefined));
    if (project && (!gantt || this.#picker === 'CSV')) return { ...this.#csvStep(project), back };
    if (gantt && (!project || this.#picker === 'GANTT')) return { ...this.#ganttStep(gantt), back };
    return {
      title: i18n.getSingular('How would you like to export your Task Board?'),
      body: drawFormats([
        {
          id: 'GANTT',
          icon: 'gantt',
          label: i18n.getSingular('Gantt chart'),
          note: i18n.getSingular('A PDF of the timeline'),
          run: () => this.#pick('GANTT'),
        },
        {
          id: 'CSV',
          icon: 'list',
          label: 'CSV',
          note: i18n.getSingular('A table for spreadsheets'),
          run: () => this.#pick('CSV'),
        },
      ]),
    };
  }

  #pick(picker: 'CSV' | 'GANTT' | undefined): void {
    this.#picker = picker;
    this.turn();
  }

  #csvStep({ id: projectId }: Project): Step {
    // The checkboxes write into this same object, so ticks survive a change of format, and its
    // keys go into the request under their own names.
    const csv = this.#csv;
    const check = (name: string, key: keyof typeof csv, label: string): TemplateResult =>
      drawCheck(name, label, csv[key], (isOn) => (csv[key] = isOn));
    return {
      title: i18n.getSingular('Export to CSV'),
      body: html`<p class="muted">
          ${i18n.getSingular('A table with one row for each task, which any spreadsheet opens.')}
        </p>
        <div class="lines">
          ${check('include-subtasks', 'includeSubtasks', i18n.getSingular('Include checklists'))}
          ${check('include-archived-tasks', 'includeArchivedTasks', i18n.getSingular('Include archived tasks'))}
          ${check('remove-new-lines', 'removeNotesNewlines', i18n.getSingular('Remove line breaks from notes'))}
        </div>`,
      submit: () =>
        this.whileLoading(() => requestExport(this.entityManager, 'exportCSV', { projectId, ...csv }).then(() => true)),
    };
  }

  #ganttStep(gantt: GanttView): Step {
    // The first drawing takes the dates that the chart shows at that moment. From then on they are
    // kept, so neither scrolling nor another drawing overwrites what the user picked.
    const custom = (this.#customRange ??= wholeDays(gantt.chart.viewport.shownSpan));
    const full = textOf(wholeDays(gantt.getRangeFromGanttTasks()));
    const choices = [
      ['full', i18n.getSingular('The whole chart ({{dates}})', { dates: full })],
      ['range', i18n.getSingular('Only some dates')],
    ] as const;
    const dates = html`<div class="dates-wrapper">
      <button
        type="button"
        class="btn"
        aria-haspopup="dialog"
        @click=${(event: Event) => this.#askForRange(event, custom)}
      >
        <i class="icon-calendar"></i>${textOf(custom)}
      </button>
    </div>`;
    const choose = (range: 'full' | 'range'): void => {
      this.#range = range;
      this.render();
    };
    const stem = gantt.getGanttExportEntityName();
    const title = this.#name ?? i18n.getSingular('My Planner');
    const layout = { format: 'A4', orientation: 'landscape', showMargin: false };
    return {
      title: i18n.getSingular('Export the Gantt chart'),
      body: html`<p class="muted">${i18n.getSingular('A PDF with the rows that the chart shows now.')}</p>
        <div class="lines">
          ${drawRadios('range', i18n.getSingular('Dates'), choices, this.#range, choose)}${this.#range === 'range' ? dates : nothing}
        </div>`,
      // The callback holds the custom span with which this step was built. A newly picked range
      // therefore counts only once the step is built again, which is why picking one ends in a
      // render.
      submit: () =>
        this.exportPdf(() => ganttPage(gantt, title, this.#range === 'range' ? custom : undefined), {
          ...layout,
          pdfFileName: `${stem}.pdf`,
          htmlFileName: `${stem}.html`,
        }),
    };
  }

  #askForRange({ currentTarget: triggerEl }: Event, { start, end }: Span): void {
    // An event's currentTarget is typed as a mere EventTarget or null, and the picker needs an
    // element to stand by.
    if (!(triggerEl instanceof Element)) return;
    const id = 'custom-range-picker';
    // The picker takes its last day inclusively: 10 to 13 is offered as day 10 to day 12. What it
    // submits has to come back from spanOfRange with an exclusive end again, or the label would
    // lose a day.
    const dates = { start: dateOfDay(start), end: dateOfDay(end - 1) };
    const picker = new DateRangePickerPopover({
      triggerEl,
      dates,
      showTimePicker: false,
      showEndDateAfterStartDateClick: true,
    });
    picker.on('view:closed', () => this.removeView(id));
    picker.on('event:submit', (range) => {
      this.#customRange = spanOfRange(range);
      this.render();
    });
    document.body.append(this.replaceView(id, picker).render().el);
  }
}
