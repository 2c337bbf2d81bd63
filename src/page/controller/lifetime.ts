import { answerTo } from '../sync/answer';
import type { ApiResult, Done, RequestHandle } from '../sync/service_types';

/** What begins together and must end together: requests, timers, listeners, and everything that waits for them. */
export class Lifetime {
  #hasEnded = false;
  readonly #requests = new Set<RequestHandle>();
  readonly #endings = new Set<() => void>();

  get hasEnded(): boolean {
    return this.#hasEnded;
  }

  /** Goes on only while this lasts: what comes back for something ended is dropped, with all that would follow from it. */
  async during<T>(work: Promise<T>): Promise<T> {
    let value: T;
    try {
      value = await work;
    } catch (error) {
      if (this.#hasEnded) return never();
      throw error;
    }
    return this.#hasEnded ? never() : value;
  }

  /** The answer of a call of the service; the call is ended with this. */
  ask<Body>(call: (done: Done<Body>) => RequestHandle): Promise<ApiResult<Body>> {
    if (this.#hasEnded) return never();
    return this.during(answerTo(call, this.#requests));
  }

  wait(waitMs: number): Promise<void> {
    return new Promise((resolve) => this.after(waitMs, resolve));
  }

  /** Answers what cancels it. */
  after(waitMs: number, run: () => void): () => void {
    if (this.#hasEnded) return () => undefined;
    const cancel = this.own(() => clearTimeout(timer));
    const timer = setTimeout(() => {
      cancel();
      run();
    }, waitMs);
    return cancel;
  }

  /** Runs at the end, or when the answered function is called before; once. */
  own(end: () => void): () => void {
    const run = (): void => {
      if (this.#endings.delete(run)) end();
    };
    this.#endings.add(run);
    return run;
  }

  end(): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    for (const request of this.#requests) request.abort();
    for (const end of [...this.#endings].toReversed()) end();
  }
}

const never = <T>(): Promise<T> => new Promise<T>(() => undefined);
