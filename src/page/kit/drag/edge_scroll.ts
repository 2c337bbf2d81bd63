import { Approach, depthsAt, Pace } from './edges';
import type { Flow } from './row_move';
import type { DragSession } from './session';

const edge = 48;
/** Of how far the pointer reaches into the edge, so many a frame. */
const share = 0.25;

/** Where each drag has begun. */
const starts = new WeakMap<DragSession, { scroller: Element; approach: Approach; pace: Pace }>();

/** Scrolls what a list stands in while the pointer is near its edge, the faster the nearer. */
export function scrollAtEdge(list: Element, drag: DragSession, flow: Flow): void {
  const isVertical = flow === 'vertical';
  const scroller = findScroller(list, isVertical);
  if (!scroller) return;
  const place = scroller.getBoundingClientRect();
  const depths = depthsAt(drag.point, place, edge);
  const press = depthsAt(drag.start, place, edge);
  const begun = starts.get(drag) ?? {
    scroller,
    approach: new Approach(press, { x: edge, y: edge }),
    pace: new Pace(),
  };
  starts.set(drag, begun);
  const { left, top, right, bottom } = begun.scroller === scroller ? begun.approach.reach(depths) : depths;
  const within = (depth: number): number => Math.min(edge, Math.max(0, depth));
  const reach = isVertical ? within(bottom) - within(top) : within(right) - within(left);
  const way = reach * share * begun.pace.step();
  if (way) scroller[isVertical ? 'scrollTop' : 'scrollLeft'] += way;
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
