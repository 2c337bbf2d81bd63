import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';

/** One query for all lists of a screen: worked out when the first of them asks after a change. */
export class SharedQuery<T> {
  #held: { value: T } | undefined;

  constructor(
    host: Pick<View, 'listenTo'>,
    store: EntityStore,
    private readonly run: () => T,
  ) {
    const clear = (): void => this.clear();
    host.listenTo(store.getCollection('TASK'), 'settled', clear);
    host.listenTo(store.getCollection('GROUP'), 'settled', clear);
    host.listenTo(store.getCollection('PROJECT'), 'settled', clear);
    host.listenTo(Events, 'day:changed', clear).listenTo(Events, 'dependantTasksUpdated', clear);
  }

  get value(): T {
    return (this.#held ??= { value: this.run() }).value;
  }

  /** For what else it depends on, such as the filter. */
  clear(): void {
    this.#held = undefined;
  }
}
