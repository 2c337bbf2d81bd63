import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { nextIndex } from './menu';

export interface Choice<K extends string = string> {
  id: K;
  label: string;
  /** What follows "icon-". */
  icon?: string;
  /** A plain count beside the label. */
  count?: number;
  isDisabled?: boolean;
  /** The tooltip of a segment. */
  title?: string;
  /** The element that a tab shows. */
  panelId?: string;
}

/** The one that the Tab key reaches. */
const findStop = (choices: readonly Choice[], chosen: string): Choice | undefined => {
  const enabled = choices.filter(({ isDisabled }) => !isDisabled);
  return enabled.find(({ id }) => id === chosen) ?? enabled[0];
};

/** Tabs: the arrow keys open the neighbours. */
export function tabs<K extends string>(
  choices: readonly Choice<K>[],
  open: K,
  onOpen: (id: K) => void,
  label?: string,
): TemplateResult {
  const stop = findStop(choices, open);
  return html`<div class="tabs" role="tablist" aria-label=${label ?? nothing} @keydown=${moveAcross}>
    ${choices.map(
      (tab) =>
        html`<button
          type="button"
          role="tab"
          class=${classMap({ tab: true, active: tab.id === open, disabled: tab.isDisabled ?? false })}
          data-id=${tab.id}
          aria-selected=${tab.id === open}
          aria-controls=${tab.panelId ?? nothing}
          tabindex=${tab === stop ? 0 : -1}
          ?disabled=${tab.isDisabled ?? false}
          @click=${() => tab.id === open || onOpen(tab.id)}
        >
          ${content(tab)}
        </button>`,
    )}
  </div>`;
}

/** A few ways to look at one thing, or a small choice: one button each. */
export function segmented<K extends string>(
  choices: readonly Choice<K>[],
  chosen: K,
  onChoose: (id: K) => void,
  label?: string,
): TemplateResult {
  const stop = findStop(choices, chosen);
  return html`<div class="segmented" role="radiogroup" aria-label=${label ?? nothing} @keydown=${moveAcross}>
    ${choices.map(
      (choice) =>
        html`<button
          type="button"
          role="radio"
          class=${classMap({ active: choice.id === chosen })}
          data-id=${choice.id}
          title=${choice.title ?? nothing}
          aria-checked=${choice.id === chosen}
          tabindex=${choice === stop ? 0 : -1}
          ?disabled=${choice.isDisabled ?? false}
          @click=${() => choice.id === chosen || onChoose(choice.id)}
        >
          ${content(choice)}
        </button>`,
    )}
  </div>`;
}

function content({ icon, label, count }: Choice): TemplateResult {
  return html`${icon ? html`<i class="icon-${icon}"></i>` : nothing}${label}${
    count === undefined ? nothing : html`<span class="badge calm">${count}</span>`
  }`;
}

export function moveAcross(event: KeyboardEvent): void {
  const { currentTarget: list, target } = event;
  if (!(list instanceof Element)) return;
  const buttons = [...list.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')];
  const next = nextIndex(
    event.key,
    buttons.findIndex((button) => button === target),
    buttons.length,
    true,
  );
  if (next === undefined) return;
  event.preventDefault();
  buttons[next]?.focus();
  buttons[next]?.click();
}
