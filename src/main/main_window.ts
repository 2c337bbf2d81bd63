import type { Log } from './daily_log';
import type { Platform, PlatformWindow } from './platform/platform';
import { placeWindow, readWindowBounds, saveWindowBounds } from './window_bounds';

export interface MainWindowOptions {
  platform: Platform;
  log: Log;
  boundsFile: string;
  /** The bridge between the page and this process. */
  preload: () => string;
  /** Addresses that the page may open in a window of their own. */
  allowedPopups: readonly string[];
  /** Asked for by the page. */
  isKept: () => boolean;
}

/** How long a hidden window may go on writing after it was closed. */
const closeWaitMs = 5000;
const leastCrashMs = 10_000;

/** Never "/": the page keeps its own place in the path, and that one is the home screen's. */
export const mainAddress = (platform: Platform): string => `${platform.pageOrigin}/index.html`;

export async function createMainWindow(options: MainWindowOptions): Promise<PlatformWindow> {
  const { platform, log, boundsFile, preload, allowedPopups, isKept } = options;
  const stored = await readWindowBounds(boundsFile);
  const window = await platform.createWindow({ url: mainAddress(platform), bounds: stored, preload, allowedPopups });
  window.on('close', () => {
    try {
      saveWindowBounds(boundsFile, window.bounds);
    } catch (error) {
      log.error(`The window's place could not be saved: ${String(error)}`);
    }
    if (window.isDestroyed || isKept()) return;
    void window.hide();
    destroyLater(window, isKept);
  });

  let lastCrash = 0;
  window.on('crashed', () => {
    log.error('The page has crashed');
    // All is stored, so the page starts anew; one that crashes at once would do so for ever.
    if (Date.now() - lastCrash > leastCrashMs) void window.reload();
    lastCrash = Date.now();
  });

  const place = placeWindow(stored, await platform.getAllDisplays());
  if (place && place !== stored) await window.setBounds(place);
  return window;
}

/** Closes the window as its user would. A page that doesn't answer any more has no say. */
export function closeMainWindow(window: PlatformWindow, isKept: () => boolean): void {
  destroyLater(window, isKept);
  void window.close();
}

function destroyLater(window: PlatformWindow, isKept: () => boolean): void {
  setTimeout(() => {
    if (!window.isDestroyed && !isKept()) void window.destroy();
  }, closeWaitMs).unref();
}
