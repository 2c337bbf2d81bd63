/*
 * Lets the reader narrow the history to a span of days, and puts such a span into words. Quick
 * buttons and two date pickers lead to the same step, which keeps the range, asks for a redraw and
 * passes the range on by the change event. pickEnd holds each range within the life of the board
 * and its ends in order. Days travel as texts and become dayjs dates just for the pickers and the
 * wording.
 */
import dayjs, { type Dayjs } from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { addDays } from '../../../../shared/days';
import { i18n } from '../../../../shared/i18n/current';
import { localDayOf, today } from '../../../base/date/today';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { Project } from '../../../model/project';
import { DateTimePicker } from '../../widgets/date_time_picker';
import { type DayRange, pickEnd } from './choice';

/**
 * Read as UTC, so that the time zone of the computer can't shift the day to its neighbour.
 */
const dateOf = (day: string): Dayjs => dayjs.utc(day);

/**
 * Worked out at each call, since its end moves on with the day.
 */
export const lifeOf = (board: Project): { start: string; end: string } => ({
  start: localDayOf(board.getCreatedAt()),
  end: today(),
});

export function describeRange(range: DayRange | undefined, board: Project): { label: string; title: string } {
  if (!range) {
    return {
      label: i18n.getSingular('Anytime'),
      title: i18n.getSingular('Showing all filtered activity from board creation onwards'),
    };
  }
  const long = (day: string): string => i18n.formatDate(dateOf(day), 'MMMM D, YYYY');
  // Days compare as texts. A start on the day of the board's creation reads as 'Project start',
  // and a missing end as 'Now'.
  const ends = {
    startDate: range.start > lifeOf(board).start ? long(range.start) : i18n.getSingular('Project start'),
    endDate: range.end ? long(range.end) : i18n.getSingular('Now'),
  };
  return {
    label: i18n.getSingular('From {{startDate}} to {{endDate}}', ends),
    title: i18n.getSingular('Showing filtered activity between {{startDate}} and {{endDate}}', ends),
  };
}

/** Chooses the days of the history: the last week or month, or both ends on a calendar. */
export class TimeRange extends View<{ change: [range: DayRange | undefined] }> {
  /**
   * Made in code and not in the template, because the pickers take it as their container before
   * the first draw.
   */
  readonly #calendar = Object.assign(document.createElement('div'), { className: 'date-range-popup' });
  readonly #pickers: Record<keyof DayRange, DateTimePicker>;

  constructor(
    entityManager: EntityStore,
    private readonly board: Project,
    private range: DayRange | undefined,
  ) {
    super();
    this.el.className = 'feed-time-range';
    const add = (which: keyof DayRange, label: string, placeholder: string, saveLabel: string): DateTimePicker => {
      const life = lifeOf(board);
      const picker = new DateTimePicker({
        entityManager,
        label,
        placeholder,
        saveLabel,
        showLabel: true,
        hideTime: true,
        timePicker: false,
        recurringPicker: false,
        deletable: true,
        startDate: dateOf(life.start),
        endDate: dateOf(life.end),
        containerEl: this.#calendar,
      });
      // Reads the range at the time of the pick, so the second end builds on the first. With the
      // 10th to the 20th chosen, picking the 25th as the start gives the 20th to the 20th. A
      // cleared date comes as undefined and falls back to the life of the board.
      picker.on('event:datetimepicker-change', ({ date }) =>
        this.#choose(pickEnd(this.range, which, date?.format('YYYY-MM-DD'), lifeOf(board))),
      );
      // The quick buttons are left out while a picker is open, so opening and closing each need a
      // redraw.
      picker.on('event:trigger-click', () => this.requestRender());
      picker.on('view:closed', () => this.requestRender());
      return this.addView(which, picker);
    };
    this.#pickers = {
      start: add(
        'start',
        i18n.getSingular('Start'),
        i18n.getSingular('Project start'),
        i18n.getSingular('Set start date'),
      ),
      end: add('end', i18n.getSingular('End'), i18n.getSingular('Now'), i18n.getSingular('Set end date')),
    };
  }

  protected override template(): TemplateResult {
    const { start, end } = this.#pickers;
    const { range } = this;
    // Both pickers are updated on each draw, so a quick choice or a reset reaches them too. A
    // start at the very beginning of the board is passed as null, like no choice at all.
    start.update({ date: range && range.start > lifeOf(this.board).start ? dateOf(range.start) : null });
    end.update({ date: range?.end ? dateOf(range.end) : null });
    const quick = (className: string, label: string, days?: number): TemplateResult =>
      html`<button type="button" class="btn small ${className}" @click=${() => this.#chooseLast(days)}>
        ${label}
      </button>`;
    const options = html`<div class="range-options">
      ${quick('range-week', i18n.getSingular('Last week'), 7)}${quick('range-month', i18n.getSingular('Last month'), 30)}
      ${quick('btn-quiet range-reset', i18n.getSingular('Reset'))}
    </div>`;
    return html`${this.slot('start')}${this.slot('end')}${this.#calendar}${start.isOpen || end.isOpen ? nothing : options}`;
  }

  #chooseLast(days: number | undefined): void {
    // On the 20th, 7 days give a start on the 13th and no end, as an end of today counts as open.
    // For a board made on the 18th the start is the 18th. Without days the range is undefined,
    // which is the reset.
    this.#choose(days ? pickEnd(undefined, 'start', addDays(today(), -days), lifeOf(this.board)) : undefined);
  }

  #choose(range: DayRange | undefined): void {
    this.range = range;
    this.requestRender();
    this.trigger('change', range);
  }
}
