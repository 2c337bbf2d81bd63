import { Approach } from './edges';
import type { Flow } from './row_move';
import type { DragSession } from './session';

const edge = 48;
/** Of how far the pointer reaches into the edge, so many a frame. */
const share = 0.25;

/** Where each drag has begun. */
const starts = new WeakMap<Pick<DragSession, 'point'>, { scroller: Element; approach: Approach }>();

/** Scrolls what a list stands in while the pointer is near its edge, the faster the nearer. */
export function scrollAtEdge(list: Element, drag: Pick<DragSession, 'point'>, flow: Flow): void {
  const { x, y } = drag.point;
  const isVertical = flow === 'vertical';
  const scroller = findScroller(list, isVertical);
  if (!scroller) return;
  const { top, bottom, left, right } = scroller.getBoundingClientRect();
  const [start, end, at] = isVertical ? [top, bottom, y] : [left, right, x];
  const depth = Math.max(0, at - (end - edge)) - Math.max(0, start + edge - at);
  const begun = starts.get(drag) ?? { scroller, approach: new Approach(depth) };
  starts.set(drag, begun);
  const reach = begun.scroller === scroller ? begun.approach.reach(depth) : depth;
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
