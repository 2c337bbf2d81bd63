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
  isOnce: boolean;
  /** Taken away: a raise in progress passes it over as well. */
  isGone: boolean;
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
export abstract class Dispatcher<Event extends string = string> {
  #handlers: Map<string, readonly Handler[]> | undefined;

  hasListeners(event: Event): boolean {
    return this.#handlers?.has(event) ?? false;
  }

  protected register(event: string, run: unknown, owner: unknown, isOnce = false): void {
    this.#handlers ??= new Map();
    // A new list each time: a raise in progress keeps the one that it began with.
    this.#handlers.set(event, [...(this.#handlers.get(event) ?? []), { run, owner, isOnce, isGone: false }]);
  }

  /** What is left out matches all. */
  protected forget(event: string | undefined, run: unknown, owner: unknown): void {
    for (const name of event === undefined ? [...(this.#handlers?.keys() ?? [])] : [event]) {
      this.#drop(
        name,
        (handler) => (run === undefined || handler.run === run) && (owner === undefined || handler.owner === owner),
      );
    }
  }

  /** `args` is read anew for each handler, so that a change made by one of them reaches the next. */
  protected raise(event: string, args: readonly unknown[]): void {
    for (const handler of this.#handlers?.get(event) ?? []) {
      if (handler.isGone) continue;
      if (handler.isOnce) this.#drop(event, (held) => held === handler);
      try {
        (handler.run as (...args: readonly unknown[]) => void)(...args);
      } catch (error) {
        this.onError(error, event);
      }
    }
  }

  /** A handler that fails is told once; the others still run. */
  protected onError(error: unknown, event: string): void {
    reportHandlerError(error, event);
  }

  #drop(event: string, isDropped: (handler: Handler) => boolean): void {
    const kept: Handler[] = [];
    for (const handler of this.#handlers?.get(event) ?? []) {
      handler.isGone ||= isDropped(handler);
      if (!handler.isGone) kept.push(handler);
    }
    if (kept.length) this.#handlers?.set(event, kept);
    else this.#handlers?.delete(event);
  }
}

/** Something that others listen to. Names and arguments of its events are checked by the compiler. */
export class Emitter<E extends EventsOf<E>> extends Dispatcher<keyof E & string> implements Source<E> {
  declare readonly __events: E;

  /** `owner` serves `off(undefined, undefined, owner)`, which ends everything that one listener asked for. */
  on<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    this.register(event, run, owner);
    return this;
  }

  once<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    this.register(event, run, owner, true);
    return this;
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
