import dayjs from 'dayjs';
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { addDays, addMonths, startOfMonth, weekdayOf } from '../../shared/days';
import { i18n } from '../../shared/i18n/current';
import { today } from '../base/date/today';
import { Emitter } from '../base/halvoran/emitter';

export interface CalendarOptions {
  /** Days are texts "YYYY-MM-DD". */
  selected?: string | undefined;
  /** The first and the last day that can be picked. */
  min?: string | undefined;
  max?: string | undefined;
  /** 1 for Monday to 7 for Sunday; otherwise as is usual in the person's language. */
  weekStart?: number;
  /** Further classes of a day, such as "between". */
  dayClass?: (day: string) => string;
  /** A second press on the chosen day takes the choice back. */
  canClear?: boolean;
}

const shownDays = 42;

/** One month with arrows to its neighbours. The arrow keys go from day to day, Page Up and Page Down from month to month. */
export class Calendar extends Emitter<{ pick: [day: string | undefined]; month: [firstDay: string] }> {
  readonly el = document.createElement('div');
  #options: CalendarOptions;
  /** The day that the Tab key reaches: it says which month is shown. */
  #current: string;

  constructor(options: CalendarOptions = {}) {
    super();
    this.#options = options;
    this.#current = options.selected ?? this.#clamp(today());
    this.el.className = 'calendar';
    this.refresh();
  }

  get selected(): string | undefined {
    return this.#options.selected;
  }

  /** Tells nobody: only a person's choice raises "pick". */
  setSelected(day: string | undefined): void {
    this.update({ selected: day });
  }

  update(options: CalendarOptions): void {
    this.#options = { ...this.#options, ...options };
    if (options.selected) this.#current = options.selected;
    this.refresh();
  }

  showMonth(day: string): void {
    const before = startOfMonth(this.#current);
    this.#current = day;
    this.refresh();
    if (startOfMonth(day) !== before) this.trigger('month', startOfMonth(day));
  }

  /** Draws again, for instance when the classes of days have changed. */
  refresh(): void {
    // A day that can't be picked takes no focus.
    const nearest = this.#clamp(this.#current);
    if (startOfMonth(nearest) === startOfMonth(this.#current)) this.#current = nearest;
    render(this.#template(), this.el);
  }

  #template(): TemplateResult {
    const locale = i18n.locale.replace('_', '-');
    // Made once for all days: making one takes far longer than using it.
    const namedBy = (options: Intl.DateTimeFormatOptions): ((day: string) => string) => {
      const format = new Intl.DateTimeFormat(locale, { ...options, timeZone: 'UTC' });
      return (day) => format.format(new Date(day));
    };
    const monthName = namedBy({ month: 'long', year: 'numeric' });
    const weekdayName = namedBy({ weekday: 'short' });
    const fullName = namedBy({ dateStyle: 'full' });
    const weekStart = this.#weekStart;
    const month = startOfMonth(this.#current);
    const first = addDays(month, -((weekdayOf(month) - weekStart + 7) % 7));
    const days = Array.from({ length: shownDays }, (_, index) => addDays(first, index));
    const toMonth = (count: number, icon: string, label: string): TemplateResult =>
      html`<button
        type="button"
        class="btn btn-quiet btn-icon small"
        title=${label}
        @click=${() => this.showMonth(addMonths(month, count))}
      >
        <i class="icon-${icon}"></i>
      </button>`;

    return html`
      <header>
        ${toMonth(-1, 'chevron-left', i18n.getSingular('Previous month'))}
        <strong aria-live="polite">${monthName(month)}</strong>
        ${toMonth(1, 'chevron-right', i18n.getSingular('Next month'))}
      </header>
      <div class="weekdays" aria-hidden="true">
        ${days.slice(0, 7).map((day) => html`<span>${weekdayName(day).slice(0, 2)}</span>`)}
      </div>
      <div class="days" role="group" @keydown=${this.#onKey} @click=${this.#onClick}>
        ${days.map((day) => this.#day(day, month, fullName(day)))}
      </div>
    `;
  }

  #day(day: string, month: string, label: string): TemplateResult {
    const isSelected = day === this.selected;
    const classes: Record<string, boolean> = {
      day: true,
      outside: startOfMonth(day) !== month,
      today: day === today(),
      selected: isSelected,
    };
    for (const name of this.#options.dayClass?.(day).split(' ') ?? []) if (name) classes[name] = true;
    return html`<button
      type="button"
      class=${classMap(classes)}
      data-day=${day}
      tabindex=${day === this.#current ? 0 : -1}
      aria-label=${label}
      aria-pressed=${isSelected}
      aria-current=${day === today() ? 'date' : nothing}
      ?disabled=${day !== this.#clamp(day)}
    >
      ${Number(day.slice(-2))}
    </button>`;
  }

  get #weekStart(): number {
    // English weeks begin on Monday on all other screens.
    const ofLanguage = dayjs.locale() === 'en' ? 1 : dayjs().startOf('week').day() || 7;
    return this.#options.weekStart ?? ofLanguage;
  }

  #clamp(day: string): string {
    const { min, max } = this.#options;
    if (min !== undefined && day < min) return min;
    return max !== undefined && day > max ? max : day;
  }

  #focusCurrent(): void {
    this.el.querySelector<HTMLElement>(`[data-day="${this.#current}"]`)?.focus();
  }

  readonly #onClick = ({ target, detail }: MouseEvent): void => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>('[data-day]') : null;
    const day = button?.dataset['day'];
    if (day === undefined) return;
    // The first half of a double click may have put another month under the pointer.
    if (detail > 1 && day !== this.selected) return this.#focusCurrent();
    this.showMonth(day);
    if (button === document.activeElement) this.#focusCurrent();
    this.setSelected(day === this.selected && this.#options.canClear ? undefined : day);
    this.trigger('pick', this.selected);
  };

  readonly #onKey = (event: KeyboardEvent): void => {
    const day = this.#clamp(keyTarget(event.key, this.#current, this.#weekStart));
    if (day === this.#current) return;
    event.preventDefault();
    event.stopPropagation();
    this.showMonth(day);
    this.#focusCurrent();
  };
}

function keyTarget(key: string, day: string, weekStart: number): string {
  const column = (weekdayOf(day) - weekStart + 7) % 7;
  switch (key) {
    case 'ArrowLeft':
      return addDays(day, -1);
    case 'ArrowRight':
      return addDays(day, 1);
    case 'ArrowUp':
      return addDays(day, -7);
    case 'ArrowDown':
      return addDays(day, 7);
    case 'Home':
      return addDays(day, -column);
    case 'End':
      return addDays(day, 6 - column);
    case 'PageUp':
      return addMonths(day, -1);
    case 'PageDown':
      return addMonths(day, 1);
    default:
      return day;
  }
}
