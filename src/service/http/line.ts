import { Refusal } from '../core/refusal';

interface Limits {
  /** How many are served side by side. */
  atOnce: number;
  /** How many may wait. Whoever finds no place is told so at once. */
  places: number;
  /** How long a place stays taken after somebody was served. */
  restMs?: number;
}

/** A short queue before something that takes long. Callers who leave give their place free. */
export class Line {
  readonly #limits: Limits;
  readonly #waiting = new Set<() => void>();
  #served = 0;

  constructor(limits: Limits) {
    this.#limits = limits;
  }

  async pass<T>(left: AbortSignal, run: () => Promise<T>): Promise<T> {
    const { atOnce, places, restMs = 0 } = this.#limits;
    if (left.aborted) throw hasLeft();
    if (this.#served < atOnce) this.#served++;
    else if (this.#waiting.size < places) await this.#wait(left);
    else throw new Refusal(429, 'TOO_MANY_ATTEMPTS');
    try {
      return await run();
    } finally {
      if (restMs > 0) setTimeout(() => this.#serveNext(), restMs).unref();
      else this.#serveNext();
    }
  }

  #wait(left: AbortSignal): Promise<void> {
    return new Promise((resolve, reject) => {
      const start = (): void => {
        left.removeEventListener('abort', leave);
        resolve();
      };
      const leave = (): void => {
        this.#waiting.delete(start);
        reject(hasLeft());
      };
      this.#waiting.add(start);
      left.addEventListener('abort', leave, { once: true });
    });
  }

  /** The place goes from hand to hand, so that nobody slips in between. */
  #serveNext(): void {
    const [next] = this.#waiting;
    if (!next) {
      this.#served--;
      return;
    }
    this.#waiting.delete(next);
    next();
  }
}

export const hasLeft = (): Refusal => new Refusal(408, 'CALLER_HAS_LEFT');
