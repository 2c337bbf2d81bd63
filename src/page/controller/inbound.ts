import { isRecord } from '../../shared/json';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { MessageResult, ServerMessageRecord } from '../../shared/protocol/message';
import type { AnswerOf } from '../../shared/protocol/routes';
import { Events } from '../base/halvoran/events';
import { settle } from '../base/halvoran/settle';
import { fetchMessages, type MessageRange } from '../sync/fetch_messages';
import type { ArrivingMessage } from '../sync/inbound_message_manager';
import { ServerMessage } from '../sync/server_message';
import type { ApiResult } from '../sync/service_types';
import { nextTurn } from '../sync/slices';
import { indicatorDelayMs } from './network';
import { DocStore, type LastMessage } from '../sync/storage/doc_store';
import { referencesOf } from './references';
import type { Session } from './session';

const messagesInOneBatch = 200;
/** Long enough to get on, short enough that nobody notices. */
const sliceMs = 12;
/** Room for some hundred things that were changed together, which begin a run. */
const firstSliceMs = 50;
/** So many entities that a message refers to are fetched one by one; with more, everything is loaded anew. */
const mostReferences = 15;
/** So many tasks are fetched side by side. A browser keeps six connections, and the person may need some, too. */
const mostTasksAtOnce = 4;
const restMs = 2000;
const compareAgainMs = 5000;
const reloadWaitsMs = [1000, 2000, 4000];

/** Takes the service's messages one after another into the entities of this client. */
export class Inbound {
  /** The number of the last message taken. Its results and entity changes are here, whatever client id they came under. */
  #lastTaken = 0;
  /** Its id; unknown after a load, until the service names it. */
  #lastId: string | undefined;
  /**
   * After a start or a reconnection the service may have been put back to an earlier state. Until it has shown that it was not, no
   * message is taken: those of another past have the numbers that come next here.
   */
  #isComparisonDue = true;
  /** Asks for a message that may have been thrown away long ago. */
  isLookingBack = false;
  #isOpen = false;
  #run: Promise<void> | undefined;
  #isResting = false;
  /** While the window is closing, until somebody stays after all. */
  #isClosing = false;
  /** Taken out of the queue, the present one first. */
  #batch: ServerMessageRecord[] = [];

