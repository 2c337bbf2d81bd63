import type { App } from './app';
import { isFree } from './delete_key';

/** Pixels that a hand may move while it clicks. */
const CLICK_TOLERANCE = 5;

/** Clicks here leave the details open: the shell's own regions, what floats, and what a screen has marked. */
const keepers = [
  '#header, #banner, #sub-header, #filters, #people-sidebar, #people-sidebar-toggle, #menu-sidebar, .edge-panel',
  '.popover, .popover-backdrop, .dropdown-menu, .modal-backdrop',
  '[data-keeps-details]',
].join(', ');

export const keepsDetailsOpen = (target: Element): boolean => target.closest(keepers) !== null;

/** A click on the free part of the screen closes the details panel, and so does Escape, wherever a click has left the focus. */
export function closeDetailsOnClickAway(app: App): void {
  let down: MouseEvent | undefined;
  app.listenToDom(document, 'mousedown', (event) => (down = event), { capture: true });
  app.listenToDom(app.el, 'mouseup', (up) => {
    if (!app.panel.isOpen) return;
    const moved = down ? Math.max(Math.abs(up.clientX - down.clientX), Math.abs(up.clientY - down.clientY)) : 0;
    if (moved >= CLICK_TOLERANCE) return;
    const event = down && down.clientX > up.clientX ? down : up;
    const { target } = event;
    if (!(target instanceof Element) || keepsDetailsOpen(target)) return;
    if (down?.target instanceof Element && keepsDetailsOpen(down.target)) return;
    if (app.el.querySelector('[data-holds-details]')) return;
    if (event.clientX > app.regions.taskDetails.getBoundingClientRect().left) return;
    app.entityDetailsClose();
  });
  app.listenToDom(document, 'keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || !app.panel.isOpen || !isFree()) return;
    event.preventDefault();
    app.entityDetailsClose();
  });
}
