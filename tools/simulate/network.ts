import { numbered } from '../../src/service/core/core';
import type { Scheduler } from './scheduler';
import type { Answer, Listener, Request, SimulatedService } from './service';

const browserReopensAfterMs = 3000;

/** What lies between the machines and the service. While it is bad, it loses, delays, doubles and overtakes. */
export class Network {
  isBad = true;
  /** Hears of each request when it leaves and when it arrives; its answer waits for as many milliseconds as this gives then. */
  onRequest: ((path: string, hasArrived: boolean) => number) | undefined;

  constructor(
    private readonly scheduler: Scheduler,
    readonly service: SimulatedService,
  ) {}

  /** Ends with the answer, or with none at all. */
  send(request: Request, isConnected: () => boolean, done: (answer: Answer | undefined) => void): void {
    const { scheduler, service } = this;
    const isHere = (): boolean => isConnected() && service.isUp;
    const { pathname } = new URL(request.url);
    this.onRequest?.(pathname, false);
    const arrive = (answered: (answer: Answer | undefined) => void): void => {
      const isLost = this.#isLost();
      scheduler.after(this.#delay(), () => {
        if (isLost || !isHere()) {
          answered(undefined);
          return;
        }
        const heldMs = this.onRequest?.(pathname, true) ?? 0;
        const answer = service.answer(request);
        const isAnswerLost = this.#isLost();
        scheduler.after(this.#delay() + heldMs, () => answered(isAnswerLost || !isHere() ? undefined : answer));
      });
    };
    arrive(done);
    if (this.isBad && scheduler.chance(0.04)) arrive(() => undefined);
  }

  /** A stream that is taken up again by itself as long as the channel is known, the way a browser does it. */
  open(address: string, isConnected: () => boolean, hear: StreamEvents): { close(): void } {
    const { scheduler, service } = this;
    const channelId = decodeURIComponent(new URL(address).pathname.split('/').at(-1) ?? '');
    let isClosed = false;
    let last = 0;
    let listener: Listener | undefined;
    const retry = (): void => {
      if (isClosed) return;
      hear.error(false);
      scheduler.after(browserReopensAfterMs, connect);
    };
    const connect = (): void => {
      scheduler.after(this.#delay(), () => {
        if (isClosed) return;
        if (!isConnected() || !service.isUp || this.#isLost()) {
          retry();
          return;
        }
        listener = service.listen(channelId, last, {
          hear: (delivery) => {
            const text = numbered(delivery);
            const { _id, type, timestamp, sequenceNumber } = JSON.parse(text) as Record<string, unknown>;
            // Large messages are only announced.
            const isPartial = this.isBad && scheduler.chance(0.05);
            const data = isPartial ? JSON.stringify({ _id, type, timestamp, sequenceNumber, partial: true }) : text;
            const times = this.#isLost() ? 0 : this.isBad && scheduler.chance(0.05) ? 2 : 1;
            for (let count = 0; count < times; count++) {
              scheduler.after(this.#delay(), () => {
                if (isClosed || !isConnected()) return;
                last = Math.max(last, delivery.number);
                hear.message(data);
              });
            }
          },
          end: () => {
            listener = undefined;
            retry();
          },
        });
        if (listener) hear.open();
        else {
          isClosed = true;
          hear.error(true);
        }
      });
    };
    connect();
    return {
      close: () => {
        isClosed = true;
        if (listener) service.unlisten(listener);
      },
    };
  }

  #isLost(): boolean {
    return this.isBad && this.scheduler.chance(0.06);
  }

  /** Mostly short; now and then longer than anybody waits. */
  #delay(): number {
    const { scheduler } = this;
    if (!this.isBad) return scheduler.between(1, 20);
    if (scheduler.chance(0.01)) return scheduler.between(10_000, 50_000);
    return scheduler.chance(0.15) ? scheduler.between(100, 5000) : scheduler.between(1, 100);
  }
}

export interface StreamEvents {
  open(): void;
  message(data: string): void;
  /** Whether the stream has been given up. */
  error(isClosed: boolean): void;
}
