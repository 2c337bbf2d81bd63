import type { CommonFields } from '../../../shared/protocol/kinds';
import { type ArgumentsOf, Dispatcher, type Source } from './emitter';
import { Index, type IndexRule } from './index_by';
import type { ModelOwner } from './model';
import { currentOrigin, type Origin, settle, willSettle } from './settle';
import { sortedByName, type SortKey, Sorting } from './sorting';

/** What a collection needs of the models that it holds; every `Model` has it. */
export interface Member extends Source<unknown> {
  readonly id: string;
  readonly attributes: Readonly<CommonFields>;
  attach(owner: ModelOwner): void;
  detach(owner: ModelOwner): void;
}

export type { Origin } from './settle';

/**
 * All that happened to a collection in one load, batch, message or edit, silent changes left out. A model stands in one of the
 * lists at most; an id may stand in two, when another model has taken its place: who keeps things by id drops `removed` first. What
 * counts, lists or lays out follows this, and not each single change.
 */
export interface Settled<M> {
  added: readonly M[];
  changed: readonly M[];
  removed: readonly M[];
  /** What began the round; what rules make of a change counts with it. */
  origin: Origin;
  /** Whether one of these attributes of a model among `changed` has changed. */
  hasChanged(model: M, ...names: (M extends Member ? keyof M['attributes'] : never)[]): boolean;
}

/** Whether a round of changes touched one of these attributes, or brought or took a model. */
export const touches = <M extends Member>(
  news: Settled<M>,
  ...names: (M extends Member ? keyof M['attributes'] : never)[]
): boolean =>
  news.added.length > 0 || news.removed.length > 0 || news.changed.some((model) => news.hasChanged(model, ...names));

export type CollectionEvents<M extends Member> = {
  add: [model: M, origin: Origin];
  remove: [model: M];
  settled: [changes: Settled<M>];
} & { [K in keyof M['__events']]: M['__events'][K] };

export { sortedByKey, sortedByName, type SortKey } from './sorting';

/** What makes a collection live: it finds by id, hears its models and keeps indexes. A query result has none of it. */
interface Live<M extends Member> {
  byId: Map<string, M>;
  /** Made when first asked for: a load of thousands need not fill what no screen reads. */
  indexes: Map<string, Index<M, M['attributes']>>;
  /** The order in which the models came, kept from the first index on. */
  ranks: Map<M, number>;
  nextRank: number;
  news: Map<M, 'added' | 'changed' | 'removed'>;
  /** The changed attributes of the news. One that went and came back has none: anything may differ. */
  fields: Map<M, Set<PropertyKey>>;
  origin: Origin;
}

/**
 * The models of one kind. The owning collection is live: at most one model for an id, indexes, events. What its queries answer
 * is an object of the same class over a plain list: it can be queried on, hears nothing, and is simply dropped.
 */
export class Collection<M extends Member, ByIds = M[]> extends Dispatcher implements ModelOwner {
  declare readonly __events: CollectionEvents<M>;
  #list: readonly M[] | undefined;
  /** A result that is still to be sorted; then there is no list. */
  #sorting: Sorting<M> | undefined;
  /** Only for `#live`: all else must not see a part for the whole. */
  #state: Live<M> | undefined;
  #following: (() => readonly M[] | undefined) | undefined;

  constructor(models: readonly M[] = []) {
    super();
    this.#list = [];
    if (models.length) this.add(models);
  }

  /** All that is asked of a live collection, or changed in it, goes through here. What is still to follow comes first. */
  get #live(): Live<M> | undefined {
    while (this.#following) this.takeFollowing();
    return this.#state;
  }

