import { slide } from './slide';

/** The width of the panel with the details of a task, branch or element. */
export const entitySidebarWidth = 408;

interface Shown {
  typeId: string;
  /** The mode of a screen that has several. */
  viewName: string | undefined;
}

const byMode: Readonly<Record<string, string>> = {
  column: '#column-content',
  visual: '.scroller-container',
  gantt: '.zuvo-gantt-wrapper',
  list: '#list-column-content',
  'overview-action-zone': '#action-zone-column-content',
};
const byType: Readonly<Record<string, string>> = {
  paper: '.scroller-container',
  paperItem: '.scroller-container',
  'project-board': '.project_board',
  'project-board-item': '.project_board',
};
/** Screens that lay themselves out around the panel. */
const homePlaces = ['folder', 'shared-with-me', 'recent', 'all', 'archive', 'templates'];

const floating = '.project-board-elements-counter, .project-board-zoom-controls, .fast-capture-zoom-controls';

/** What gives way to the panel: the part of the screen that scrolls, else the whole screen. */
function findShiftTarget(root: ParentNode, { typeId, viewName }: Shown): HTMLElement | null {
  const selector = viewName ? byMode[viewName] : byType[typeId];
  return (selector ? root.querySelector<HTMLElement>(selector) : null) ?? findWrapper(root);
}

const findWrapper = (root: ParentNode): HTMLElement | null => root.querySelector<HTMLElement>('#content-wrapper');

/** Makes room for the panel beside the present screen, or gives the room back. */
export function shiftContent(root: ParentNode, shown: Shown, isOpen: boolean, milliseconds: number): void {
  const { typeId, viewName } = shown;
  const shift = isOpen && !homePlaces.includes(typeId) ? entitySidebarWidth : 0;
  const target = findShiftTarget(root, shown);
  slide(target, 'marginRight', shift, milliseconds);
  // The screen may have gained its scrolling part since the wrapper was moved.
  const wrapper = findWrapper(root);
  if (target !== wrapper) slide(wrapper, 'marginRight', 0, milliseconds);
  if (viewName === 'visual') {
    const zoom = root.querySelector<HTMLElement>('#zoom-buttons-container');
    slide(zoom, 'right', (isOpen ? entitySidebarWidth : 0) + 14, milliseconds);
  }
  if (viewName || !Object.hasOwn(byType, typeId)) return;
  for (const el of root.querySelectorAll<HTMLElement>(floating)) slide(el, 'right', isOpen ? 375 : 15, milliseconds);
}
