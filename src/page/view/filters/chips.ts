/*
 * Shows the current choices as a strip of removable chips and folds those without room into one
 * button with a menu. A render builds the chips from the selection, draws them, measures them and
 * draws again with the folded ones marked; the set of folded keys carries the result from the
 * measuring to the template. Removing a chip only changes the selection, and the strip follows
 * when its owner calls show().
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import { openMenu } from '../../kit/menu';
import { type Chip, chipOf } from './kinds';
import type { FilterSelection } from './selection';

/**
 * Added to each measured width for the gap beside the element, which offsetWidth leaves out.
 */
const spacing = 6;

/** Which chips stay beside the one that counts the rest. A narrow one may stay after a wider one had to go. */
export function fitChips(widths: readonly number[], available: number, overflowWidth: number): boolean[] {
  // When every chip fits, the button that counts the rest needs no room, so this case is settled
  // first.
  if (widths.reduce((sum, width) => sum + width, 0) <= available) return widths.map(() => true);
  let left = available;
  return widths.map((width) => {
    // Room for the button is held back at each chip. With widths 100, 200 and 50, 250 available
    // and a button of 40: 140 fits and leaves 150, 240 does not fit, 90 does, so the first and the
    // last stay.
    const stays = width + overflowWidth < left;
    if (stays) left -= width;
    return stays;
  });
}

const keyOf = ({ kind, value }: Chip): string => `${kind} ${value}`;

/** One removable chip for each choice, the newest first; those that don't fit are counted in one. */
export class ActiveFilters extends View<{ emptied: [] }> {
  #chips: readonly Chip[] = [];
  /**
   * Holds keys rather than chips, because each render makes new chip objects.
   */
  #folded = new Set<string>();
  #count = '';

  constructor(
    private readonly entityManager: EntityStore,
    private readonly selection: FilterSelection,
  ) {
    super();
    this.el.className = 'active-filters';
    const observer = new ResizeObserver(() => this.render());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
  }

  /** What stands after the chips. */
  show(count: string): void {
    this.#count = count;
    this.render();
  }

  /** Drawn whole to be measured, then with what fits. Without a choice there is nothing to measure. */
  override render(): this {
    // reverse() turns the new array that map() made, so the order within the selection is
    // untouched.
    this.#chips = this.selection.picks.map((pick) => chipOf(this.entityManager, pick)).reverse();
    this.el.hidden = !this.#chips.length;
    super.render();
    // A width of zero means that the strip is not laid out, as inside a hidden bar. Measuring then
    // would fold every chip; the observer renders again once there is a width.
    if (!this.#chips.length || !this.el.clientWidth) return this;
    // The class is on only while widths are read. Reading offsetWidth makes the browser lay out at
    // once, so this state is gone again before anything is painted.
    this.el.classList.add('measured');
    const widthsOf = (selector: string): number[] =>
      [...this.el.querySelectorAll<HTMLElement>(selector)].map(({ offsetWidth }) => offsetWidth + spacing);
    const [overflow = 0] = widthsOf('.overflow');
    const [end = 0] = widthsOf('.filters-end');
    // The chips are drawn in the order of #chips, so the answer at an index belongs to the chip at
    // that index.
    const stays = fitChips(widthsOf('.filter-item'), this.el.clientWidth - end, overflow);
    this.el.classList.remove('measured');
    this.#folded = new Set(this.#chips.filter((_chip, index) => !stays[index]).map(keyOf));
    return super.render();
  }

  protected override template(): TemplateResult {
    const folded = this.#chips.filter((chip) => this.#folded.has(keyOf(chip)));
    const count = folded.length;
    const caption =
      count === this.#chips.length
        ? i18n.getPlural('1 filter', '{{count}} filters', { count })
        : i18n.getSingular('+{{count}} more', { count });
    return html`<ul aria-label=${i18n.getSingular('Active filters')}>
        ${repeat(this.#chips, keyOf, (chip) => this.#drawChip(chip))}
      </ul>
      <button
        type="button"
        class="chip overflow ${count ? '' : 'folded'}"
        title=${folded.map((chip) => chip.caption).join('\n') || nothing}
        aria-haspopup="menu"
        @click=${(event: Event) => this.#openFolded(event, folded)}
      >
        ${caption}
      </button>
      <span class="filters-end">
        <button type="button" class="btn btn-quiet small clear-filters" @click=${() => this.#remove()}>
          ${i18n.getSingular('Clear')}
        </button>
        <span class="small muted numbers tasks-shown" role="status">${this.#count}</span>
      </span>`;
  }

  #drawChip(chip: Chip): TemplateResult {
    const { kind, caption, title, mark } = chip;
    const onRemove = (event: Event): void => {
      this.closeTooltip(event);
      this.#remove(chip);
    };
    return html`<li
      class="chip filter-item ${this.#folded.has(keyOf(chip)) ? 'folded' : ''}"
      data-type=${kind}
      title=${title}
    >
      ${mark}<span class="filter-caption clip" dir="auto">${caption}</span>
      <button
        type="button"
        class="remove"
        data-removes="filter"
        aria-label=${i18n.getSingular('Remove {{name}}', { name: title })}
        @click=${onRemove}
      >
        <i class="icon-close"></i>
      </button>
    </li>`;
  }

  #openFolded({ currentTarget }: Event, folded: readonly Chip[]): void {
    if (!(currentTarget instanceof Element)) return;
    const entries = folded.map((chip) => ({ label: chip.title, icon: 'close', run: () => this.#remove(chip) }));
    openMenu(currentTarget, entries, { label: i18n.getSingular('Remove a filter') });
  }

  /** One chip, or all. The focus does not go with it. */
  #remove(chip?: Chip): void {
    if (chip) this.selection.remove(chip.kind, chip.value);
    else this.selection.removeWhere(() => true);
    // Counts on the change of the selection being drawn by now, so that this finds the first chip
    // still in view, or else the button for the rest. With no chip left that button is folded too,
    // and the owner is told to place the focus.
    const next = this.el.querySelector<HTMLElement>('.filter-item:not(.folded) > .remove, .overflow:not(.folded)');
    if (next) next.focus();
    else this.trigger('emptied');
  }
}
