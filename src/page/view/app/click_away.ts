import type { App } from './app';

/** Pixels that a hand may move while it clicks. */
const CLICK_TOLERANCE = 5;

/** Clicks here leave the details open: tools, panels, and whatever selects something else. */
const ids =
  'task-bar entity-bar-container tooltip-portal header banner sub-header depth-selector-container people-sidebar ' +
  'people-sidebar-toggle menu-sidebar focus-buttons-container node-toolbar inline-toolbar-container';
const classes =
  'project-board-item project-board-zoom-controls fast-capture-zoom-controls fast-capture-item pill-task-wrapper ' +
  'task.canvas-draggable add-task close-add-task zoom-button bookmark-button presentation-controls-outer ' +
  'popover-backdrop popover show-gantt-options whiteboard task-link emoji-picker node paper-item-input-wrapper ' +
  'gantt-bar gantt-row is-full-screen ' +
  // What floats over the window belongs to what opened it.
  'dropdown-menu modal-backdrop';
const keepers = [
  '.task-sidebar .close',
  ...ids.split(' ').map((id) => `#${id}`),
  ...classes.split(' ').map((name) => `.${name}`),
].join(', ');

export const keepsDetailsOpen = (target: Element): boolean => target.closest(keepers) !== null;

/** A click on the free part of the screen closes the details panel. */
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
    if (app.el.querySelector('.add-task-wrapper')) return;
    if (event.clientX > app.regions.taskDetails.getBoundingClientRect().left) return;
    if (target.id === 'radial-scroller-overlay' && findBranchUnder(target, event)) return;
    app.entityDetailsClose();
  });
}

/** The overlay of a radial map lies over its branches. */
function findBranchUnder(overlay: Element, { clientX, clientY }: MouseEvent): boolean {
  const under = document.elementsFromPoint(clientX, clientY).find((element) => element !== overlay);
  if (!under || under.id === 'radial-svg') return false;
  return under.id.split('-').slice(1).join('-') !== '';
}
