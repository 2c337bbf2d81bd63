/*
 * Lets a person choose a start and an end on one calendar in a popover, with optional times, and
 * sends the pair to listeners on Apply. One end is active at a time: a picked day or a changed
 * time goes to that end through `#set`, which also keeps the two in order. The end buttons, the
 * calendar marks and the time row read the same range, so a change to it must be followed by a
 * render.
 */
import type { Dayjs } from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { addDays } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { today } from '../../base/date/today';
import { createUserDateFromLocalDate, formatUserDate, getMomentDateFromUserDate } from '../../base/date/util';
import { Calendar } from '../../kit/calendar';
import { dayText, localDate, rangeMarks, timeOf } from './date_time_choice';
import { FormPopover } from './form_popover';
import { drawTimeRow } from './time_template';

export interface DateRangeOptions {
  triggerEl: Element;
  /** Today and tomorrow when not given. */
  dates?: { start: UserDate; end: UserDate } | undefined;
  showTimePicker?: boolean;
  /**
   * After any pick the end becomes active, even if it already was; otherwise the active end stays.
   */
  showEndDateAfterStartDateClick?: boolean;
}

type End = 'start' | 'end';

/** Two dates on one calendar. They are reported as local values, at midnight when they have no time. */
export class DateRangePickerPopover extends FormPopover<{
  'event:submit': [range: { startDate: Dayjs; endDate: Dayjs }];
}> {
  protected override readonly popoverClass = 'date-range-picker-popover';
  protected override readonly label = i18n.getSingular('Choose dates');
  readonly #options: DateRangeOptions;
  readonly #calendar: Calendar;
  #range: Record<End, Dayjs>;
  #hasTime: boolean;
  #active: End = 'start';

  constructor(options: DateRangeOptions) {
    super({ attachTo: options.triggerEl });
    this.#options = options;
    const { dates } = options;
    this.#range = { start: toLocal(dates?.start, today()), end: toLocal(dates?.end, addDays(today(), 1)) };
    // One flag serves both ends, so a time on either turns times on for both. An end without one
    // then shows midnight.
    this.#hasTime = Boolean(dates?.start.hasTime || dates?.end.hasTime);
    this.#calendar = new Calendar({
      selected: dayText(this.#range.start),
      // Reads the range when called, so the marks follow later changes without new options.
      dayClass: (day) => rangeMarks(day, dayText(this.#range.start), dayText(this.#range.end)).join(' '),
    });
    this.listenTo(this.#calendar, 'pick', (day) => {
      // The active end keeps its time when its day changes.
      if (day) this.#set(localDate(day, timeOf(this.#range[this.#active])));
      // Must come after `#set`, because it selects the calendar day from the updated range.
      this.#activate(options.showEndDateAfterStartDateClick ? 'end' : this.#active);
    });
  }

  protected content(): TemplateResult {
    const { showTimePicker = true } = this.#options;
    const date = this.#range[this.#active];
    return html`<div class="date-time-picker">
      <div class="segmented range-ends">
        ${this.#drawEnd('start', i18n.getSingular('Start'))}${this.#drawEnd('end', i18n.getSingular('End'))}
      </div>
      ${this.#calendar.el}
      ${
        showTimePicker
          ? drawTimeRow({
              time: this.#hasTime ? timeOf(date) : undefined,
              onChange: (time) => this.#set(localDate(dayText(date), time)),
              onToggle: () => this.#toggleTime(),
            })
          : nothing
      }
      <footer>
        <button type="button" class="btn btn-quiet small" @click=${() => this.hidePopover()}>
          ${i18n.getSingular('Cancel')}
        </button>
        <button type="button" class="btn btn-primary small" @click=${() => this.#apply()}>
          ${i18n.getSingular('Apply')}
        </button>
      </footer>
    </div>`;
  }

  #drawEnd(end: End, label: string): TemplateResult {
    const isActive = end === this.#active;
    const date = createUserDateFromLocalDate({ date: this.#range[end], hasTime: this.#hasTime });
    return html`<button
      type="button"
      class=${isActive ? 'active' : ''}
      aria-pressed=${isActive}
      @click=${() => this.#activate(end)}
    >
      <small>${label}</small> ${formatUserDate(date)}
    </button>`;
  }

  /** The other end gives way: the start never lies after the end. */
  #set(date: Dayjs): void {
    const range = { ...this.#range, [this.#active]: date };
    // With a range from the 10th to the 12th, a start on the 15th makes both ends the 15th. Times
    // count too: on one day, moving a 09:00 start past a 17:00 end to 18:00 makes both 18:00.
    this.#range = range.start.isAfter(range.end) ? { start: date, end: date } : range;
    this.render();
  }

  #activate(end: End): void {
    this.#active = end;
    this.#calendar.setSelected(dayText(this.#range[end]));
    this.render();
  }

  #toggleTime(): void {
    // Flipped first, since `at` reads the new value. Turning times on gives 09:00 and 17:00, which
    // keeps the order even on a single day; turning them off puts both ends at midnight.
    this.#hasTime = !this.#hasTime;
    const at = (end: End, hour: number): Dayjs =>
      localDate(dayText(this.#range[end]), this.#hasTime ? { hour, minute: 0 } : undefined);
    this.#range = { start: at('start', 9), end: at('end', 17) };
    this.render();
  }

  #apply(): void {
    this.trigger('event:submit', { startDate: this.#range.start, endDate: this.#range.end });
    this.hidePopover();
  }
}

/**
 * A value with a time passes through unchanged. One without is rebuilt from its calendar day as
 * local midnight, so the 5th stays the 5th in any time zone; a missing one becomes `usualDay`.
 */
function toLocal(date: UserDate | undefined, usualDay: string): Dayjs {
  const value = getMomentDateFromUserDate(date);
  return value && date?.hasTime ? value : localDate(value ? dayText(value) : usualDay);
}
