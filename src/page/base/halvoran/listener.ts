import { type ArgumentsOf, Emitter, type EventsOf, type Source } from './emitter';

/** Anything that can be listened to: models, collections, views, the bus. */
interface Heard extends Source<unknown> {
  on(event: never, run: never, owner?: unknown): unknown;
  off(event?: never, run?: never, owner?: unknown): unknown;
}

/** An emitter that also listens to others, and can end all of that at once. */
export class Listener<E extends EventsOf<E>> extends Emitter<E> {
  #sources: Set<Heard> | undefined;

  listenTo<S extends Heard, K extends keyof S['__events'] & string>(
    source: S,
    event: K,
    run: (...args: ArgumentsOf<S['__events'], K>) => void,
  ): this {
    this.#sources ??= new Set();
    this.#sources.add(source);
    source.on(event as never, run as never, this);
    return this;
  }

  listenToOnce<S extends Heard, K extends keyof S['__events'] & string>(
    source: S,
    event: K,
    run: (...args: ArgumentsOf<S['__events'], K>) => void,
  ): this {
    const once = (...args: ArgumentsOf<S['__events'], K>): void => {
      source.off(event as never, once as never, this);
      run(...args);
    };
    return this.listenTo(source, event, once);
  }

  stopListening(source?: Heard): this {
    for (const heard of source ? [source] : [...(this.#sources ?? [])]) {
      heard.off(undefined, undefined, this);
      this.#sources?.delete(heard);
    }
    return this;
  }
}
