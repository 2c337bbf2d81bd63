import type { StoreLoss } from '../../shared/bridge/values';
import type { ClientMessageRecord, MessageResult } from '../../shared/protocol/message';
import type { Attributes } from '../../shared/protocol/patch';
import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';
import { serverNow } from '../base/server_time/server_time';
import { answerTo } from './answer';
import { Common, isUnregistered } from './api/common';
import { forService, inQueueOrder, isLongDone, parseQueuedMessage, type QueuedMessage } from './queued_message';
import { RecordDatabases } from './record_databases';
import { runSafely } from './run_safely';
import type { ApiResult, RequestHandle, SyncApi } from './service_types';
import { DocStore } from './storage/doc_store';
import type { LocalStore } from './storage/local_store';
import { SyncWatchdog } from './sync_watchdog';

const databaseName = 'OUTBOUND_MESSAGES';
const mostInOneRequest = 100;
const pauseBetweenRunsMs = 1000;
const longestRetryWaitMs = 60_000;
const storeAgainAfterMs = 5000;

export type ProcessedCallback = (result: MessageResult) => void;

export interface QueueEntry {
  message: ClientMessageRecord;
  processedCallback?: ProcessedCallback;
}

/** One attempt to empty the queue. */
interface Run {
  /** Asked to end at its next step, because it is stopped or a fresh run is to begin. */
  isCut: boolean;
  readonly requests: Set<RequestHandle>;
  endWait?: () => void;
}

/** Whether the run goes on with the next messages after an answer. */
type Delivery = 'delivered' | 'ended';

/** The edits of this client on their way to the service: each stays here until the service has told its result. */
export class OutboundMessageManager {
  readonly databaseName = databaseName;
  /** Hears of messages that the service refused to take at all. */
  onRefused: (results: readonly MessageResult[]) => void = (results) => {
    for (const result of results) {
      const callback = this.getMessageProcessedCallback(result.messageId);
      this.removeMessage(result.messageId);
      callback?.(result);
    }
  };
  readonly #api: SyncApi;
  readonly #databases: RecordDatabases<typeof databaseName>;
  readonly #watchdog: SyncWatchdog;
  #messages = new Map<string, QueuedMessage>();
  readonly #processedCallbacks = new Map<string, ProcessedCallback>();
  #user: { readonly id: string } | undefined;
  /** The removals that still wait for something else to be on disk. */
  #removal: Promise<void> = Promise.resolve();
  #storeTimer: ReturnType<typeof setTimeout> | undefined;
  #isAnyUnsafe = false;
  #lastNumber = 0;
  #isRunning = false;
  #run: Run | undefined;
  /** Rises when results from before are lost: what was posted earlier is not done by being accepted. */
  #round = 0;