  /** In the order of the collection. The list is never changed: a later read may give another one. */
  get models(): readonly M[] {
    if (this.#list) return this.#list;
    if (this.#sorting) {
      this.#list = this.#sorting.run();
      this.#sorting = undefined;
      return this.#list;
    }
    const models = [...(this.#live?.byId.values() ?? [])];
    const order = this.order;
    this.#list = order ? models.toSorted(order) : models;
    return this.#list;
  }

  get length(): number {
    return this.#live?.byId.size ?? (this.#sorting ?? this).models.length;
  }

  [Symbol.iterator](): IterableIterator<M> {
    return this.models[Symbol.iterator]();
  }

  get(id: string | null | undefined): M | undefined {
    if (typeof id !== 'string') return undefined;
    return this.#live ? this.#live.byId.get(id) : this.models.find((model) => model.id === id);
  }

  has(id: string | null | undefined): boolean {
    return this.get(id) !== undefined;
  }

  first(): M | undefined {
    return this.models[0];
  }

  last(): M | undefined {
    return this.models.at(-1);
  }

  at(index: number): M | undefined {
    return this.models.at(index);
  }

  isEmpty(): boolean {
    return this.length === 0;
  }

  pluck<K extends keyof M['attributes']>(key: K): M['attributes'][K][] {
    return this.models.map((model) => (model.attributes as M['attributes'])[key]);
  }

  /** Adds what is not held yet; a model with an id that is held stays outside. Answers the models now held for these ids. */
  add(models: M | readonly M[], origin: Origin = 'own'): readonly M[] {
    const given: readonly M[] = Array.isArray(models) ? models : [models as M];
    const live = this.#becomeLive();
    return settle(() => {
      const added: M[] = [];
      for (const model of given) {
        if (live.byId.has(model.id)) continue;
        live.byId.set(model.id, model);
        if (live.indexes.size) this.#index(live, model);
        model.attach(this);
        this.#note(live, model, 'added', origin);
        added.push(model);
      }
      if (added.length) this.#list = undefined;
      if (this.hasListeners('add')) for (const model of added) this.raise('add', [model, origin]);
      return given.map((model) => live.byId.get(model.id) ?? model);
    });
  }

  /**
   * Takes models that are at hand but not made yet: `next` gives some more at each call, until it gives none. Whoever asks for anything
   * meanwhile has the rest made at once, so nobody can take what is still to follow for what does not exist. Nor does anybody hear
   * of their coming.
   */
  follow(next: () => readonly M[] | undefined): void {
    this.#becomeLive();
    this.#list = undefined;
    this.#following = next;
  }

  /** Takes the next of those that follow. */
  takeFollowing(): void {
    const next = this.#following;
    if (!next) return;
    // Whatever this asks the collection is answered by what is there.
    this.#following = undefined;
    const models = next();
    const live = this.#becomeLive();
    for (const model of models ?? []) {
      if (live.byId.has(model.id)) continue;
      live.byId.set(model.id, model);
      if (live.indexes.size) this.#index(live, model);
      model.attach(this);
    }
    this.#list = undefined;
    if (models) this.#following = next;
  }

  remove(models: M | readonly M[]): void {
    const live = this.#live;
    if (!live) {
      const gone = new Set<M>(Array.isArray(models) ? models : [models as M]);
      this.#list = this.models.filter((model) => !gone.has(model));
      return;
    }
    settle(() => {
      for (const model of Array.isArray(models) ? (models as readonly M[]) : [models as M]) {
        if (live.byId.get(model.id) !== model) continue;
        live.byId.delete(model.id);
        live.ranks.delete(model);
        for (const index of live.indexes.values()) index.remove(model);
        model.detach(this);
        this.#list = undefined;
        this.#note(live, model, 'removed');
        this.raise('remove', [model]);
      }
    });
  }

  /** Those held among the ids, in the order of the ids. */
  filterByIds(ids: readonly string[]): ByIds {
    // Plain lists by default; a kind that answers a collection says so by the second type parameter and its own method.
    return this.modelsByIds(ids) as ByIds;
  }

  /** Stops hearing the models, and with that the events, indexes and the dropping of deleted ones. */
  removeAllModelListners(): this {
    const models = this.models;
    for (const model of models) model.detach(this);
    this.#state = undefined;
    this.#list = models;
    return this;
  }

  on<K extends keyof CollectionEvents<M> & string>(
    event: K,
    run: (...args: ArgumentsOf<CollectionEvents<M>, K>) => void,
    owner?: unknown,
  ): this {
    this.register(event, run, owner);
    return this;
  }

  off<K extends keyof CollectionEvents<M> & string>(
    event?: K,
    run?: (...args: ArgumentsOf<CollectionEvents<M>, K>) => void,
    owner?: unknown,
  ): this {
    this.forget(event, run, owner);
    return this;
  }

  onModelSet(model: M, previous: Readonly<Record<string, unknown>>, isSilent: boolean): void {
    const live = this.#live;
    if (live?.byId.get(model.id) !== model) return;
    for (const index of live.indexes.values()) if (this.order || index.concerns(previous)) index.put(model);
    if (this.order) this.#list = undefined;
    if (isSilent || !this.hasListeners('settled')) return;
    if (!live.news.has(model)) live.fields.set(model, new Set());
    for (const name in previous) live.fields.get(model)?.add(name);
    this.#note(live, model, 'changed');
  }

  onModelEvent(event: string, args: readonly unknown[]): void {
    if (event === 'change:deleted') this.onChangeDeleted(args[0] as M, args[1]);
    this.raise(event, args);
  }

  onChangeDeleted(model: M, isDeleted: unknown): void {
    if (isDeleted === true) this.remove(model);
  }

  tellSettled(): void {
    const live = this.#live;
    if (!live?.news.size) return;
    const { news, fields, origin } = live;
    live.fields = new Map();
    const hasChanged = (model: M, ...names: PropertyKey[]): boolean =>
      names.some((name) => fields.get(model)?.has(name) ?? true);
    const of = (what: string): M[] => [...news].filter(([, kind]) => kind === what).map(([model]) => model);
    const settled: Settled<M> = {
      added: of('added'),
      changed: of('changed'),
      removed: of('removed'),
      origin,
      hasChanged,
    };
    news.clear();
    this.raise('settled', [settled]);
  }

  /** Kinds with an order of their own give it here; all others stand as they were added. */
  protected get order(): ((a: M, b: M) => number) | undefined {
    return undefined;
  }

  /** The indexes of the live collection by name; give one fixed record for the class, not a new one at each call. */
  protected get indexRules(): Readonly<Record<string, IndexRule<M['attributes']>>> {
    return {};
  }

  /** The models under a key of an index, in the order of the collection: at once when live, by one walk in a query result. */
  protected indexed(name: string, key: string): readonly M[] {
    const held = this.#live?.indexes.get(name);
    if (held) return held.find(key);
    const rule = this.indexRules[name];
    if (!rule) throw new Error(`There is no index "${name}"`);
    if (!this.#live) return this.models.filter((model) => rule.keysOf(model.attributes).includes(key));
    return this.#makeIndex(this.#live, name, rule).find(key);
  }

  protected modelsByIds(ids: readonly string[]): M[] {
    const byId = this.#live?.byId ?? new Map(this.models.map((model) => [model.id, model]));
    return ids.map((id) => byId.get(id)).filter((model) => model !== undefined);
  }

  /** A query result over these models. */
  protected result(models: readonly M[]): this {
    const made = new (this.constructor as new () => this)();
    made.#list = models;
    return made;
  }

  protected filtered(test: (model: M) => boolean): this {
    return this.result(this.models.filter(test));
  }

  /** Stable; numbers and texts by code, models without a key last, also when descending. */
  protected sorted(keyOf: (model: M) => SortKey, { isDescending = false } = {}): this {
    const made = this.result([]);
    made.#list = undefined;
    made.#sorting = (this.#sorting ?? new Sorting(this.models)).by(keyOf, isDescending);
    return made;
  }

  protected sortedByName(nameOf: (model: M) => string): this {
    return this.result(sortedByName(this.models, nameOf));
  }

  /** By the places that people gave, as `inListOrder` has it. Like any order it is only worked out when the result is read. */
  protected sortedByPlace(placeOf: (model: M) => number | null | undefined): this {
    return this.sorted(({ id }) => id).sorted(placeOf);
  }

  /** Results by key, each in the order of the collection. */
  protected grouped(keyOf: (model: M) => string | readonly string[]): Record<string, this> {
    const lists = new Map<string, M[]>();
    for (const model of this.models) {
      const keys = keyOf(model);
      for (const key of typeof keys === 'string' ? [keys] : keys) {
        const list = lists.get(key);
        if (list) list.push(model);
        else lists.set(key, [model]);
      }
    }
    return Object.fromEntries([...lists].map(([key, models]) => [key, this.result(models)]));
  }

  #becomeLive(): Live<M> {
    if (this.#live) return this.#live;
    const live: Live<M> = {
      byId: new Map(),
      indexes: new Map(),
      ranks: new Map(),
      nextRank: 0,
      news: new Map(),
      fields: new Map(),
      origin: 'own',
    };
    const held = this.models;
    this.#state = live;
    if (held.length) this.add(held);
    return live;
  }

  #makeIndex(live: Live<M>, name: string, rule: IndexRule<M['attributes']>): Index<M, M['attributes']> {
    const byRank = (a: M, b: M): number => (live.ranks.get(a) ?? 0) - (live.ranks.get(b) ?? 0);
    const index = new Index<M, M['attributes']>(rule, this.order ?? byRank);
    for (const model of live.byId.values()) {
      if (!live.ranks.has(model)) live.ranks.set(model, live.nextRank++);
      index.put(model);
    }
    live.indexes.set(name, index);
    return index;
  }

  #index(live: Live<M>, model: M): void {
    live.ranks.set(model, live.nextRank++);
    for (const index of live.indexes.values()) index.put(model);
  }

  #note(live: Live<M>, model: M, what: 'added' | 'changed' | 'removed', origin = currentOrigin()): void {
    if (!this.hasListeners('settled')) return;
    if (!live.news.size) live.origin = origin;
    if (what !== 'changed') live.fields.delete(model);
    const before = live.news.get(model);
    if (what === 'changed' && before) return;
    // Came and went within one round: nobody saw it.
    if (what === 'removed' && before === 'added') live.news.delete(model);
    else live.news.set(model, what === 'added' && before === 'removed' ? 'changed' : what);
    willSettle(this);
  }
}
