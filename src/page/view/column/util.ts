import type { ScrollOptions } from '../../canvas/autoscroll/autoscroll';
import { motionMs } from '../../kit/slide';

const OVERSCROLL_PX = 10;

/** A strip of columns that scrolls sideways, each with a body that scrolls by itself. */
export const columnScrolling: ScrollOptions = {
  scrollContainer: true,
  scrollLists: true,
  containerClass: '.scroller',
  listClass: '.column-body',
};

export const scrollBehavior = (): ScrollBehavior => (motionMs(1) ? 'smooth' : 'instant');

/** How far to scroll until a span lies within another one; its start wins where it does not fit. */
export function distanceToShow(start: number, end: number, from: number, to: number, margin = OVERSCROLL_PX): number {
  if (start < from - 1) return start - from - margin;
  return end > to + 1 ? Math.min(end - to + margin, start - from) : 0;
}

/** A slide over more than these windows would take its time, and draw all that lies between. */
const mostWindows = 3;

export function scrollTaskIntoView(containerEl: Element, taskEl: Element): void {
  const [room, card] = [containerEl.getBoundingClientRect(), taskEl.getBoundingClientRect()];
  const top = distanceToShow(card.top, card.bottom, room.top, room.bottom);
  const isFar = Math.abs(top) > mostWindows * room.height;
  if (top) containerEl.scrollBy({ top, behavior: isFar ? 'instant' : scrollBehavior() });
}

export function scrollColumnIntoView(stripEl: Element, columnEl: Element): void {
  const [room, column] = [stripEl.getBoundingClientRect(), columnEl.getBoundingClientRect()];
  const left = distanceToShow(column.left, column.right, room.left, room.right);
  if (left) stripEl.scrollBy({ left, behavior: scrollBehavior() });
}

/** Scrolls the body that a card stands in, and the strip that its column stands in. */
export function showCardInStrip(taskEl: Element, columnEl: Element): void {
  const body = taskEl.closest('.column-body');
  if (body) scrollTaskIntoView(body, taskEl);
  if (columnEl.parentElement) scrollColumnIntoView(columnEl.parentElement, columnEl);
}
