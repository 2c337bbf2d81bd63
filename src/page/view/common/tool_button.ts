import { html, nothing, type TemplateResult } from 'lit-html';

export interface ToolOptions {
  /** Given for a tool that is on or off. */
  isPressed?: boolean | undefined;
  isDisabled?: boolean | undefined;
  className?: string;
}

/** A small quiet button that shows only its icon, and its label as a tooltip. `run` gets the button, to open something beside it. */
export const drawTool = (
  icon: string,
  label: string,
  run: (button: HTMLElement) => unknown,
  { isPressed, isDisabled = false, className = 'small' }: ToolOptions = {},
): TemplateResult =>
  html`<button
    type="button"
    class="btn btn-quiet btn-icon ${className} ${isPressed ? 'active' : ''}"
    title=${label}
    aria-label=${label}
    aria-pressed=${isPressed ?? nothing}
    ?disabled=${isDisabled}
    @click=${({ currentTarget }: Event) => currentTarget instanceof HTMLElement && run(currentTarget)}
  >
    <i class="icon-${icon}"></i>
  </button>`;
