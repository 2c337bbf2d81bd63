import type { Point } from './picture';
import type { Flow } from './row_move';

const edge = 48;
/** Of how far the pointer reaches into the edge, so many a frame. */
const share = 0.25;

/** Scrolls what a list stands in while the pointer is near its edge, the faster the nearer. */
export function scrollAtEdge(list: Element, { x, y }: Point, flow: Flow): void {
  const isVertical = flow === 'vertical';
  const scroller = findScroller(list, isVertical);
  if (!scroller) return;
  const { top, bottom, left, right } = scroller.getBoundingClientRect();
  const [start, end, at] = isVertical ? [top, bottom, y] : [left, right, x];
  const reach = Math.max(0, at - (end - edge)) - Math.max(0, start + edge - at);
  if (reach) scroller[isVertical ? 'scrollTop' : 'scrollLeft'] += Math.min(edge, Math.max(-edge, reach)) * share;
}

function findScroller(list: Element, isVertical: boolean): Element | undefined {
  for (let el: Element | null = list; el; el = el.parentElement) {
    const hasMore = isVertical ? el.scrollHeight > el.clientHeight : el.scrollWidth > el.clientWidth;
    if (!hasMore) continue;
    const { overflowX, overflowY } = getComputedStyle(el);
    if (['auto', 'scroll'].includes(isVertical ? overflowY : overflowX)) return el;
  }
  return undefined;
}
