import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';

export interface SelectOptions<V> {
  /** Says what is chosen here to those who can't see it. */
  label: string;
  value: V;
  values: readonly V[];
  textOf?: (value: V) => string;
  onChange: (value: V) => void;
  isDisabled?: boolean;
  /** Given when it may be looked at only: runs in place of opening. */
  onRefused?: (() => void) | undefined;
}

/** A small list to choose one value from. A present value that is not among those offered is listed too. */
export function drawSelect<V extends string | number>(options: SelectOptions<V>): TemplateResult {
  const { label, value, textOf = String, onChange, isDisabled = false, onRefused } = options;
  const values = options.values.includes(value) ? options.values : withValue(options.values, value);
  const refuse = (event: Event): void => {
    if (!onRefused || (event instanceof KeyboardEvent && ['Tab', 'Shift', 'Escape'].includes(event.key))) return;
    event.preventDefault();
    onRefused();
  };
  const choose = ({ target }: Event): void => {
    const chosen = target instanceof HTMLSelectElement ? values[target.selectedIndex] : undefined;
    if (chosen !== undefined) onChange(chosen);
  };
  return html`<select
    class="input select small-select"
    aria-label=${label}
    aria-disabled=${onRefused ? 'true' : nothing}
    ?disabled=${isDisabled}
    @mousedown=${refuse}
    @keydown=${refuse}
    @change=${choose}
  >
    ${values.map((each) => html`<option .selected=${live(each === value)}>${textOf(each)}</option>`)}
  </select>`;
}

function withValue<V extends string | number>(values: readonly V[], value: V): V[] {
  const next = typeof value === 'number' ? values.findIndex((each) => Number(each) > value) : -1;
  return values.toSpliced(next < 0 ? values.length : next, 0, value);
}
