import { i18n } from '../../../shared/i18n/current';
import { ManualTooltip, type TooltipOptions } from '../overlay/tooltip';
import { shownMs } from './util';

export interface CopyOptions {
  /** Asked at each click. */
  text: string | ((trigger: Element) => string);
  /** Where the text is selected when the system's clipboard can't be written to: the dialog around the button, which keeps the focus. */
  container?: Element;
}

export interface CopyBinding {
  destroy(): void;
}

/** Makes a button copy a text. A tooltip confirms it or tells how to copy by hand. */
export function create(
  element: Element,
  { text, container = document.body }: CopyOptions,
  tooltipOptions: Omit<TooltipOptions, 'content' | 'delayMs'> = {},
): CopyBinding {
  const tooltip = new ManualTooltip(element, tooltipOptions);
  const ending = new AbortController();
  const tell = (message: string): void => {
    if (ending.signal.aborted) return;
    tooltip.show(message);
    setTimeout(() => tooltip.hide(), shownMs);
  };
  const copy = async (): Promise<void> => {
    const copied = typeof text === 'string' ? text : text(element);
    const isCopied = await writeText(copied, container);
    tell(
      isCopied
        ? i18n.getSingular('Copied!')
        : i18n.getSingular('Press {{keyOne}} and {{keyTwo}} to copy', { keyOne: 'Ctrl(⌘)', keyTwo: 'c' }),
    );
  };
  element.addEventListener('click', () => void copy(), { signal: ending.signal });
  return {
    destroy() {
      ending.abort();
      tooltip.hide();
    },
  };
}

async function writeText(text: string, container: Element): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copySelected(text, container);
  }
}

/** The older way. When it fails too, the text stays selected, so that the person's own keys copy it. */
function copySelected(text: string, container: Element): boolean {
  const field = document.createElement('textarea');
  const focused = document.activeElement;
  field.value = text;
  field.readOnly = true;
  field.ariaHidden = 'true';
  Object.assign(field.style, { position: 'fixed', top: '0', left: '-9999px' });
  container.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  const leave = (): void => {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  };
  if (isCopied) leave();
  else {
    field.addEventListener('copy', () => setTimeout(leave), { once: true });
    field.addEventListener('blur', () => field.remove(), { once: true });
  }
  return isCopied;
}
