/*
 * Draws a button that shows the current order of the rows and opens a menu of the possible orders.
 * It keeps no state: a new choice goes to the caller, who draws the button again with it.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { openMenu } from '../../kit/menu';

const orders = ['DATE', 'CUSTOM'] as const;
export type SortOrder = (typeof orders)[number];

const labelOf = (order: SortOrder): string =>
  order === 'DATE' ? i18n.getSingular('Date') : i18n.getSingular('Custom');

/** The button that chooses the order of the rows. */
export function drawSortBy(sortBy: SortOrder, onChange: (order: SortOrder) => void): TemplateResult {
  const label = i18n.getSingular('Order of the rows');
  const entries = orders.map((order) => ({
    label: labelOf(order),
    isActive: order === sortBy,
    // Choosing the active order calls nothing: while DATE is shown, only CUSTOM reaches onChange.
    run: () => order !== sortBy && onChange(order),
  }));
  return html`<button
    type="button"
    class="btn btn-quiet small gantt-sort-by"
    title=${label}
    aria-haspopup="menu"
    @click=${({ currentTarget }: Event) => currentTarget instanceof Element && openMenu(currentTarget, entries, { label })}
  >
    <i class="icon-sort"></i>${labelOf(sortBy)}<i class="icon-chevron-down"></i>
  </button>`;
}
