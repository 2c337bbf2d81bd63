import type { ServerResponse } from 'node:http';
import { type Core, numbered, type Session } from '../core/core';
import type { Delivery } from '../core/work';

const maxWholeBytes = 32 * 1024;
const aliveEveryMs = 15_000;
/** An event of its own: a page can't hear a comment. */
const sign = 'event: alive\ndata:\n\n';
/** How much is written ahead for a client that still reads. */
const bytesAtOnce = 256 * 1024;
/** A page has one, and for a moment the one that it has lost. A new one ends the oldest. */
const maxOfClient = 3;
const maxOfPerson = 50;
/** A page without a stream asks for news every five minutes, or a little later while nobody looks at it. */
const asksWithinMs = 7 * 60 * 1000;

interface Message {
  number: number;
  text: string;
}

interface Stream {
  session: Session;
  response: ServerResponse;
  /** The last message that was written. */
  number: number;
}

/**
 * The open event streams: each carries the server messages of one person to one client, as fast as the client reads.
 * What it has not read yet waits on disk.
 */
export class Streams {
  readonly #core: Core;
  /** Those of a person stand in the order in which they were opened. */
  readonly #byUser = new Map<string, Set<Stream>>();
  /** When each person has last asked for news, who has done so longest ago first. */
  readonly #askedAt = new Map<string, number>();
  readonly #timer: NodeJS.Timeout;

  constructor(core: Core) {
    this.#core = core;
    this.#timer = setInterval(() => {
      for (const { response } of this.#all()) if (!response.writableNeedDrain) response.write(sign);
    }, aliveEveryMs);
    this.#timer.unref();
  }

  /** Sends everything after the message with this number, or everything new. */
  open(session: Session, response: ServerResponse, after = Infinity): void {
    response.writeHead(200, '', {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-store',
      'X-Accel-Buffering': 'no',
    });
    response.write(sign);
    const stream = { session, response, number: Math.min(after, this.#core.lastNumber(session.userId)) };
    const streams = this.#byUser.get(session.userId) ?? new Set();
    this.#byUser.set(session.userId, streams.add(stream));
    response.once('close', () => this.#forget(stream));
    response.on('drain', () => this.#catchUp(stream));
    const ofClient = [...streams].filter((other) => other.session.clientId === session.clientId);
    for (const oldest of [...ofClient.slice(0, -maxOfClient), ...[...streams].slice(0, -maxOfPerson)]) {
      this.#forget(oldest);
      oldest.response.destroy();
    }
    this.#catchUp(stream);
  }

  /** Whether somebody follows what happens right now. */
  has = (userId: string): boolean => this.#byUser.has(userId);

  noteAsking(userId: string): void {
    const now = Date.now();
    this.#askedAt.delete(userId);
    this.#askedAt.set(userId, now);
    for (const [id, askedAt] of this.#askedAt) {
      if (now - askedAt < asksWithinMs) break;
      this.#askedAt.delete(id);
    }
  }

  /** How much somebody is there: with a tab before them, with one that nobody looks at, or not at all. */
  presenceOf = (userId: string): 0 | 1 | 2 => {
    if (this.has(userId)) return 2;
    return Date.now() - (this.#askedAt.get(userId) ?? -Infinity) < asksWithinMs ? 1 : 0;
  };

  #catchUp(stream: Stream): void {
    const { session, response } = stream;
    while (isTaking(response)) {
      const missed = this.#core.storage.readMessages(session.userId, stream.number + 1, Infinity, bytesAtOnce);
      for (const message of missed) write(stream, message.number, eventOf(message));
      if (!missed.length) return;
    }
  }

  /** Nothing may be written to a stream that was ended, though it closes only when its client has read the rest. */
  #forget(stream: Stream): void {
    const { userId } = stream.session;
    const streams = this.#byUser.get(userId);
    streams?.delete(stream);
    if (streams?.size === 0) this.#byUser.delete(userId);
  }

  push(deliveries: readonly Delivery[]): void {
    for (const { userId, number: first, texts } of deliveries) {
      const streams = [...(this.#byUser.get(userId) ?? [])].filter(({ response }) => isTaking(response));
      let written = 0;
      for (const [index, text] of texts.entries()) {
        // What was changed together is read together, or a window would show it in parts. Of more than that, whoever still reads gets the
        // rest from the disk afterwards.
        const taking = written < bytesAtOnce ? streams : streams.filter(({ response }) => isTaking(response));
        if (!taking.length) break;
        const number = first + index;
        const event = eventOf({ number, text });
        for (const stream of taking) write(stream, number, event);
        written += event.length;
      }
    }
  }

  /** Ends the streams of clients that signed in with a token that no longer counts. */
  endByToken(tokenHash: string): void {
    for (const stream of this.#all()) {
      if (stream.session.tokenHash !== tokenHash) continue;
      this.#forget(stream);
      stream.response.end();
    }
  }

  close(): void {
    clearInterval(this.#timer);
    for (const { response } of this.#all()) response.end();
  }

  #all(): Stream[] {
    return [...this.#byUser.values()].flatMap((streams) => [...streams]);
  }
}

/** Whether the client has read what was written so far. */
const isTaking = ({ writableNeedDrain, writableEnded, destroyed }: ServerResponse): boolean =>
  !writableNeedDrain && !writableEnded && !destroyed;

function write(stream: Stream, number: number, event: string): void {
  stream.response.write(event);
  stream.number = number;
}

/** A message too large for the stream goes as a notice: the client fetches it whole. */
function eventOf(delivery: Message): string {
  const { number, text } = delivery;
  if (text.length <= maxWholeBytes && Buffer.byteLength(text) <= maxWholeBytes) {
    return `id: ${number}\ndata: ${numbered(delivery)}\n\n`;
  }
  // Each reader gets one: to read the whole text for it would take long. Within a value the quotes are escaped.
  const head = text.slice(0, text.indexOf(',"data":'));
  const { _id, type, timestamp } = JSON.parse(`${head}}`) as Record<string, unknown>;
  const notice = { _id, type, timestamp, sequenceNumber: number, partial: true };
  return `id: ${number}\ndata: ${JSON.stringify(notice)}\n\n`;
}
