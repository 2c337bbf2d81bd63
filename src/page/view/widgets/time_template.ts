import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { endOfDay } from '../../../shared/user_dates';
import { twoDigits } from '../../base/date/today';
import { drawSelect } from './select_template';

export interface TimeOfDay {
  hour: number;
  minute: number;
}

const hours = Array.from({ length: 24 }, (_, hour) => hour);
const minutes = Array.from({ length: 12 }, (_, step) => step * 5);

/** The hour and the minute of the 24-hour clock. The last minute belongs to the end of the day: another hour begins in full. */
export function drawTime(time: TimeOfDay, onChange: (time: TimeOfDay) => void, onRefused?: () => void): TemplateResult {
  const kept = time.minute === endOfDay.minute ? { hour: time.hour, minute: 0 } : time;
  const part = (name: keyof TimeOfDay, label: string, values: readonly number[]): TemplateResult =>
    drawSelect({
      label,
      value: time[name],
      values,
      textOf: twoDigits,
      onChange: (value) => onChange({ ...kept, [name]: value }),
      onRefused,
    });
  return html`<span class="time-of-day"
    >${part('hour', i18n.getSingular('Hour'), hours)}:${part('minute', i18n.getSingular('Minute'), minutes)}</span
  >`;
}

export interface TimeRow {
  /** None while the date has no time. */
  time: TimeOfDay | undefined;
  isRequired?: boolean | undefined;
  onChange: (time: TimeOfDay) => void;
  onToggle: () => void;
}

/** The row of a date's panel that gives it a time. One button adds and removes it, so that the focus stays. */
export function drawTimeRow({ time, isRequired, onChange, onToggle }: TimeRow): TemplateResult {
  const label = time ? i18n.getSingular('Remove time') : i18n.getSingular('Add time');
  const toggle = html`<button
    type="button"
    class="btn btn-quiet small ${time ? 'btn-icon' : ''}"
    aria-label=${label}
    @click=${onToggle}
  >
    <i class=${time ? 'icon-close' : 'icon-plus'}></i>${time ? '' : label}
  </button>`;
  return html`<div class="picker-row">
    <i class="icon-clock"></i><span class="name">${i18n.getSingular('Time')}</span>
    ${time ? drawTime(time, onChange) : ''}${isRequired ? '' : toggle}
  </div>`;
}