  constructor(private readonly session: Session) {
    Events.on('inbound_message_manager/message', () => this.processInboundMessages(), this);
    Events.on('pubnub_client/message', (message) => this.#onStreamMessage(message), this);
    session.own(() => Events.off(undefined, undefined, this));
  }

  /** What is held contains everything up to this number. */
  set lastTaken(sequenceNumber: number) {
    this.#lastTaken = sequenceNumber;
    this.#lastId = undefined;
  }

  /** As an earlier run has stored it. */
  set lastMessage(last: LastMessage | undefined) {
    if (last?.number === this.#lastTaken) this.#lastId = last.id;
  }

  /** The connection is new: the service has to show that it is still in step, and what was missed is fetched. */
  catchUp(): Promise<void> {
    this.#isComparisonDue = true;
    return this.getAndQueueMessages();
  }

  /**
   * Whether the service lacks the last message taken although it would still keep it: it was put back to an earlier state, and
   * counts anew from there. Nothing when it does not answer.
   */
  async hasParted(): Promise<boolean | undefined> {
    const [number, known] = [this.#lastTaken, this.#lastId];
    // The first number stands for no message.
    if (number < 2) return false;
    this.isLookingBack = true;
    const { status, body } = await this.#ask({ start: number, end: number });
    this.isLookingBack = false;
    if (status === 404) return false;
    if (status !== 200) return undefined;
    const id = body?.messages?.[0]?._id;
    if (id === undefined || (known !== undefined && id !== known)) return true;
    if (known === undefined && number === this.#lastTaken) {
      this.#lastId = id;
      void DocStore.set('lastMessage', { number, id });
    }
    return false;
  }

  open(): void {
    this.#isOpen = true;
    this.processInboundMessages();
  }

  /** Takes no message any more; ends once the present one has been dealt with. */
  async close(): Promise<void> {
    this.#isOpen = false;
    await this.#run;
    this.#batch = [];
  }

  /** A page that may be about to go begins nothing: a write cut off would cost a full load at the next start. */
  rest(): void {
    this.#isResting = true;
    this.session.after(restMs, () => {
      this.#isResting = false;
      this.processInboundMessages();
    });
  }

  hold(): void {
    this.#isClosing = true;
  }

  goOn(): void {
    this.#isClosing = false;
    this.processInboundMessages();
  }

  processInboundMessages(): void {
    const { inboundMessageManager } = this.session;
    const queueLength = inboundMessageManager.getQueueLength();
    if (!this.#isOpen) {
      console.log('CTRL: cannot process inbound message, queue not started', { queueLength });
      return;
    }
    if (this.#run || !this.#mayTake || (!queueLength && !this.#batch.length)) return;
    this.#run = this.#takeAll().finally(() => {
      this.#run = undefined;
      if (this.#isOpen) this.processInboundMessages();
    });
  }

  /** Fetches what came after the last message that has arrived. */
  async getAndQueueMessages(): Promise<void> {
    const { inboundMessageManager, network, recovery } = this.session;
    const askedIn = network.state;
    if (this.#isComparisonDue) {
      const hasParted = await this.hasParted();
      if (hasParted) return recovery.request({ reason: 'PARTED' });
      this.#isComparisonDue = hasParted === undefined;
      // Without a connection its return is the next occasion.
      if (hasParted === undefined && network.isOnline) {
        this.session.after(compareAgainMs, () => void this.getAndQueueMessages());
      }
      this.processInboundMessages();
    }
    const start = inboundMessageManager.getExpectedSequenceNumber();
    const ask = async (range: MessageRange): Promise<ApiResult<AnswerOf<'getMessages'>>> => {
      const result = await this.#ask(range);
      console.log('CTRL: finished getting messages', { messagesLength: result.body?.messages?.length ?? null });
      network.noteAnswer(result);
      // An answer from before the connection broke says nothing about it now.
      if (result.status === 200 && !network.isOnline && network.state === askedIn) network.setAppOnline();
      return result;
    };
    await fetchMessages(ask, { start }, (messages) =>
      this.session.during(inboundMessageManager.queueMessages(messages, '/v2/messages')),
    );
  }

  #ask(range: MessageRange): Promise<ApiResult<AnswerOf<'getMessages'>>> {
    const { api } = this.session.service;
    return this.session.ask<AnswerOf<'getMessages'>>((done) => api.getMessages(range, done));
  }

  /** Own messages whose results the service had told when it gave an answer with this number. */
  async answeredUpTo(sequenceNumber: number): Promise<ReadonlySet<string>> {
    const results = await this.resultsUpTo(sequenceNumber);
    return new Set(results?.map(({ messageId }) => messageId));
  }

  /** The results told after the last message taken, up to this number; nothing when the service could not be asked. */
  async resultsUpTo(end: number): Promise<MessageResult[] | undefined> {
    const start = this.#lastTaken + 1;
    if (start > end) return [];
    const waiting = [...this.#batch, ...this.session.inboundMessageManager.messageQueue];
    const isAllHere = waiting[0]?.sequenceNumber === start && (waiting.at(-1)?.sequenceNumber ?? 0) >= end;
    const messages = isAllHere ? waiting : await this.#fetch(start, end);
    return messages?.flatMap((message) =>
      message.type === 'SYNC_RESULTS' && message.sequenceNumber <= end ? message.data.results : [],
    );
  }

  async #fetch(start: number, end: number): Promise<readonly ServerMessageRecord[] | undefined> {
    const fetched: ServerMessageRecord[] = [];
    const { status } = await fetchMessages(
      (range) => this.#ask(range),
      { start, end },
      (messages) => void fetched.push(...messages),
    );
    if (status === 200) return fetched;
    // Thrown away long ago: the service repeats the results when the messages are sent again.
    return status === 404 ? [] : undefined;
  }

  #onStreamMessage(given: unknown): void {
    void this.session.inboundMessageManager.queueMessage(parseServerMessage(given), 'stream');
  }

  async #takeAll(): Promise<void> {
    const { session } = this;
    session.window.updateSyncIndicator(true);
    try {
      // What was changed together comes as several messages, and is seen at once.
      await session.during(nextTurn());
      for (let mostMs = firstSliceMs; this.#fill(); mostMs = sliceMs) {
        const rest = this.#takeSlice(mostMs);
        await session.during(rest ?? nextTurn());
      }
      await session.during(session.entityManager.saveRun(this.#lastTaken, this.#lastId));
    } catch (error) {
      console.error('CTRL: error happened when procesing inbound message. Going to reInit', { error });
      session.recovery.request({ reason: 'INBOUND_MESSAGE_ERROR', isRegistrationNeeded: true });
    }
    session.after(indicatorDelayMs, () => {
      if (!this.#run) session.window.updateSyncIndicator();
    });
  }

  get #mayTake(): boolean {
    return !this.#isResting && !this.#isClosing && !this.#isComparisonDue;
  }

  #fill(): boolean {
    if (!this.#isOpen || !this.#mayTake) return false;
    if (!this.#batch.length) this.#batch = this.session.inboundMessageManager.takeMessages(messagesInOneBatch);
    return this.#batch.length > 0;
  }

  /** Takes messages until time is up, or some need the service first: then answers the rest of these. */
  #takeSlice(mostMs: number): Promise<void> | undefined {
    const until = Date.now() + mostMs;
    return settle(() => {
      while (this.#batch.length && this.#isOpen && Date.now() < until) {
        const row = this.#nextInRow();
        const rests = row.flatMap((message) => this.#take(message) ?? []);
        if (rests.length) return whenAllEnded(rests).then(() => this.#finish(row));
        this.#finish(row);
      }
      return undefined;
    });
  }

  /** The next message; with it the next few that only ask to fetch a task. What is told of their history in between waits for none. */
  #nextInRow(): readonly ServerMessageRecord[] {
    let tasks = 0;
    const end = this.#batch.findIndex(({ type, data }) => {
      if (type === 'CREATE_ENTITY') return data.type !== 'TASK_FEED_ITEM';
      return type !== 'RELOAD_ENTITY' || data.type !== 'TASK' || ++tasks > mostTasksAtOnce;
    });
    return this.#batch.slice(0, end < 0 ? undefined : Math.max(end, 1));
  }

  #finish(row: readonly ServerMessageRecord[]): void {
    for (const { sequenceNumber, _id } of row) {
      this.#lastTaken = sequenceNumber;
      this.#lastId = _id;
      this.#batch.shift();
    }
  }

