/** Event names and the arguments that each carries. */
export type EventMap = Record<string, unknown[]>;

interface Handler {
  run: (...args: never[]) => void;
  owner: unknown;
}

let reportError = (error: unknown, event: string): void => {
  console.error(`HV: a handler of "${event}" failed`, error);
};

/** Replaces the place where failures of handlers are told; answers the former one. */
export function onHandlerError(report: typeof reportError): typeof reportError {
  const former = reportError;
  reportError = report;
  return former;
}

/** Something that others can listen to. Its names and arguments are checked by the compiler. */
export class Emitter<E extends EventMap> {
  #handlers: Map<string, readonly Handler[]> | undefined;

  /** `owner` only serves `off(undefined, undefined, owner)`. */
  on<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    this.#handlers ??= new Map();
    // Copied on change, so that a raise in progress keeps its own list.
    this.#handlers.set(event, [...(this.#handlers.get(event) ?? []), { run: run as Handler['run'], owner }]);
    return this;
  }

  once<K extends keyof E & string>(event: K, run: (...args: E[K]) => void, owner?: unknown): this {
    const first = (...args: E[K]): void => {
      this.off(event, first);
      run(...args);
    };
    return this.on(event, first, owner);
  }

  /** Without an argument everything goes; an argument left out matches all. */
  off<K extends keyof E & string>(event?: K, run?: (...args: E[K]) => void, owner?: unknown): this {
    for (const name of event ? [event] : [...(this.#handlers?.keys() ?? [])]) {
      const kept = (this.#handlers?.get(name) ?? []).filter(
        (handler) => (run && handler.run !== run) || (owner !== undefined && handler.owner !== owner),
      );
      if (kept.length) this.#handlers?.set(name, kept);
      else this.#handlers?.delete(name);
    }
    return this;
  }

  /** Runs the handlers in the order of registration. One that throws is reported; the others still run. */
  trigger<K extends keyof E & string>(event: K, ...args: E[K]): this {
    for (const { run } of this.#handlers?.get(event) ?? []) {
      try {
        (run as (...args: E[K]) => void)(...args);
      } catch (error) {
        reportError(error, event);
      }
    }
    return this;
  }

  hasListeners(event: keyof E & string): boolean {
    return this.#handlers?.has(event) ?? false;
  }
}
