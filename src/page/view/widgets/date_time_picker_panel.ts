import type { Dayjs } from 'dayjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { type RepeatType, RepeatTypes } from '../../../shared/protocol/fields/task';
import { isEqual } from '../../../shared/json';
import { endOfDay } from '../../../shared/user_dates';
import { today } from '../../base/date/today';
import { get5MinuteInterval, getMomentDateFromUserDate } from '../../base/date/util';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { Calendar } from '../../kit/calendar';
import { RepeatTypeStrings } from '../../model/task_labels';
import {
  type DateTimeChoice,
  dayMarks,
  dayText,
  isPast,
  localDate,
  movedRelated,
  type RelatedDates,
  type Repeats,
  timeOf,
} from './date_time_choice';
import { drawSelect } from './select_template';
import { drawTimeRow, type TimeOfDay } from './time_template';

export interface FooterButton {
  text: string;
  /** What follows "btn-". */
  type?: string;
  classes?: string;
  /** With "save" it saves, and is the choice's `target`. */
  onClick: 'save' | (() => void);
}

export interface DateTimePanelOptions extends RelatedDates {
  entityManager: Pick<EntityStore, 'user'>;
  /** Local with a time, in UTC mode without. */
  date?: Dayjs | null | undefined;
  hasTime?: boolean | undefined;
  hideTime?: boolean | undefined;
  /** The related date has a time: this one starts with one too. */
  forceTime?: boolean | undefined;
  /** What the related date is called. */
  dateChangeLabel?: 'start' | 'due' | 'end';
  timePicker?: boolean;
  timeRequired?: boolean;
  recurringPicker?: boolean;
  repeats?: Repeats | null | undefined;
  /** Either of these two refuses a time that has passed. */
  reminder?: boolean;
  allowInPast?: boolean;
  /** The first day on offer, by either name, and the last. */
  minDate?: Dayjs | null | undefined;
  startDate?: Dayjs | null | undefined;
  endDate?: Dayjs | null | undefined;
  showNotes?: boolean;
  notes?: string | undefined;
  notesRequired?: boolean;
  notesPlaceholder?: string;
  deletable?: boolean;
  saveable?: boolean;
  saveLabel?: string;
  additionalFooterButtons?: readonly FooterButton[];
  title?: string;
}

const frequencies = Array.from({ length: 30 }, (_, index) => index + 1);

const overlapTexts = {
  start: (date: string) => i18n.getSingular('The start date will move to {{date}}', { date }),
  due: (date: string) => i18n.getSingular('The due date will move to {{date}}', { date }),
  end: (date: string) => i18n.getSingular('The end date will move to {{date}}', { date }),
};

/** Where one date is chosen, with its time, repetition and note. It writes nothing; it lives for one opening. */
export class DateTimePanel extends View<{ 'event:datetimepicker-set': [choice: DateTimeChoice] }> {
  readonly #options: DateTimePanelOptions;
  readonly #calendar: Calendar;
  readonly #notes = document.createElement('input');
  #day: string;
  #time: TimeOfDay | undefined;
  /** What the time was before it was switched off. */
  #formerTime: TimeOfDay | undefined;
  #repeats: Repeats;
  #isDayPicked = false;
  readonly #before: unknown;
  #lacksNote = false;

  constructor(options: DateTimePanelOptions) {
    super();
    this.#options = options;
    this.el.className = 'date-time-picker date-time-picker-popover';
    this.el.role = 'dialog';
    this.el.ariaLabel = options.title ?? i18n.getSingular('Choose a date');

    const { date, hasTime, forceTime, hideTime, timeRequired } = options;
    const [min, max] = [options.minDate ?? options.startDate, options.endDate].map((day) =>
      day ? dayText(day) : undefined,
    );
    this.#day = date ? dayText(date) : firstDay(options, min, max);
    this.#formerTime = hasTime && date ? timeOf(date) : undefined;
    if (timeRequired || ((this.#formerTime || forceTime) && !hideTime)) this.#time = this.#proposeTime();
    this.#repeats = { type: options.repeats?.type ?? 'NEVER', frequency: options.repeats?.frequency ?? 1 };
    this.#before = this.#state;
    this.#prepareNotes();

    this.#calendar = new Calendar({
      selected: date ? this.#day : undefined,
      min,
      max,
      dayClass: (day) => `${dayMarks(day, this.#day, options)} ${day === this.#day ? 'proposed' : ''}`,
    });
    this.#calendar.showMonth(this.#day);
    this.listenTo(this.#calendar, 'pick', (day) => {
      this.#day = day ?? this.#day;
      this.#isDayPicked = true;
      this.#redraw();
    });
    const { user } = options.entityManager;
    // Sunday is stored as 0.
    const takeWeekStart = (): void => {
      const weekStart = user?.get('weekStartDay');
      if (weekStart !== undefined) this.#calendar.update({ weekStart: weekStart || 7 });
    };
    takeWeekStart();
    if (user) this.listenTo(user, 'change:weekStartDay', takeWeekStart);
  }