  constructor({ api, storeOf }: { api: SyncApi; storeOf?: () => LocalStore }) {
    if (!api) throw new Error('api is required');
    this.#api = api;
    this.#databases = new RecordDatabases({
      recordOf: (_, id) => this.#messages.get(id),
      // An edit goes to disk at once: it is whole by itself, and waiting for the mark would only make losing it likelier.
      marks: {
        setDbUpdateInProgress: () => DocStore.setDbUpdateInProgress(),
        unsetDbUpdateInProgress: () => DocStore.unsetDbUpdateInProgress(),
        whenMarked: () => Promise.resolve(),
      },
      // An answered message that stays on disk would wait for its result for ever: a full load asks for all results again.
      onFailure: () => {
        this.#storeAllSoon();
        this.#tellSafety();
        return DocStore.set('fullLoadNeeded', true);
      },
      ...(storeOf && { storeOf }),
    });
    this.#watchdog = new SyncWatchdog(api, () => ({
      unsentIds: this.#user && this.getUnsentMessagesForUser(this.#user.id).map(({ _id }) => _id),
      isSyncing: this.isSyncing,
      processQueue: this.#isRunning,
    }));
  }

  /** Oldest first: all that the store holds, of every user, sent or not. */
  get messageQueue(): readonly QueuedMessage[] {
    return [...this.#messages.values()];
  }

  get isSyncing(): boolean {
    return this.#run !== undefined;
  }

  get user(): { readonly id: string } | undefined {
    return this.#user;
  }

  setUser(user: { readonly id: string } | undefined): void {
    this.#user = user;
    console.log('OMM: setUser', { userId: user?.id ?? null });
  }

  isRunning(): boolean {
    return this.#isRunning;
  }

  start(): void {
    if (!this.#user) {
      console.log('OMM: unable to start sync, user not set.');
      return;
    }
    if (this.#isRunning) return;
    console.log('OMM: starting queue');
    this.#isRunning = true;
    this.syncMessages();
  }

  stop(): void {
    if (!this.#isRunning) return;
    console.log('OMM: stopping queue');
    this.#isRunning = false;
    const run = this.#run;
    this.#run = undefined;
    if (!run) return;
    this.#cutShort(run);
    for (const request of run.requests) request.abort();
  }

  destroy(): void {
    this.stop();
    this.#watchdog.end();
    clearTimeout(this.#storeTimer);
  }

  queueMessage(message: ClientMessageRecord, processedCallback?: ProcessedCallback, shouldSync = true): void {
    const { id: userId } = this.#requireUser('queue message');
    const queued: QueuedMessage = Object.assign(message, { userId, sent: false, queueNumber: ++this.#lastNumber });
    this.#messages.set(message._id, queued);
    if (processedCallback) this.#processedCallbacks.set(message._id, processedCallback);
    this.#databases.write(databaseName, [message._id]);
    Events.trigger('outbound_message_manager/update_sync_debugger');
    if (shouldSync) this.syncMessages();
  }

  queueMessages(entries: readonly QueueEntry[]): void {
    this.#requireUser('queue message');
    for (const { message, processedCallback } of entries) this.queueMessage(message, processedCallback, false);
    if (entries.length) this.syncMessages();
  }

  /** Something was added to a message that may be on disk already. */
  storeAgain(messageId: string): void {
    if (this.#messages.has(messageId)) this.#databases.write(databaseName, [messageId]);
  }

  /** How many edits are neither on this disk nor with the service: they end with this page. */
  countUnsafeMessages(): number {
    return this.#databases.unwritten(databaseName).filter((id) => this.#messages.get(id)?.sent === false).length;
  }

  /** Whether nothing waits to be written. */
  get isStored(): boolean {
    return this.#databases.isIdle;
  }

  /** The first messages of the user that the service has not accepted yet, as many as one request takes. */
  getUnsentMessagesForUser(userId: string): QueuedMessage[] {
    const unsent: QueuedMessage[] = [];
    for (const message of this.#messages.values()) {
      if (message.sent || message.userId !== userId) continue;
      unsent.push(message);
      if (unsent.length === mostInOneRequest) break;
    }
    return unsent;
  }

  countUnsentMessages(userId: string): number {
    return this.getUnsentMessagesForUser(userId).length;
  }

  /** All messages of the user without a result, accepted ones too, in the order of the queue. */
  getUnansweredMessagesForUser(userId: string): QueuedMessage[] {
    return this.messageQueue.filter((message) => message.userId === userId);
  }

  /** After a full load the results of what was accepted before may never come: the service repeats them when asked again. */
  sendUnansweredAgain(): void {
    this.#round++;
    const again = this.messageQueue.filter(({ sent, userId }) => sent && userId === this.#user?.id);
    for (const message of again) message.sent = false;
    this.#databases.write(databaseName, idsOf(again));
    if (again.length && this.#user) this.syncMessages();
  }

  getMessage(messageId: string): QueuedMessage | null {
    return this.#messages.get(messageId) ?? null;
  }

  getMessageIndex(messageId: string): number | null {
    const index = [...this.#messages.keys()].indexOf(messageId);
    return index < 0 ? null : index;
  }

  getMessageProcessedCallback(messageId: string): ProcessedCallback | undefined {
    return this.#processedCallbacks.get(messageId);
  }

  /** For a message from before a restart, which has lost its own. */
  setMessageProcessedCallback(messageId: string, callback: ProcessedCallback): void {
    if (this.#messages.has(messageId)) this.#processedCallbacks.set(messageId, callback);
  }

  removeMessage(messageId: string): void {
    this.removeMessages([messageId]);
  }

  /** Takes messages out of the queue; they leave the disk once `after` has come, which may have to be there before. */
  removeMessages(messageIds: readonly string[], after?: Promise<void>): void {
    const known = messageIds.filter((id) => this.#messages.delete(id));
    if (!known.length) return;
    console.log('OMM: going to remove message from outgoing message queue', { messageIds: known });
    for (const id of known) this.#processedCallbacks.delete(id);
    if (this.#isAnyUnsafe) this.#tellSafety();
    Events.trigger('outbound_message_manager/update_sync_debugger');
    if (!after) {
      this.#databases.write(databaseName, known);
      return;
    }
    const before = this.#removal;
    this.#removal = after.then(async () => {
      await before;
      this.#databases.write(databaseName, known);
    });
  }

  /** Rejects when the store can't be opened or read: nothing may be written over messages that were never sent. */
  async setupDatabase(): Promise<void> {
    const documents = await this.#readStored();
    console.log('OMM: loaded DB', { length: documents.length });
    const parsed = documents.map((document) => parseQueuedMessage(document)).filter((message) => message !== undefined);
    const stored = parsed.filter((message) => !isLongDone(message));
    const done = idsOf(parsed.filter(isLongDone));
    if (done.length) this.#databases.write(databaseName, done);
    const queued = this.messageQueue;
    this.#messages = new Map([...stored.toSorted(inQueueOrder), ...queued].map((message) => [message._id, message]));
    this.#lastNumber = stored.reduce((last, { queueNumber = 0 }) => Math.max(last, queueNumber), this.#lastNumber);
  }

  /** What was stored of the queue is gone: changes that the service has not got may be lost. */
  get loss(): StoreLoss | undefined {
    return this.#databases.lossOf(databaseName);
  }

  async #readStored(): Promise<Attributes[]> {
    try {
      await this.#databases.load([databaseName]);
      return await this.#databases.readAll(databaseName);
    } catch (error) {
      console.error('OMM: unable to read the queue', error);
      await this.#databases.reopen(databaseName);
      return this.#databases.readAll(databaseName);
    }
  }

  /** Removes the signed-in user's messages; those of others wait for their return. */
  async emptyDatabase(): Promise<void> {
    const { id } = this.#requireUser('empty database');
    console.log('OMM: emptying database');
    const ids = idsOf(this.messageQueue.filter(({ userId }) => userId === id));
    this.removeMessages(ids);
    await this.written();
    console.log('OMM: cleaned DB', { numRemoved: ids.length });
  }

  closeDatabase(): void {
    this.#databases.close();
  }

  /** Once everything asked for until now is on disk. */
  async written(): Promise<void> {
    await this.#removal;
    await this.#databases.written();
  }

  syncMessages(): void {
    const { id: userId } = this.#requireUser('sync messages');
    const batch = this.getUnsentMessagesForUser(userId);
    if (!this.#isRunning || this.#run) {
      console.log('OMM:syncMessages: cannot sync as sync in progress or queue is stopped.', {
        queueLength: batch.length,
        processQueue: this.#isRunning,
        isSyncing: this.isSyncing,
      });
      // The run that follows takes the newer messages along, without the long wait that this one may be in.
      if (this.#run) this.#cutShort(this.#run);
      return;
    }
    if (!batch.length) return;
    console.log('OMM:syncMessages: messages', batch.length, idsOf(batch));
    const run: Run = { isCut: false, requests: new Set() };
    this.#run = run;
    runSafely(() => Events.trigger('outbound_message_manager/sync:start'));
    void this.#deliver(run, batch).finally(() => this.#endRun(run));
  }

  #requireUser(purpose: string): { readonly id: string } {
    if (!this.#user) throw new Error(`OMM: unable to ${purpose}, user not set`);
    return this.#user;
  }

  /** A damaged store begins anew, without what it held; a full one may have room again. Nothing else has these edits. */
  #storeAllSoon(): void {
    clearTimeout(this.#storeTimer);
    this.#storeTimer = setTimeout(
      () => this.#databases.write(databaseName, [...this.#messages.keys()], () => this.#tellSafety()),
      storeAgainAfterMs,
    );
  }

  /** Only a write that fails makes edits unsafe: all others take a moment, which a closing page waits for. */
  #tellSafety(): void {
    const isAnyUnsafe = this.countUnsafeMessages() > 0;
    if (isAnyUnsafe === this.#isAnyUnsafe) return;
    this.#isAnyUnsafe = isAnyUnsafe;
    Events.trigger('edits:unsafe', isAnyUnsafe);
  }

  #cutShort(run: Run): void {
    run.isCut = true;
    run.endWait?.();
  }

  #endRun(run: Run): void {
    // A stopped run is over for the queue before its request has ended.
    if (this.#run !== run) return;
    this.#run = undefined;
    if (!this.#user || this.countUnsentMessages(this.#user.id) === 0) {
      Events.trigger('outbound_message_manager/sync:end');
      return;
    }
    console.log('OMM:syncMessages: queue not empty, syncing again');
    setTimeout(() => {
      if (this.#user) this.syncMessages();
    }, pauseBetweenRunsMs);
  }

  /** Sends until the service has taken or refused these messages, or the run ends. */
  async #deliver(run: Run, batch: readonly QueuedMessage[]): Promise<Delivery> {
    for (let attempt = 1; ; attempt++) {
      const round = this.#round;
      const result = await this.#post(run, batch);
      if (result.status === 204) {
        if (round === this.#round) this.#markSent(batch);
        return 'delivered';
      }
      const code = result.body?.error?.code;
      // Whoever signs in again, or starts a newer program, still has the edits to send.
      if (result.status === 401 || code === Common.Errors.MIN_VERSION) {
        this.#isRunning = false;
        return 'ended';
      }
      if (result.status === 400) {
        console.error('API Error: Server rejected sync messages', { code, messageIds: idsOf(batch) });
        return isUnregistered(result) ? 'ended' : this.#narrowDown(run, batch, result);
      }
      if (result.status === 503 && conf.runEnv !== 'desktop') window.location.reload();
      const waitMs = Math.min(2 ** attempt * 1000, longestRetryWaitMs);
      console.log(`OMM:sync error: trying to sync messages again in ${waitMs}ms`);
      if (!run.isCut) await waitIn(run, waitMs);
      if (run.isCut) return 'ended';
    }
  }

  /** One message that can't be taken must not cost the valid ones around it: the batch goes again in halves. */
  async #narrowDown(run: Run, batch: readonly QueuedMessage[], { status, body }: ApiResult): Promise<Delivery> {
    if (batch.length === 1) {
      this.onRefused(batch.map(({ _id }) => ({ messageId: _id, status, error: { ...body?.error } })));
      return 'delivered';
    }
    const middle = Math.ceil(batch.length / 2);
    for (const half of [batch.slice(0, middle), batch.slice(middle)]) {
      if (this.#run !== run || (await this.#deliver(run, half)) === 'ended') return 'ended';
    }
    return 'delivered';
  }

  #post(run: Run, batch: readonly QueuedMessage[]): Promise<ApiResult> {
    const body = { messages: batch.map(forService), numberQueuedMessage: batch.length };
    return answerTo((done) => this.#api.sync(body, done), run.requests);
  }

  #markSent(batch: readonly QueuedMessage[]): void {
    const sentAt = serverNow();
    // A result may have come before the answer: such a message has left the queue.
    const queued = batch.filter(({ _id }) => this.#messages.has(_id));
    for (const message of queued) Object.assign(message, { sent: true, sentAt });
    this.#databases.write(databaseName, idsOf(queued));
    if (this.#isAnyUnsafe) this.#tellSafety();
    Events.trigger('outbound_message_manager/update_sync_debugger');
  }
}

const idsOf = (messages: readonly { _id: string }[]): string[] => messages.map(({ _id }) => _id);

function waitIn(run: Run, waitMs: number): Promise<void> {
  return new Promise((resolve) => {
    const end = (): void => {
      clearTimeout(timer);
      delete run.endWait;
      resolve();
    };
    const timer = setTimeout(end, waitMs);
    run.endWait = end;
  });
}
