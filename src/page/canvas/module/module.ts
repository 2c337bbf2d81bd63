import type { EventsOf } from '../../base/halvoran/emitter';
import { Listener } from '../../base/halvoran/listener';

/** Calls that only the class itself gets are left out of what a mixin adds. */
type Members<M> = Omit<M, 'included' | 'extended'>;
type Class = abstract new (...args: never[]) => object;
type Including<C extends Class, M> = Pick<C, keyof C> &
  (new (...args: ConstructorParameters<C>) => InstanceType<C> & Members<M>);

/** Base of what draws on a canvas: it has events, listens to others, and takes in mixins (operations and default values). */
// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
export class Module<X extends EventsOf<X> = {}> extends Listener<X> {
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
}
