import { Events } from '../base/halvoran/events';
import type { SyncApi } from './service_types';

const checkEveryMs = 5000;
const pauseAfterReportMs = 5 * 60 * 1000;
const checksUntilSuspicious = 3;

interface QueueState {
  /** None while nobody is signed in. */
  unsentIds: readonly string[] | undefined;
  isSyncing: boolean;
  processQueue: boolean;
}

/** Notices when messages stop leaving although the service answers, and asks the controller to go online again. */
export class SyncWatchdog {
  #hasEnded = false;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #previousIds: readonly string[] = [];
  #checksWithoutProgress = 0;
  #goodAnswers = 0;

  constructor(
    private readonly api: Pick<SyncApi, 'status'>,
    private readonly stateOf: () => QueueState,
  ) {
    this.#checkIn(checkEveryMs);
  }

  end(): void {
    this.#hasEnded = true;
    clearTimeout(this.#timer);
  }

  #checkIn(waitMs: number): void {
    this.#timer = setTimeout(() => this.#check(), waitMs);
  }

  #check(): void {
    const { unsentIds } = this.stateOf();
    if (unsentIds) {
      const unsent = new Set(unsentIds);
      const hasProgress = unsentIds.length === 0 || this.#previousIds.some((id) => !unsent.has(id));
      if (hasProgress) this.#reset();
      else this.#checksWithoutProgress++;
      this.#previousIds = unsentIds;
    }
    if (!unsentIds || this.#checksWithoutProgress < checksUntilSuspicious) {
      this.#checkIn(checkEveryMs);
      return;
    }
    this.api.status(({ body }) => {
      if (!this.#hasEnded) this.#onStatus(body?.status === 'AVAILABLE');
    });
  }

  #onStatus(isAvailable: boolean): void {
    if (!this.stateOf().unsentIds) {
      this.#checkIn(checkEveryMs);
      return;
    }
    if (isAvailable) this.#goodAnswers++;
    else this.#reset();
    if (this.#goodAnswers === 3) {
      console.log(
        'Bad sync state detected. No messages are being sent and the connection is okay. Going to try fixing it by triggering the setAppOnline event.',
        { state: this.#describe() },
      );
      setTimeout(() => {
        if (!this.#hasEnded) Events.trigger('setAppOnline');
      }, 0);
    }
    if (this.#goodAnswers >= 6) {
      console.error('Bad sync state detected. No messages are being sent and the connection is okay.', {
        state: this.#describe(),
      });
      this.#reset();
      this.#checkIn(pauseAfterReportMs);
      return;
    }
    this.#checkIn(checkEveryMs);
  }

  #reset(): void {
    this.#checksWithoutProgress = 0;
    this.#goodAnswers = 0;
  }

  #describe(): Record<string, unknown> {
    const { unsentIds = [], ...state } = this.stateOf();
    return {
      ...state,
      consecutiveNoMessagesSentCount: this.#checksWithoutProgress,
      consecutiveSuccessfulConnectionTests: this.#goodAnswers,
      unsentMessagesLength: unsentIds.length,
      first50UnsentMessageIds: unsentIds.slice(0, 50),
      windowLocation: globalThis.location?.href,
    };
  }
}
