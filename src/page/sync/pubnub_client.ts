import { conf } from '../base/conf';
import { Events } from '../base/halvoran/events';

const reopenAfterMs = 5000;

/** The live channel of this client: an event stream of server messages, one to an event. */
export class PubnubClient {
  readonly #address: string;
  #stream: EventSource | undefined;
  #reopenTimer: ReturnType<typeof setTimeout> | undefined;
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
    return this;
  }

  disconnect(): this {
    this.#close();
    Events.trigger('pubnub_client/disconnect');
    return this;
  }

  #close(): void {
    clearTimeout(this.#reopenTimer);
    this.#stream?.close();
    this.#stream = undefined;
  }

  #onStatus(stream: EventSource, category: string): void {
    if (stream !== this.#stream) return;
    console.log('PUBNUB: status', category);
    this.#failures = category === 'error' ? this.#failures + 1 : 0;
    if (category === 'open') Events.trigger('pubnub_client/connect');
    // A broken connection is taken up again by itself, with all that was missed; a refused one is not.
    const isClosed = stream.readyState === stream.CLOSED;
    if (category === 'error' && isClosed) this.#reopenTimer = setTimeout(() => this.connect(), reopenAfterMs);
    if (this.#failures > 0 && (isClosed || this.#failures === 2)) Events.trigger('pubnub_client/lost');
  }

  #onMessage(stream: EventSource, data: unknown): void {
    if (stream !== this.#stream || typeof data !== 'string') return;
    try {
      const message: unknown = JSON.parse(data);
      Events.trigger('pubnub_client/message', message);
    } catch (error) {
      console.log('Caught an exception when triggering pubnub_client/message event.', error);
      throw error;
    }
  }
}
