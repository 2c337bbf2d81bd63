import type { ScrollValues } from './engine';
import type { Rect } from './idea_scroller';

/** Tools that float over a drawing stand in a tray. Those that go along with what is drawn cover nothing for long. */
const floatingTools = '.tray:not([hidden], .goes-along)';
/** Around what is fitted into a window, and between it and the tools, in pixels. */
export const fitMargin = 32;
const toolGap = 8;

export const placesOfTools = (): DOMRect[] =>
  Array.from(document.querySelectorAll(floatingTools), (tools) => tools.getBoundingClientRect());

/** Where the window shows all of a rectangle as large as can be, and under none of the tools. */
export function placeToFit(rect: Rect, view: Element, leastZoom: number, mostZoom: number): ScrollValues {
  const room = view.getBoundingClientRect();
  const tools = placesOfTools();
  const free = { top: fitMargin, bottom: fitMargin };
  for (;;) {
    const height = Math.max(room.height / 4, room.height - free.top - free.bottom);
    const fit = Math.min((room.width - 2 * fitMargin) / rect.width, height / rect.height);
    const zoom = Math.max(leastZoom, Math.min(mostZoom, fit));
    const left = (rect.x + rect.width / 2) * zoom - room.width / 2;
    const top = (rect.y + rect.height / 2) * zoom - free.top - height / 2;
    const [x, y] = [room.x + rect.x * zoom - left, room.y + rect.y * zoom - top];
    const covering = tools.findIndex(
      (place) =>
        place.right > x - toolGap &&
        place.left < x + rect.width * zoom + toolGap &&
        place.bottom > y - toolGap &&
        place.top < y + rect.height * zoom + toolGap,
    );
    const [place] = covering < 0 ? [] : tools.splice(covering, 1);
    if (!place) return { left, top, zoom };
    if (place.top > room.y + room.height / 2) free.bottom = Math.max(free.bottom, room.bottom - place.top + toolGap);
    else free.top = Math.max(free.top, place.bottom - room.top + toolGap);
  }
}
