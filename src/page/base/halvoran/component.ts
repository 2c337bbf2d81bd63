import type { EventsOf } from './emitter';
import { type Component, View } from './view';

// oxlint-disable-next-line typescript/no-empty-object-type -- no events of its own
type NoEvents = {};

/** A component that is a view: it draws a template from its props, and owns listeners, timers and sub-views. */
export abstract class ViewComponent<P, X extends EventsOf<X> = NoEvents> extends View<X> implements Component<P> {
  #props: P | undefined;

  protected get props(): P {
    if (this.#props === undefined) throw new Error('This component is not mounted');
    return this.#props;
  }

  mount(container: HTMLElement, props: P): void {
    this.#props = props;
    container.append(this.el);
    this.start();
    this.render();
  }

  update(props: P): void {
    this.#props = props;
    this.render();
  }

  destroy(): void {
    this.remove();
  }

  /** Once, with the props, before the first drawing: the place to begin listening. */
  protected start(): void {}
}
