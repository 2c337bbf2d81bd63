import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

export type Direction = 'up' | 'down';

/** Where a list can be scrolled to. */
export type Ways = Readonly<Record<Direction, boolean>>;

/** Scroll places need not be whole pixels. */
const tolerance = 1;

export const waysOf = ({ scrollTop, scrollHeight, clientHeight }: Element): Ways => ({
  up: scrollTop > tolerance,
  down: scrollHeight - scrollTop - clientHeight > tolerance,
});

/** By as many whole entries as are in sight, one at least. */
function scrollPage(list: Element | null, direction: Direction): void {
  if (!list) return;
  const entry = list.querySelector<HTMLElement>('.sidebar-menu-item')?.offsetHeight ?? 0;
  const step = entry && Math.max(1, Math.floor(list.clientHeight / entry)) * entry;
  list.scrollBy({ top: direction === 'up' ? -step : step });
}

/** For a list that is longer than its room. Keys scroll it by moving through its entries. */
export function drawScrollArrow(
  ways: Ways,
  direction: Direction,
  list: () => Element | null,
): TemplateResult | typeof nothing {
  if (!ways.up && !ways.down) return nothing;
  return html`<button
    type="button"
    class="btn btn-quiet small sidebar-menu-scroll-${direction}"
    tabindex="-1"
    title=${direction === 'up' ? i18n.getSingular('Scroll up') : i18n.getSingular('Scroll down')}
    ?disabled=${!ways[direction]}
    @click=${() => scrollPage(list(), direction)}
  >
    <i class="icon-chevron-${direction}"></i>
  </button>`;
}
