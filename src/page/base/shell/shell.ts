import { isBrowserKey } from './browser_keys';
import type { ShellMenuItem, ShellMessage, ShellMessageBox, ShellSettings } from './messages';
import { isMac, MenuBar } from './menu_bar';
import { closeMessageBox, showMessageBox } from './message_box';

// Runs in every window beside the page's scripts, in a world of its own that they can't reach. Built as one script.

declare const sendToShell: (message: string) => void;

/** What the window layer calls. */
export interface Shell {
  openPopup(url: string, features: string): void;
  showMessageBox(options: ShellMessageBox, id: string): Promise<number>;
  /** Like Escape; one that has been answered is no more. */
  closeMessageBox(id: string): void;
  setMenu(menu: readonly ShellMenuItem[]): void;
  /** The page may refuse. */
  reload(): void;
}

function send(message: ShellMessage): void {
  sendToShell(JSON.stringify(message));
}

export function startShell(settings: ShellSettings): Shell | undefined {
  if (window.top !== window) return undefined;
  const isPage = location.origin === settings.pageOrigin;
  const menu = new MenuBar((path) => send({ kind: 'menu', path }));
  let isNavigating = false;

  navigation.addEventListener('navigate', (event) => {
    const isLeaving = new URL(event.destination.url).origin !== settings.pageOrigin && event.downloadRequest === null;
    if (isPage && isLeaving && event.cancelable) event.preventDefault();
    if (event.destination.sameDocument) return;
    // Asked whether it may unload, the page can't tell a new address from a closing window; this tells it.
    isNavigating = true;
    setTimeout(() => (isNavigating = false), 1000);
  });
  addEventListener('beforeunload', (event) => {
    const bounds = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    send({ kind: 'unload', bounds, isNavigating });
    if (settings.asksBeforeClose && !isNavigating) event.preventDefault();
  });

  if (isPage) {
    addEventListener('shell-close', () => send({ kind: 'close' }));
    for (const type of ['keydown', 'pointerdown', 'blur']) {
      addEventListener(type, (event) => menu.notePress(event), true);
    }
    addEventListener('keydown', (event) => {
      if (event.defaultPrevented) return;
      // The page may use the browser's keys.
      if (menu.press(event) || isBrowserKey(event, isMac, isInText(event))) event.preventDefault();
    });
    addEventListener('keyup', (event) => menu.release(event));
    addEventListener('contextmenu', (event) => {
      // The menu for an empty place offers to go back, reload and save the page.
      if (!event.defaultPrevented && !hasContextMenu(event)) event.preventDefault();
    });
  }
  return {
    openPopup: (url, features) => void open(url, '_blank', features),
    showMessageBox,
    closeMessageBox,
    setMenu: (template) => menu.set(template),
    reload: () => location.reload(),
  };
}

/** Runs among the page's own scripts, before them. */
export function guardPage({ pageOrigin, allowedPopups }: ShellSettings): void {
  if (window.top !== window || location.origin !== pageOrigin) return;
  const openWindow = window.open.bind(window);
  window.open = (url = 'about:blank', ...rest) =>
    allowedPopups.includes(String(url)) ? openWindow(url, ...rest) : null;
  // By itself the browser lets no script close a window that no script has opened.
  window.close = () => void dispatchEvent(new Event('shell-close'));
}

const isInText = (event: Event): boolean =>
  event
    .composedPath()
    .some((node) => node instanceof HTMLElement && (node.isContentEditable || node.matches('input, textarea')));

function hasContextMenu(event: MouseEvent): boolean {
  if (getSelection()?.toString()) return true;
  // The picture on a button or a tile is part of it.
  const withMenu = 'input, textarea, a[href], img:not(:is(button, [role=link]) *)';
  return event
    .composedPath()
    .some((node) => node instanceof HTMLElement && (node.isContentEditable || node.matches(withMenu)));
}
