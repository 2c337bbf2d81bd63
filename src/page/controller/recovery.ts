import { reportFailure } from '../base/error_reporting/error_reporting';
import { Events } from '../base/halvoran/events';
import { Common, isUnregistered } from '../sync/api/common';
import type { ApiResult } from '../sync/service_types';
import { DocStore } from '../sync/storage/doc_store';
import { loadAll } from './full_load';
import { contentsInUse } from './loaded_data';
import { generateClientId, register } from './registration';
import type { Session } from './session';

export interface RecoveryRequest {
  /** Stands in the log. */
  reason: string;
  /** The service must get to know this client anew before. */
  isRegistrationNeeded?: boolean;
}

export type RecoveryState = 'idle' | 'registering' | 'draining' | 'loading';

const drainCheckMs = 5000;
/** Unsent edits stand on top of what is loaded: a queue that never empties must not keep everybody else's work away. */
const mostDrainChecks = 6;
export const longestRetryWaitMs = 30_000;

/**
 * Brings the client back into step by loading everything anew, behind what is on screen, which can be used all the while. One runs at a time; whoever asks meanwhile is served by it. */
export class Recovery {
  state: RecoveryState = 'idle';
  #wanted: RecoveryRequest | undefined;
  #endPause: (() => void) | undefined;
  #isOpen = false;

  constructor(private readonly session: Session) {
    Events.on('api/400', (response) => this.handleAPI400Error(response), this);
    Events.on('api/messages/404', () => this.#onMessagesGone(), this);
    Events.on('outbound_message_manager/sync:end', () => this.state === 'draining' && this.#endPause?.(), this);
    Events.on('app:network', (network) => network === 'online' && this.#endPause?.(), this);
    session.own(() => Events.off(undefined, undefined, this));
  }

  request({ reason, isRegistrationNeeded = false }: RecoveryRequest): void {
    if (this.session.hasEnded) return;
    console.log('CTRL: reInit', { reason, isRegistrationNeeded, state: this.state });
    this.#wanted = {
      reason,
      isRegistrationNeeded: isRegistrationNeeded || this.#wanted?.isRegistrationNeeded === true,
    };
    // Whatever ends the program from now on: the next start loads everything.
    void DocStore.set('fullLoadNeeded', true);
    if (this.#isOpen && this.state === 'idle') void this.#run();
  }

  /** The start has loaded what it could. Answers whether something was asked for meanwhile, and begins with it. */
  open(): boolean {
    this.#isOpen = true;
    if (!this.#wanted) return false;
    void this.#run();
    return true;
  }

  handleAPI400Error(response: ApiResult): void {
    const code = response.body?.error?.code;
    console.log('CTRL: API Response [400]', { status: response.status, code });
    if (code === Common.Errors.MIN_VERSION) this.session.window.clientTooOld();
    else if (isUnregistered(response)) {
      this.request({ reason: 'CLIENT_NOT_REGISTERED_ERROR', isRegistrationNeeded: true });
    } else this.request({ reason: 'API_400' });
  }

  /** What was missed can't be had any more. A load looks for old results only; without them, messages are sent again. */
  #onMessagesGone(): void {
    const { isLoadingAll, inbound } = this.session;
    if (!isLoadingAll && !inbound.isLookingBack) this.request({ reason: 'MESSAGES_GONE', isRegistrationNeeded: true });
  }

  async #run(): Promise<void> {
    const { session } = this;
    this.state = 'draining';
    await session.during(session.inbound.close());
    if (!session.network.isOnline && session.entityManager.lacksRecords) session.window.recordsMissing();
    for (let failures = 0; this.#wanted;) {
      const isDone = await this.#attempt();
      failures = isDone ? 0 : failures + 1;
      if (!isDone) await this.#pause(Math.min(1000 * 2 ** failures, longestRetryWaitMs));
    }
    this.state = 'idle';
    console.log('CTRL: reInit. Finished loading init data again.');
    session.window.reloadEnded();
    session.inbound.open();
    // What arrived during the load was dropped with the queue.
    if (session.network.isOnline) void session.inbound.getAndQueueMessages();
    else session.network.setAppOnline();
  }

  /** Answers whether it has succeeded; what is wanted still stands if not. */
  async #attempt(): Promise<boolean> {
    const { session } = this;
    // Woken when the connection is back; now and then it is tried all the same.
    if (!session.network.isOnline) await this.#pause(longestRetryWaitMs);
    if (this.#wanted?.isRegistrationNeeded) {
      this.state = 'registering';
      if (!(await this.#register())) return false;
      this.#wanted = { ...this.#wanted, isRegistrationNeeded: false };
    }
    this.state = 'draining';
    await this.#drain();
    if (this.#wanted?.isRegistrationNeeded) return true;
    this.state = 'loading';
    const answered = this.#wanted;
    this.#wanted = undefined;
    try {
      if (await loadAll(session, () => contentsInUse(session, { update: true }))) return true;
    } catch (error) {
      reportFailure('Unable to load everything anew', error);
      // The stores may have been emptied for it.
      void DocStore.set('fullLoadNeeded', true);
    }
    this.#wanted ??= answered;
    return false;
  }

  /** A new id gives a new channel. The number of the last message taken stays: the load needs the results since then. */
  async #register(): Promise<boolean> {
    const { session } = this;
    await session.during(generateClientId(session.service));
    const answer = await register(session);
    if (answer.kind === 'tooOld') session.window.clientTooOld();
    if (answer.kind !== 'registered') return false;
    await session.during(DocStore.set('channelId', answer.channelId));
    session.inboundMessageManager.reset(answer.sequenceNumber);
    session.network.openStream(answer.channelId);
    return true;
  }

  async #drain(): Promise<void> {
    const { outboundMessageManager, entityManager } = this.session;
    for (let checks = 0; checks < mostDrainChecks; checks++) {
      const queueLength = entityManager.user ? outboundMessageManager.countUnsentMessages(entityManager.user.id) : 0;
      if (!queueLength) return;
      console.log('CTRL: reInit. Pending outbound messages need syncing. queueLength', queueLength);
      outboundMessageManager.start();
      await this.#pause(drainCheckMs);
    }
  }

  /** Ends early when the connection is back or the queue has sent something. */
  #pause(waitMs: number): Promise<void> {
    return new Promise((resolve) => {
      const cancel = this.session.after(waitMs, () => this.#endPause?.());
      this.#endPause = () => {
        this.#endPause = undefined;
        cancel();
        resolve();
      };
    });
  }
}
