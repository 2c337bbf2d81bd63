import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

export type Direction = 'up' | 'down';

/** Scroll places need not be whole pixels. */
const tolerance = 1;

export function canScroll({ scrollTop, scrollHeight, clientHeight }: Element, direction: Direction): boolean {
  return (direction === 'up' ? scrollTop : scrollHeight - scrollTop - clientHeight) > tolerance;
}

/** By as many whole entries as are in sight, one at least. */
function scrollPage(list: Element, direction: Direction): void {
  const entry = list.querySelector<HTMLElement>('.sidebar-menu-item')?.offsetHeight ?? 0;
  const step = entry && Math.max(1, Math.floor(list.clientHeight / entry)) * entry;
  list.scrollBy({ top: direction === 'up' ? -step : step });
}

/** For a list that is longer than its room. Keys scroll it by moving through its entries. */
export function drawScrollArrow(list: Element | null, direction: Direction): TemplateResult | typeof nothing {
  if (!list || (!canScroll(list, 'up') && !canScroll(list, 'down'))) return nothing;
  return html`<button
    type="button"
    class="btn btn-quiet small sidebar-menu-scroll-${direction}"
    tabindex="-1"
    title=${direction === 'up' ? i18n.getSingular('Scroll up') : i18n.getSingular('Scroll down')}
    ?disabled=${!canScroll(list, direction)}
    @click=${() => scrollPage(list, direction)}
  >
    <i class="icon-chevron-${direction}"></i>
  </button>`;
}