  focus(isOnNotes = false): void {
    const day = this.el.querySelector<HTMLElement>('.day[tabindex="0"]');
    (isOnNotes && this.#options.showNotes ? this.#notes : day)?.focus({ preventScroll: true });
  }

  /** A note that was written here and not saved yet. */
  get unsavedNote(): string {
    return this.#isNoteChanged ? this.#notes.value.trim() : '';
  }

  /** As the button does, but only what was changed and can be saved. */
  saveChanges(): void {
    const { notes = '', notesRequired } = this.#options;
    // What can't do without its note keeps the one it had.
    if (notesRequired && !this.#notes.value.trim()) this.#notes.value = notes;
    if (this.#isChanged || this.#isNoteChanged) this.#save();
  }

  protected override template(): TemplateResult {
    const { title, date, timePicker, timeRequired, recurringPicker, showNotes, saveLabel } = this.#options;
    const { deletable = true, saveable = true, additionalFooterButtons = [] } = this.#options;
    const isSaveable = saveable && !this.#isRefusedAsPast();
    return html`${title ? html`<h4>${title}</h4>` : nothing}${this.#calendar.el}
      ${
        timePicker || timeRequired
          ? drawTimeRow({
              time: this.#time,
              isRequired: timeRequired,
              onChange: (time) => this.#setTime(time),
              onToggle: () => this.#setTime(this.#time ? undefined : this.#proposeTime()),
            })
          : nothing
      }
      ${recurringPicker ? this.#drawRepeats() : nothing}
      ${showNotes ? html`<div class="notes ${this.#lacksNote ? 'has-error' : ''}">${this.#notes}</div>` : nothing}
      <div role="status">${this.#drawNotice()}</div>
      <footer>
        ${
          date && deletable
            ? html`<button type="button" class="btn btn-quiet small start" @click=${() => this.#clear()}>
                ${i18n.getSingular('Clear')}
              </button>`
            : nothing
        }
        ${additionalFooterButtons.map(
          ({ text, type = 'default', classes = '', onClick }) =>
            html`<button
              type="button"
              class="btn small btn-${type} ${classes}"
              ?disabled=${onClick === 'save' && !isSaveable}
              @click=${onClick === 'save' ? this.#onSave : onClick}
            >
              ${text}
            </button>`,
        )}
        <button
          type="button"
          class="btn btn-primary small set-date-time-picker"
          ?disabled=${!isSaveable}
          @click=${this.#onSave}
        >
          ${saveLabel ?? i18n.getSingular('Done')}
        </button>
      </footer>`;
  }

  #drawRepeats(): TemplateResult {
    const { type, frequency } = this.#repeats;
    const change = (changes: Partial<Repeats>): void => {
      this.#repeats = { ...this.#repeats, ...changes };
      this.#redraw();
    };
    return html`<div class="picker-row">
      <i class="icon-repeat"></i><span class="name">${i18n.getSingular('Repeat')}</span>
      ${drawSelect({
        label: i18n.getSingular('Repeat every'),
        value: frequency,
        values: frequencies,
        isDisabled: type === 'NEVER',
        onChange: (value) => change({ frequency: value }),
      })}
      ${drawSelect<RepeatType>({
        label: i18n.getSingular('Repeat'),
        value: type,
        values: Object.values(RepeatTypes),
        textOf: (each) => RepeatTypeStrings[each],
        onChange: (value) => change({ type: value }),
      })}
    </div>`;
  }

  #drawNotice(): TemplateResult | typeof nothing {
    if (this.#isRefusedAsPast()) {
      return html`<p class="notice date-past-alert">
        ${i18n.getSingular('This time has passed. Choose a later one.')}
      </p>`;
    }
    if (this.#lacksNote) return html`<p class="notice">${i18n.getSingular('Add a note to save this date.')}</p>`;
    const moved = movedRelated(this.#day, this.#time, this.#options);
    const value = getMomentDateFromUserDate(moved);
    if (!moved || !value) return nothing;
    const date = i18n.formatDate(value, moved.hasTime ? 'D MMM HH:mm' : 'D MMM');
    return html`<p class="notice alert-date">${overlapTexts[this.#relatedLabel](date)}</p>`;
  }

  #prepareNotes(): void {
    const { notes = '', notesRequired, notesPlaceholder: label = i18n.getSingular('Add notes here') } = this.#options;
    const placeholder = notesRequired ? label : i18n.getSingular('{{label}} (optional)', { label });
    Object.assign(this.#notes, { className: 'input', dir: 'auto', value: notes, placeholder, ariaLabel: placeholder });
    this.listenToDom(this.#notes, 'input', () => this.#setLacksNote(false));
    this.listenToDom(this.#notes, 'keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      this.#save();
    });
  }

  #setLacksNote(lacksNote: boolean): void {
    this.#lacksNote = lacksNote;
    this.#notes.ariaInvalid = String(lacksNote);
    this.render();
  }

  /** Beside a start stands the due date or the end. */
  get #relatedLabel(): 'start' | 'due' | 'end' {
    const { minDateChange, dateChangeLabel = minDateChange ? 'start' : 'due' } = this.#options;
    return dateChangeLabel;
  }

  #proposeTime(): TimeOfDay {
    if (this.#formerTime) return this.#formerTime;
    if (this.#relatedLabel === 'start') return endOfDay;
    if (this.#day !== today()) return { hour: 0, minute: 0 };
    const next = get5MinuteInterval();
    // Just before midnight the next mark lies on tomorrow.
    this.#day = dayText(next);
    return timeOf(next);
  }

  #setTime(time: TimeOfDay | undefined): void {
    this.#formerTime = time ?? this.#time;
    this.#time = time;
    this.#redraw();
  }

  get #state(): unknown {
    return [this.#day, this.#time, this.#repeats];
  }

  get #isChanged(): boolean {
    return (this.#isDayPicked && !this.#options.date) || !isEqual(this.#state, this.#before);
  }

  get #isNoteChanged(): boolean {
    return this.#notes.value.trim() !== (this.#options.notes ?? '').trim();
  }

  /** Until something is chosen, the day is only proposed. */
  #redraw(): void {
    const selected = this.#options.date || this.#isChanged ? this.#day : undefined;
    if (selected === this.#calendar.selected) this.#calendar.refresh();
    else this.#calendar.setSelected(selected);
    this.render();
  }

  #isRefusedAsPast(): boolean {
    const { reminder = false, allowInPast = !reminder } = this.#options;
    return !allowInPast && isPast(this.#day, this.#time);
  }

  readonly #onSave = ({ currentTarget }: Event): void =>
    this.#save(currentTarget instanceof HTMLElement ? currentTarget : undefined);

  #save(target?: HTMLElement): void {
    const { saveable = true, recurringPicker, showNotes, notesRequired } = this.#options;
    // The time may have passed while the panel stood open.
    if (!saveable || this.#isRefusedAsPast()) return void this.render();
    const notes = this.#notes.value.trim();
    if (showNotes && notesRequired && !notes) {
      this.#setLacksNote(true);
      return this.#notes.focus();
    }
    this.trigger('event:datetimepicker-set', {
      date: localDate(this.#day, this.#time),
      hasTime: this.#time !== undefined,
      repeats: recurringPicker && this.#repeats.type !== 'NEVER' ? this.#repeats : null,
      ...(showNotes && { notes }),
      kept: { date: Boolean(this.#options.date) && !this.#isChanged, notes: !this.#isNoteChanged },
      ...(target && { target }),
    });
  }

  #clear(): void {
    this.trigger('event:datetimepicker-set', { date: null, hasTime: false, repeats: null });
  }
}

/** Today, or the nearest day that is on offer and does not pass the related date. */
function firstDay({ minDateChange, maxDateChange }: RelatedDates, min?: string, max?: string): string {
  let day = today();
  for (const bound of [minDateChange && dayText(minDateChange), min]) if (bound && day < bound) day = bound;
  for (const bound of [maxDateChange && dayText(maxDateChange), max]) if (bound && day > bound) day = bound;
  return day;
}