  #take(message: ServerMessageRecord): Promise<void> | undefined {
    if (message.type === 'SYNC_RESULTS') {
      this.session.entityManager.finishMessages(message.data.results);
      return undefined;
    }
    const { entityManager } = this.session;
    const missing = referencesOf(message, (type, id) => entityManager.getCollection(type)?.get(id)?.attributes).filter(
      ({ type, id }) => !this.#isHeld(type, id),
    );
    if (missing.length > mostReferences) {
      console.log('CTRL: Too many referencedEntities, reInit', missing.length);
      this.session.longDebouncedReInit();
      return this.#apply(message);
    }
    return missing.length ? this.#retrieve(missing).then(() => this.#apply(message)) : this.#apply(message);
  }

  #apply(message: Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>): Promise<void> | undefined {
    const outcome = this.session.entityManager.applyServerMessage(message);
    switch (outcome.kind) {
      case 'applied':
      case 'ignored':
        return undefined;
      case 'missing':
      case 'reload':
        return this.#reload(outcome.type, outcome.id);
      case 'gap':
        console.log('CTRL: Trying to update an entity to a version ahead of what we expect, ignore and reInit', {
          entityId: outcome.id,
          messageId: message._id,
        });
        this.session.reInit();
        return undefined;
    }
  }

  /** The service's answer contains all that this message and earlier ones did to the entity. */
  async #reload(type: EntityKind, id: string): Promise<void> {
    const { entityManager } = this.session;
    const hasLoaded = await this.#untilAnswered(() => entityManager.reloadEntity(type, id));
    if (!hasLoaded && this.#isOpen) throw new Error(`Unable to reload ${type} ${id}`);
  }

  /** Asks again for a while when the service could not be asked. */
  async #untilAnswered(ask: () => Promise<boolean>): Promise<boolean> {
    const { session } = this;
    for (const waitMs of reloadWaitsMs) {
      if (await session.during(ask())) return true;
      await session.wait(waitMs);
      await session.network.whenAnswering();
      if (!this.#isOpen) return false;
    }
    return false;
  }

  #isHeld(type: EntityKind, id: string): boolean {
    const held = this.session.entityManager.getCollection(type).get(id);
    if (!held || ('dirty' in held.attributes && held.attributes.dirty === true)) return false;
    // Of a stranger only the name is here: who has become a colleague is more than that.
    return !('email' in held.attributes && held.attributes.email === '');
  }

  /** One that can't be had is passed over; everything is loaded anew later when that was for want of an answer. */
  async #retrieve(references: readonly { type: EntityKind; id: string }[]): Promise<void> {
    const { session } = this;
    console.log('CTRL: Getting referencedEntities', references);
    for (const { type, id } of references) {
      // One may have come with another.
      if (this.#isHeld(type, id)) continue;
      const isAnswered = await this.#untilAnswered(
        () =>
          new Promise((resolve) => {
            session.entityManager.retrieveEntity({
              type,
              id,
              force: true,
              skipDefaultErrorHandling: true,
              success: () => resolve(true),
              error: ({ status }) => resolve(status !== 0 && status < 500),
            });
          }),
      );
      if (!isAnswered && this.#isOpen) session.longDebouncedReInit();
    }
  }
}

/** A failure waits for the others, too: everything is loaded anew then, and their older answers must not come in behind that. */
async function whenAllEnded(rests: readonly Promise<void>[]): Promise<void> {
  await Promise.allSettled(rests);
  await Promise.all(rests);
}

/** Throws for what is no message of the service. Its data is judged where it is applied. */
function parseServerMessage(given: unknown): ArrivingMessage {
  if (!isRecord(given)) throw new Error('The stream sent no record');
  return new ServerMessage(given) as ArrivingMessage;
}
