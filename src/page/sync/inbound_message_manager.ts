import type { PartialServerMessage, ServerMessageRecord } from '../../shared/protocol/message';
import type { AnswerOf } from '../../shared/protocol/routes';
import { Events } from '../base/halvoran/events';
import { answerTo } from './answer';
import { fetchMessages } from './fetch_messages';
import type { RequestHandle, SyncApi } from './service_types';
import { nextTurn } from './slices';

const gapFetchDelayMs = 2000;
/** A long backlog is sorted in without holding the page. */
const messagesInOneTurn = 500;
const source = 'IMM';

export type ArrivingMessage = ServerMessageRecord | PartialServerMessage;

/** Puts the service's messages in order, whatever way and however often they come, and hands on each exactly once. */
export class InboundMessageManager {
  #sequenceNumber: number;
  readonly #api: Pick<SyncApi, 'getMessages'>;
  #queue: ServerMessageRecord[] = [];
  /** Arrived ahead of their turn, by number. */
  readonly #future = new Map<number, ServerMessageRecord>();
  /** Accepted since the last line in the log. */
  #unlogged = 0;
  #highestParked = 0;
  #gapTimer: ReturnType<typeof setTimeout> | undefined;
  readonly #requests = new Set<RequestHandle>();
  #hasEnded = false;

  constructor({ sequenceNumber, api }: { sequenceNumber: number; api: Pick<SyncApi, 'getMessages'> }) {
    if (sequenceNumber === undefined || sequenceNumber === null) throw new Error('sequenceNumber is required');
    if (!api) throw new Error('api is required');
    this.#sequenceNumber = sequenceNumber;
    this.#api = api;
  }

  /** The number of the last message accepted into the queue. */
  get sequenceNumber(): number {
    return this.#sequenceNumber;
  }

  get messageQueue(): readonly ServerMessageRecord[] {
    return this.#queue;
  }

  getLastReceievedSequenceNumber(): number {
    return this.#sequenceNumber;
  }

  getExpectedSequenceNumber(): number {
    return this.#sequenceNumber + 1;
  }

  getQueueLength(): number {
    return this.#queue.length;
  }

  isQueueEmpty(): boolean {
    return this.#queue.length === 0;
  }

  peekNextMessage(): ServerMessageRecord | null {
    return this.#queue[0] ?? null;
  }

  getNextMessage(): ServerMessageRecord | null {
    return this.takeMessages(1)[0] ?? null;
  }

  /** Removes and answers up to so many of the next messages. */
  takeMessages(count: number): ServerMessageRecord[] {
    const taken = this.#queue.slice(0, count);
    if (!taken.length) return [];
    this.#queue = this.#queue.slice(taken.length);
    Events.trigger('inbound_message_manager/update_sync_debugger');
    return taken;
  }

  /** Sorts one message in; the promise ends once it has been dealt with, a partial one after it was fetched whole. */
  async queueMessage(message: ArrivingMessage, from: string): Promise<void> {
    const isFetchNeeded = this.#sortIn([message], from);
    if (isFetchNeeded) await this.#fetchWhole(message.sequenceNumber, from);
  }

