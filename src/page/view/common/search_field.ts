import { html, noChange, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { typedIn } from './dialog_parts';

export interface SearchFieldOptions {
  /** A field of the type "search" has a cross that empties it. */
  type?: 'text' | 'search';
  /** Without it the field keeps what was typed. */
  value?: string;
  onKey?: (event: KeyboardEvent) => unknown;
  className?: string;
  /** Stands behind the input. */
  after?: unknown;
}

/** An input with a magnifier. The label is its placeholder and its name. */
export const drawSearchField = (
  label: string,
  onInput: (text: string) => unknown,
  { type = 'text', value, onKey, className = '', after = nothing }: SearchFieldOptions = {},
): TemplateResult =>
  html`<div class="search-field ${className}">
    <i class="icon-search"></i>
    <input
      class="input"
      type=${type}
      autocomplete="off"
      dir="auto"
      placeholder=${label}
      aria-label=${label}
      .value=${live(value ?? noChange)}
      @input=${(event: Event) => onInput(typedIn(event))}
      @keydown=${onKey}
    />
    ${after}
  </div>`;

/** Hands what is typed to a debounced search. An emptied field does not wait. */
export const searchAfterPause =
  (search: { (text: string): void; flush(): void }) =>
  (typed: string): void => {
    const text = typed.trim();
    search(text);
    if (!text) search.flush();
  };
