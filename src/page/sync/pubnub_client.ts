import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';

const reopenAfterMs = 5000;
const opensWithinMs = 10_000;
const longestOpeningMs = 60_000;
/** The service gives a sign of life more than twice in this time. */
const silentAfterMs = 40_000;

/** The live channel of this client: an event stream of server messages, one to an event. */
export class PubnubClient {
  readonly #address: string;
  #stream: EventSource | undefined;
  #reopenTimer: ReturnType<typeof setTimeout> | undefined;
  /** A connection that has died without being closed raises no error. */
  #signTimer: ReturnType<typeof setTimeout> | undefined;
  #openingMs = opensWithinMs;
  #failures = 0;

  constructor({ channelId, subscribeKey }: { channelId: string; subscribeKey: string }) {
    if (!channelId) throw new Error('channelId is required');
    if (!subscribeKey) throw new Error('subscribeKey is required');
    const { url } = conf.services.realtime;
    this.#address = `${url}/channels/${encodeURIComponent(channelId)}?key=${encodeURIComponent(subscribeKey)}`;
  }

  connect(): this {
    this.#close();
    const stream = new EventSource(this.#address);
    this.#stream = stream;
    stream.addEventListener('open', () => this.#onStatus(stream, 'open'));
    stream.addEventListener('error', () => this.#onStatus(stream, 'error'));
    stream.addEventListener('message', (event) => this.#onMessage(stream, event.data));
    stream.addEventListener('alive', () => stream === this.#stream && this.#awaitSign());
    this.#awaitOpening();
    return this;
  }

  disconnect(): this {
    this.#close();
    Events.trigger('pubnub_client/disconnect');
    return this;
  }

  #close(): void {
    clearTimeout(this.#reopenTimer);
    this.#endWait();
    this.#stream?.close();
    this.#stream = undefined;
  }

  /** Over a slow, full line it takes longer: each try gets more time. */
  #awaitOpening(): void {
    this.#endWait();
    this.#signTimer = setTimeout(() => {
      this.#openingMs = Math.min(this.#openingMs * 2, longestOpeningMs);
      this.connect();
    }, this.#openingMs);
  }

  #awaitSign(): void {
    this.#endWait();
    this.#signTimer = setTimeout(() => {
      console.log('PUBNUB: silent');
      this.connect();
      Events.trigger('pubnub_client/silent');
    }, silentAfterMs);
  }

  #endWait(): void {
    clearTimeout(this.#signTimer);
    this.#signTimer = undefined;
  }

  #onStatus(stream: EventSource, category: 'open' | 'error'): void {
    if (stream !== this.#stream) return;
    console.log('PUBNUB: status', category);
    const isClosed = stream.readyState === stream.CLOSED;
    if (category === 'open') {
      this.#failures = 0;
      this.#openingMs = opensWithinMs;
      // An earlier service gives no signs: they are waited for once one has come.
      this.#endWait();
      Events.trigger('pubnub_client/connect');
      return;
    }
    this.#failures++;
    // A broken connection is taken up again by itself, with all that was missed; a refused one is not.
    if (isClosed) {
      this.#endWait();
      this.#reopenTimer = setTimeout(() => this.connect(), reopenAfterMs);
    } else this.#awaitOpening();
    if (isClosed || this.#failures === 2) Events.trigger('pubnub_client/lost');
  }

  #onMessage(stream: EventSource, data: unknown): void {
    if (stream !== this.#stream || typeof data !== 'string') return;
    if (this.#signTimer !== undefined) this.#awaitSign();
    try {
      const message: unknown = JSON.parse(data);
      Events.trigger('pubnub_client/message', message);
    } catch (error) {
      console.log('Caught an exception when triggering pubnub_client/message event.', error);
      throw error;
    }
  }
}