  /** Sorts a list in, in slices when it is long. */
  async queueMessages(messages: readonly ArrivingMessage[], from: string): Promise<void> {
    for (let start = 0; start < messages.length && !this.#hasEnded; start += messagesInOneTurn) {
      if (start > 0) await nextTurn();
      const slice = messages.slice(start, start + messagesInOneTurn);
      if (!this.#sortIn(slice, from)) continue;
      const partial = slice.filter((message) => isPartial(message) && message.sequenceNumber > this.#sequenceNumber);
      for (const { sequenceNumber } of partial) await this.#fetchWhole(sequenceNumber, from);
    }
  }

  /** Fetches the messages with these numbers, both included, and sorts them in. What can't be had comes with a later poll. */
  async getMessagesFromServer(range: { start: number; end: number }): Promise<void> {
    const { status } = await fetchMessages(
      (part) => answerTo<AnswerOf<'getMessages'>>((done) => this.#api.getMessages(part, done), this.#requests),
      range,
      (messages) => this.queueMessages(messages, source),
    );
    if (status && status !== 200 && !this.#hasEnded) console.error('API Error: unable to get messages');
  }

  /** Begins anew after a registration: nothing that came for the former one counts. */
  reset(newSequenceNumber: number): void {
    console.log(`${source}: resetting queue`, {
      currentSequenceNumber: this.#sequenceNumber,
      newSequenceNumber,
      currentLength: this.#queue.length,
    });
    this.#drop();
    this.#sequenceNumber = newSequenceNumber;
  }

  /** Drops what waits without expecting it again: a reload brings what these messages carried. */
  emptyQueue(): ServerMessageRecord[] {
    console.log(`${source}: emptying queue`, { currentLength: this.#queue.length });
    const dropped = this.#queue;
    this.#drop();
    return dropped;
  }

  /** Ends timers and requests; nothing is raised any more. */
  destroy(): void {
    this.#hasEnded = true;
    this.#drop();
    for (const request of this.#requests) request.abort();
  }

  #drop(): void {
    this.#queue = [];
    this.#future.clear();
    this.#highestParked = 0;
    clearTimeout(this.#gapTimer);
    this.#gapTimer = undefined;
  }

  /** Tells whether one of the messages must be fetched whole. Raises one event however many were accepted. */
  #sortIn(messages: readonly ArrivingMessage[], from: string): boolean {
    if (this.#hasEnded) return false;
    const accepted: ServerMessageRecord[] = [];
    let isFetchNeeded = false;
    for (const message of messages) {
      const { sequenceNumber } = message;
      // The past comes first: an old partial message needs no fetch.
      if (sequenceNumber <= this.#sequenceNumber) continue;
      if (isPartial(message)) {
        isFetchNeeded = true;
        continue;
      }
      if (sequenceNumber > this.#sequenceNumber + 1) {
        this.#park(message, from);
        continue;
      }
      for (
        let next: ServerMessageRecord | undefined = message;
        next;
        next = this.#future.get(this.#sequenceNumber + 1)
      ) {
        this.#future.delete(next.sequenceNumber);
        this.#sequenceNumber = next.sequenceNumber;
        accepted.push(next);
      }
    }
    if (!accepted.length) return isFetchNeeded;
    this.#logLater(accepted.length, from);
    this.#queue = this.#queue.length ? [...this.#queue, ...accepted] : accepted;
    Events.trigger('inbound_message_manager/update_sync_debugger');
    Events.trigger('inbound_message_manager/message');
    return isFetchNeeded;
  }

  /** Live messages come one by one, thousands after a change to as many things: a line for each would hold up the page. */
  #logLater(count: number, from: string): void {
    if (!this.#unlogged) {
      setTimeout(() => {
        console.log(`${source}: Queuing messages`, { length: this.#unlogged, last: this.#sequenceNumber, from });
        this.#unlogged = 0;
      });
    }
    this.#unlogged += count;
  }

  #park(message: ServerMessageRecord, from: string): void {
    const { sequenceNumber } = message;
    this.#future.set(sequenceNumber, message);
    if (sequenceNumber <= this.#highestParked) return;
    console.log(`${source}: missing messages`, {
      expected: this.getExpectedSequenceNumber(),
      got: sequenceNumber,
      from,
    });
    this.#highestParked = sequenceNumber;
    clearTimeout(this.#gapTimer);
    this.#gapTimer = setTimeout(() => this.#fetchGap(), gapFetchDelayMs);
  }

  #fetchGap(): void {
    this.#gapTimer = undefined;
    const range = { start: this.getExpectedSequenceNumber(), end: this.#highestParked };
    if (range.start >= range.end) return;
    console.log(`${source}: Going to retrieve missing messages. start:end`, range.start, range.end);
    void this.getMessagesFromServer(range);
  }

  async #fetchWhole(sequenceNumber: number, from: string): Promise<void> {
    console.log(`${source}: Got partial message`, sequenceNumber, from);
    await this.getMessagesFromServer({ start: sequenceNumber, end: sequenceNumber });
  }
}

const isPartial = (message: ArrivingMessage): message is PartialServerMessage =>
  'partial' in message && message.partial === true;
