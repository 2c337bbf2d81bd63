import { type ArgumentsOf, Emitter, type EventsOf, type Source } from '../../base/halvoran/emitter';

/** Calls that only the class itself gets are left out of what a mixin adds. */
type Members<M> = Omit<M, 'included' | 'extended'>;
type Class = abstract new (...args: never[]) => object;
type Including<C extends Class, M> = Pick<C, keyof C> &
  (new (...args: ConstructorParameters<C>) => InstanceType<C> & Members<M>);

/** Models, collections, the bus: whatever has events. */
interface Heard extends Source<unknown> {
  on(event: never, run: never, owner?: unknown): unknown;
  off(event?: never, run?: never, owner?: unknown): unknown;
}

/** Base of what draws on a canvas: it has events, listens to others, and takes in mixins (operations and default values). */
// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
export class Module<X extends EventsOf<X> = {}> extends Emitter<X> {
  #sources: Set<Heard> | undefined;

  /**
   * Takes a mixin into this very class and answers it, typed with what was added. A later member of the same name wins.
   * `class TaskView extends class extends SVG {}.include(NodeLayout) {}` leaves `SVG` itself as it is.
   */
  static include<C extends Class, M extends object>(this: C, mixin: M & { included?(this: C): void }): Including<C, M> {
    for (const [name, member] of Object.entries(Object.getOwnPropertyDescriptors(mixin))) {
      if (name !== 'included' && name !== 'extended') Object.defineProperty(this.prototype, name, member);
    }
    mixin.included?.call(this);
    return this as unknown as Including<C, M>;
  }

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

  stopListening(source?: Heard): this {
    for (const heard of source ? [source] : [...(this.#sources ?? [])]) {
      heard.off(undefined, undefined, this);
      this.#sources?.delete(heard);
    }
    return this;
  }
}
