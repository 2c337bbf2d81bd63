import { html, nothing, type TemplateResult } from 'lit-html';
import { type MenuEntry, openMenu } from '../../../../kit/menu';

export interface ChoiceChip {
  /** What is chosen here, such as "Category". */
  label: string;
  /** What is chosen now. */
  text: string;
  mark: TemplateResult;
  /** Asked at each opening. */
  entries: () => readonly MenuEntry[];
  /** For entries of which more may be on their way: runs `show` when they are here. */
  whenMore?: (show: () => void) => void;
  className: string;
  isDisabled?: boolean | undefined;
  /** Stands under the entries. */
  footer?: () => HTMLElement;
}

/** One choice of a form: a chip that shows it and opens a menu of the others. */
export function drawChoiceChip(chip: ChoiceChip): TemplateResult {
  const { label, text, mark, className, isDisabled = false } = chip;
  const open = (anchor: Element): void => {
    const menu = openMenu(anchor, chip.entries(), { className: 'choice-menu', label });
    if (!menu) return;
    if (chip.footer) menu.el.append(chip.footer());
    menu.el.querySelector('.selected')?.scrollIntoView({ block: 'nearest' });
    chip.whenMore?.(() => {
      if (!menu.isOpen) return;
      menu.close();
      open(anchor);
    });
  };
  return html`<button
    type="button"
    class="chip filter choice-chip ${className} ${isDisabled ? 'disabled' : ''}"
    aria-haspopup="menu"
    aria-disabled=${isDisabled || nothing}
    @click=${({ currentTarget }: Event) => !isDisabled && currentTarget instanceof Element && open(currentTarget)}
  >
    <span class="screen-reader-only">${label}: </span>${mark}<span class="clip" dir="auto">${text}</span
    >${isDisabled ? nothing : html`<i class="icon-chevron-down"></i>`}
  </button>`;
}

/** The label of a menu's entry with a face or mark before it. */
export const markedLabel = (mark: unknown, text: string): TemplateResult =>
  html`${mark}<span class="clip" dir="auto">${text}</span>`;
