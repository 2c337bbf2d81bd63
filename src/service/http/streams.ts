import type { ServerResponse } from 'node:http';
import { numbered, type Session } from '../core/core';
import type { Delivery } from '../core/work';

const maxWholeBytes = 32 * 1024;
const aliveEveryMs = 25_000;
/** A client that leaves more than this unread has its stream ended; it comes back for the rest when it can. */
const maxUnreadBytes = 16 * 1024 * 1024;

interface Stream {
  session: Session;
  response: ServerResponse;
}

/** The open event streams: each carries the server messages of one person to one client. */
export class Streams {
  readonly #byUser = new Map<string, Set<Stream>>();
  readonly #timer: NodeJS.Timeout;

  constructor() {
    this.#timer = setInterval(() => {
      for (const stream of this.#all()) this.#write(stream, ': alive\n\n');
    }, aliveEveryMs);
    this.#timer.unref();
  }

  /** Sends what the client has missed, and from then on everything new. */
  open(session: Session, response: ServerResponse, missed: readonly Omit<Delivery, 'userId'>[]): void {
    response.writeHead(200, '', {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-store',
      'X-Accel-Buffering': 'no',
    });
    response.write(': open\n\n');
    for (const delivery of missed) response.write(eventOf(delivery));
    const stream = { session, response };
    const streams = this.#byUser.get(session.userId) ?? new Set();
    this.#byUser.set(session.userId, streams.add(stream));
    response.once('close', () => this.#forget(stream));
  }

  #write(stream: Stream, text: string): void {
    const { response } = stream;
    response.write(text);
    if (response.writableLength <= maxUnreadBytes) return;
    this.#forget(stream);
    response.destroy();
  }

  /** Nothing may be written to a stream that was ended, though it closes only when its client has read the rest. */
  #forget(stream: Stream): void {
    const { userId } = stream.session;
    const streams = this.#byUser.get(userId);
    streams?.delete(stream);
    if (streams?.size === 0) this.#byUser.delete(userId);
  }

  push(deliveries: readonly Delivery[]): void {
    const texts = new Map<string, string>();
    for (const delivery of deliveries) {
      const streams = this.#byUser.get(delivery.userId);
      if (streams) texts.set(delivery.userId, (texts.get(delivery.userId) ?? '') + eventOf(delivery));
    }
    for (const [userId, text] of texts) {
      for (const stream of this.#byUser.get(userId) ?? []) this.#write(stream, text);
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

/** A message too large for the stream goes as a notice: the client fetches it whole. */
function eventOf(delivery: Omit<Delivery, 'userId'>): string {
  const { number, text } = delivery;
  if (text.length <= maxWholeBytes / 4 || Buffer.byteLength(text) <= maxWholeBytes) {
    return `id: ${number}\ndata: ${numbered(delivery)}\n\n`;
  }
  const { _id, type, timestamp } = JSON.parse(text) as Record<string, unknown>;
  const notice = { _id, type, timestamp, sequenceNumber: number, partial: true };
  return `id: ${number}\ndata: ${JSON.stringify(notice)}\n\n`;
}
