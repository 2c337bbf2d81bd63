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
  closing: Closing;
}

/** How long a hidden window may go on writing after it was closed. */
const closeWaitMs = 5000;
const leastCrashMs = 10_000;

/** Ends a window that is slow to close, unless its page keeps it. */
export class Closing {
  #isKept = false;
  #end: NodeJS.Timeout | undefined;

  constructor(private readonly platform: Pick<Platform, 'markClosing'>) {}

  /** Asked for by the page. What had begun before is over for good: whoever stays must not lose the window later. */
  keep(isKept: boolean): void {
    this.#isKept = isKept;
    if (!isKept || !this.#end) return;
    clearTimeout(this.#end);
    this.#end = undefined;
    this.platform.markClosing(false);
  }

  /** Answers whether the window goes. */
  begin(window: PlatformWindow): boolean {
    if (this.#isKept) return false;
    this.#end ??= setTimeout(() => {
      if (!window.isDestroyed) void window.destroy();
    }, closeWaitMs).unref();
    this.platform.markClosing(true);
    return true;
  }
}

/** Never "/": the page keeps its own place in the path, and that one is the home screen's. */
export const mainAddress = (platform: Platform): string => `${platform.pageOrigin}/index.html`;

export async function createMainWindow(options: MainWindowOptions): Promise<PlatformWindow> {
  const { platform, log, boundsFile, preload, allowedPopups, closing } = options;
  const stored = await readWindowBounds(boundsFile);
  const window = await platform.createWindow({ url: mainAddress(platform), bounds: stored, preload, allowedPopups });
  window.on('close', () => {
    try {
      saveWindowBounds(boundsFile, window.bounds);
    } catch (error) {
      log.error(`The window's place could not be saved: ${String(error)}`);
    }
    if (!window.isDestroyed && closing.begin(window)) void window.hide();
  });

  let lastCrash = 0;
  window.on('crashed', () => {
    log.error('The page has crashed');
    closing.keep(false);
    // All is stored, so the page starts anew; one that crashes at once would do so for ever.
    if (Date.now() - lastCrash > leastCrashMs) void window.reload();
    lastCrash = Date.now();
  });

  const place = placeWindow(window.bounds, !stored, await platform.getAllDisplays());
  if (place) await window.setBounds(place);
  return window;
}

/** Closes the window as its user would. A page that doesn't answer any more has no say. */
export function closeMainWindow(window: PlatformWindow, closing: Closing): void {
  closing.begin(window);
  void window.close();
}
