/** Says which arguments each event carries. */
export type EventsOf<E> = { [K in keyof E]: unknown[] };

/** Anything with typed events. `__events` exists for the compiler only. */
export interface Source<E> {
  readonly __events: E;
}

/** The arguments that a handler of the event takes. */
export type ArgumentsOf<E, K> = K extends keyof E ? (E[K] extends infer Args extends unknown[] ? Args : never) : never;

interface Handler {
  /** A function for the arguments of its event, which the typed methods around the registry have checked. */
  run: unknown;
  owner: unknown;
}

let reportHandlerError = (error: unknown, event: string): void => {
  console.error(`HV: a handler of "${event}" failed`, error);
};

/** Replaces the place where failures of handlers are told; answers the former one. */
export function onHandlerError(report: typeof reportHandlerError): typeof reportHandlerError {
  const former = reportHandlerError;
  reportHandlerError = report;
  return former;
}

/** The registry of handlers under everything that has events. */
export abstract class Dispatcher {
  #handlers: Map<string, readonly Handler[]> | undefined;

  hasListeners(event: string): boolean {
    return this.#handlers?.has(event) ?? false;
  }

  protected register(event: string, run: unknown, owner: unknown): void {
    this.#handlers ??= new Map();
    // A new list each time: a raise in progress keeps the one that it began with.
    this.#handlers.set(event, [...(this.#handlers.get(event) ?? []), { run, owner }]);
  }

  /** What is left out matches all. */
  protected forget(event: string | undefined, run: unknown, owner: unknown): void {
    if (!this.#handlers) return;
    for (const name of event === undefined ? [...this.#handlers.keys()] : [event]) {
      const kept = (this.#handlers.get(name) ?? []).filter(
        (handler) => (run !== undefined && handler.run !== run) || (owner !== undefined && handler.owner !== owner),
      );
      if (kept.length) this.#handlers.set(name, kept);
      else this.#handlers.delete(name);
    }
  }

  /** `args` is read anew for each handler, so that a change made by one of them reaches the next. */
  protected raise(event: string, args: readonly unknown[]): void {
    for (const { run } of this.#handlers?.get(event) ?? []) {
      try {
        (run as (...args: readonly unknown[]) => void)(...args);
      } catch (error) {
        this.onError(error, event);
      }
    }
  }

  /** A handler that fails is told once; the others still run. */
  protected onError(error: unknown, event: string): void {
    reportHandlerError(error, event);
  }
}

/** Something that others listen to. Names and arguments of its events are checked by the compiler. */
export class Emitter<E extends EventsOf<E>> extends Dispatcher implements Source<E> {
  declare readonly __events: E;

  /** `owner` serves `off(undefined, undefined, owner)`, which ends everything that one listener asked for. */
  on<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    this.register(event, run, owner);
    return this;
  }

  once<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    const first = (...args: E[K]): void => {
      this.off(event, first);
      run(...args);
    };
    return this.on(event, first, owner);
  }

  off<K extends keyof E & string>(event?: K, run?: (...args: E[K]) => void, owner?: unknown): this {
    this.forget(event, run, owner);
    return this;
  }

  /** Runs the handlers in the order in which they were registered, before it returns. */
  trigger<K extends keyof E & string>(event: K, ...args: E[K]): this {
    this.raise(event, args);
    return this;
  }
}
