/**
 * Opens a centred window on a click and polls until it has closed, since its opener learns of that
 * only by looking. All instances share one module variable for the open window, so a click on any
 * of them does nothing while it is open. Size and position are fixed when a Popup is built, not
 * when it is clicked.
 */
export interface PopupOptions {
  url: string;
  windowOpts: { width: number; height: number };
  onOpen: () => void;
  onClose: () => void;
}

const watchMs = 100;

/** There is one such window at a time. */
let openWindow: Window | undefined;

/** Opens an outside sign-in page in a centred window and tells when that closes. Opened in a browser, it is not watched. */
export class Popup {
  readonly url: string;
  readonly features: readonly string[];
  readonly #onOpen: () => void;
  readonly #onClose: () => void;

  constructor(options: PopupOptions) {
    // Refuses falsy values, so an empty url throws as well; width and height are not checked.
    for (const name of ['url', 'windowOpts', 'onOpen', 'onClose'] as const) {
      if (!options[name]) throw new Error(`Must specify opts.${name}`);
    }
    const { width, height } = options.windowOpts;
    const place = {
      left: (innerWidth || document.documentElement.clientWidth || screen.width) / 2 - width / 2 + screenX,
      top: (innerHeight || document.documentElement.clientHeight || screen.height) / 2 - height / 2 + screenY,
    };
    const features = { menubar: 'no', toolbar: 'no', width, height, ...place };
    this.url = options.url;
    this.features = Object.entries(features).map(([name, value]) => `${name}=${value}`);
    this.#onOpen = options.onOpen;
    this.#onClose = options.onClose;
  }

  createOpenerOnClick(): () => void {
    return () => {
      // A window that has closed no longer blocks, even if its timer has not noticed yet.
      if (openWindow && !openWindow.closed) return;
      openWindow = window.open(this.url, '_blank', this.features.join(',')) ?? undefined;
      if (!openWindow) return;
      this.#watch(openWindow);
      this.#onOpen();
    };
  }

  #watch(opened: Window): void {
    const timer = setInterval(() => {
      if (!opened.closed) return;
      clearInterval(timer);
      // Within the 100 ms before this tick another window may have been opened. Without the
      // comparison that newer one would be forgotten and a third could open beside it.
      if (openWindow === opened) openWindow = undefined;
      this.#onClose();
    }, watchMs);
  }
}
