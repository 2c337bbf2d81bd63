import { Events } from '../halvoran/events';
import { onScreen } from '../on_screen';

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
  /** The main process ends no window that is kept. */
  keepWindow: (isKept: boolean) => void;
  /** Whether the person lets so many edits go, files on their way, and the sketch that is open. */
  confirmLoss: (edits: number, hasFiles: boolean) => Promise<boolean>;
}

/** What may end with the page. The bus tells when there begins to be some, and when there is none any more. */
const losses = ['edits:unsafe', 'files:on-the-way', 'sketch:unsaved'] as const;

/** Holds the window open while changes are still being written to the local stores, and goes on once they are. */
export class UnloadGuard {
  readonly #losses = new Set<(typeof losses)[number]>();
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

  /** Any of them keeps the window. */
  noteLoss(loss: (typeof losses)[number], isPossible: boolean): void {
    if (isPossible) this.#losses.add(loss);
    else this.#losses.delete(loss);
    this.#tellKept();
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
    if (updates < 1 && this.#mustAsk) {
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
    if (this.#mustAsk) {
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

  get #hasFiles(): boolean {
    return this.#losses.has('files:on-the-way');
  }

  get #mustAsk(): boolean {
    const isAnyLost = this.#unsafeEdits > 0 || this.#hasFiles || this.#losses.has('sketch:unsaved');
    return !this.#isLossAccepted && isAnyLost;
  }

  #tellKept(): void {
    this.options.keepWindow(!this.#isLossAccepted && this.#losses.size > 0);
  }

  /** Whoever stays goes on as before, and the edits are written as soon as that works again. */
  async #ask(): Promise<void> {
    if (this.#isAsking) return;
    this.#isAsking = true;
    this.#isLossAccepted = await this.options.confirmLoss(this.#unsafeEdits, this.#hasFiles);
    this.#isAsking = false;
    this.#tellKept();
    const retry = this.#retry;
    this.#retry = undefined;
    if (this.#isLossAccepted) retry?.();
    else this.options.getApplication()?.goOn();
  }
}

/** In an ordinary browser nothing is stored: it asks before a tab goes with a sketch, or with changes that the service has not got. */
export function warnOfUnsent(hasUnsent: () => boolean): () => void {
  const ask = (event: Event): void => {
    Events.trigger('app:closing');
    if (hasUnsent() || onScreen.unsavedSketch) event.preventDefault();
  };
  addEventListener('beforeunload', ask);
  return () => removeEventListener('beforeunload', ask);
}

export function guardUnload(guard: UnloadGuard): void {
  for (const loss of losses) Events.on(loss, (isPossible) => guard.noteLoss(loss, Boolean(isPossible)));
  navigation.addEventListener('navigate', ({ navigationType }) => {
    if (navigationType === 'reload') guard.noteReload();
  });
  addEventListener('beforeunload', (event) => {
    Events.trigger('app:closing');
    if (!guard.allowUnload()) event.preventDefault();
  });
}
