import { html, nothing, type TemplateResult } from 'lit-html';

export interface ToolOptions {
  /** Given for a tool that is on or off. */
  isPressed?: boolean | undefined;
  isDisabled?: boolean | undefined;
  className?: string;
  /** Tells those who can't see where it stands what it belongs to. */
  of?: string | undefined;
  /** Removes its entry from a list at once, without a question: a word for the entry (see `kit/surplus_presses.ts`). */
  removes?: string;
}

/** The name of a button whose visible words stand on several. */
export const nameWith = (label: string, of: string | undefined): string => (of ? `${label}: ${of}` : label);

/** A small quiet button that shows only its icon, and its label as a tooltip. `run` gets the button, to open something beside it. */
export const drawTool = (
  icon: string,
  label: string,
  run: (button: HTMLElement) => unknown,
  { isPressed, isDisabled = false, className = 'small', of, removes }: ToolOptions = {},
): TemplateResult =>
  html`<button
    type="button"
    class="btn btn-quiet btn-icon ${className} ${isPressed ? 'active' : ''}"
    title=${label}
    aria-label=${nameWith(label, of)}
    aria-pressed=${isPressed ?? nothing}
    data-removes=${removes ?? nothing}
    ?disabled=${isDisabled}
    @click=${({ currentTarget }: Event) => currentTarget instanceof HTMLElement && run(currentTarget)}
  >
    <i class="icon-${icon}"></i>
  </button>`;
