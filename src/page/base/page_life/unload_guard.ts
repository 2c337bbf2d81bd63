import { Events } from '../halvoran/events';

/** What the guard asks of the running application. */
export interface GuardedApplication {
  readonly controller?:
    | { readonly entityManager?: { getDbUpdatesInProgress(completion: () => void): number } | undefined }
    | undefined;
  /** Stops synchronisation, so that no new work starts. */
  shutdown(): void;
}

export interface UnloadGuardOptions {
  getApplication: () => GuardedApplication | undefined;
  close: () => void;
  reload: () => void;
}

/** Holds the window open while changes are still being written to the local stores, and goes on once they are. */
export class UnloadGuard {
  #isSkipped = false;
  #isReloading = false;
  #retry: (() => void) | undefined;

  constructor(private readonly options: UnloadGuardOptions) {}

  /** A language switch reloads at once: the main process keeps what was sent to it before. */
  skipOnce(): void {
    this.#isSkipped = true;
  }

  /** The browser asks the same of a page that is closed and of one that is reloaded: this tells them apart. */
  noteReload(): void {
    this.#isReloading = true;
  }

  /** Whether the page may go now. */
  allowUnload(): boolean {
    const isReloading = this.#isReloading;
    this.#isReloading = false;
    if (this.#isSkipped) {
      this.#isSkipped = false;
      return true;
    }
    const application = this.options.getApplication();
    const entityManager = application?.controller?.entityManager;
    if (!application || !entityManager) {
      console.log('EXIT: No entity manager, closing.');
      return true;
    }
    // What was wanted last is what happens.
    this.#retry = isReloading ? this.options.reload : this.options.close;
    const updates = entityManager.getDbUpdatesInProgress(() => this.#goOn());
    if (updates < 1) {
      this.#retry = undefined;
      console.log('EXIT: No DB updates in progress, closing.');
      return true;
    }
    console.log(`EXIT: ${updates} DB updates in progress, waiting.`);
    application.shutdown();
    return false;
  }

  /** Each refused attempt has left one completion: the first goes on for all. */
  #goOn(): void {
    const retry = this.#retry;
    this.#retry = undefined;
    if (!retry) return;
    console.log('EXIT: DB updates finished, retrying close.');
    retry();
  }
}

/** In an ordinary browser nothing is stored: the browser asks before a tab goes whose changes the service has not got yet. */
export function warnOfUnsent(hasUnsent: () => boolean): () => void {
  const ask = (event: Event): void => {
    Events.trigger('app:closing');
    if (hasUnsent()) event.preventDefault();
  };
  addEventListener('beforeunload', ask);
  return () => removeEventListener('beforeunload', ask);
}

export function guardUnload(guard: UnloadGuard): void {
  navigation.addEventListener('navigate', ({ navigationType }) => {
    if (navigationType === 'reload') guard.noteReload();
  });
  addEventListener('beforeunload', (event) => {
    Events.trigger('app:closing');
    if (!guard.allowUnload()) event.preventDefault();
  });
}
