import { Events } from '../halvoran/events';

/** What the guard asks of the running application. */
export interface GuardedApplication {
  readonly controller?:
    | {
        readonly entityManager?:
          | {
              getDbUpdatesInProgress(completion: () => void): number;
              /** The edits that would end with the page, because their writes have failed and the service has not got them. */
              countUnsafeEdits(): number;
            }
          | undefined;
      }
    | undefined;
  /** No new work starts until `goOn`. */
  rest(): void;
  goOn(): void;
}

export interface UnloadGuardOptions {
  getApplication: () => GuardedApplication | undefined;
  close: () => void;
  reload: () => void;
  /** Whether the person lets so many edits go. */
  confirmLoss: (count: number) => Promise<boolean>;
}

/** Holds the window open while changes are still being written to the local stores, and goes on once they are. */
export class UnloadGuard {
  #isSkipped = false;
  #isReloading = false;
  #retry: (() => void) | undefined;
  #isAsking = false;
  #isLossAccepted = false;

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
    if (this.#isLossAccepted) return true;
    // What was wanted last is what happens.
    this.#retry = isReloading ? this.options.reload : this.options.close;
    const updates = entityManager.getDbUpdatesInProgress(() => this.#goOn());
    if (updates < 1 && entityManager.countUnsafeEdits() > 0) {
      void this.#ask();
      return false;
    }
    if (updates < 1) {
      this.#retry = undefined;
      console.log('EXIT: No DB updates in progress, closing.');
      return true;
    }
    console.log(`EXIT: ${updates} DB updates in progress, waiting.`);
    application.rest();
    return false;
  }

  /** Each refused attempt has left one completion: the first goes on for all. */
  #goOn(): void {
    const retry = this.#retry;
    if (!retry || this.#isAsking) return;
    if (this.#unsafeEdits) {
      void this.#ask();
      return;
    }
    this.#retry = undefined;
    console.log('EXIT: DB updates finished, retrying close.');
    retry();
  }

  get #unsafeEdits(): number {
    return this.options.getApplication()?.controller?.entityManager?.countUnsafeEdits() ?? 0;
  }

  /** Whoever stays goes on as before, and the edits are written as soon as that works again. */
  async #ask(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    const isAccepted = await this.options.confirmLoss(this.#unsafeEdits);
    this.#isAsking = false;
    const retry = this.#retry;
    this.#retry = undefined;
    if (isAccepted) {
      this.#isLossAccepted = true;
      retry?.();
    } else this.options.getApplication()?.goOn();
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
