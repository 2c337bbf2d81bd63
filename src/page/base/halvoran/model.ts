import { clone, isEqual, merge } from '../../../shared/json';
import type { CommonFields, EntityKind } from '../../../shared/protocol/kinds';
import { serverNow } from '../server_time/server_time';
import { type ArgumentsOf, Dispatcher, type EventsOf, type Source } from './emitter';
import { settle } from './settle';

export type Attributes<F> = CommonFields & F;

export type ModelEvents<M, F, X> = {
  [K in keyof Attributes<F> & string as `change:${K}`]: [model: M, value: Attributes<F>[K]];
} & { change: [model: M]; 'change:persisted': [isPersisted: boolean] } & X;

export interface SetOptions {
  /** Changes without an event; the indexes of collections follow all the same. */
  isSilent?: boolean;
}

/** What a collection hears of each model that it holds. */
export interface ModelOwner {
  onModelSet(model: unknown, previous: Readonly<Record<string, unknown>>, isSilent: boolean): void;
  onModelEvent(event: string, args: readonly unknown[]): void;
}

/** One `set` whose events are being told. */
interface Change {
  previous: Record<string, unknown>;
  /** The arguments of its events by attribute, kept current while inner changes happen. */
  args: Map<string, unknown[]>;
}

/** Whether the next model may keep the lists and records that it is given. */
let mayKeepRecord = false;

/** The model that `make` makes keeps the members of its record in place of copies. For loads of thousands: nobody else may hold them. */
export function keepRecord<M>(make: () => M): M {
  mayKeepRecord = true;
  try {
    return make();
  } finally {
    mayKeepRecord = false;
  }
}

const keep = (value: unknown): unknown => value;

/** Shared by all models that have nobody to tell and nothing in progress. */
const none: readonly never[] = [];

// oxlint-disable-next-line typescript/no-empty-object-type -- no free events
type NoEvents = {};

/** One entity: its attributes, which only patches and the entity manager write, and the events of their changes. */
export abstract class Model<F extends object, X extends EventsOf<X> = NoEvents>
  extends Dispatcher<keyof X & string>
  implements Source<ModelEvents<unknown, F, X>>
{
  declare readonly __events: ModelEvents<this, F, X>;
  /** The live record: read it, never write into it. */
  readonly attributes: Readonly<Attributes<F>>;
  #entityType: EntityKind;
  #isPersisted = false;
  #owners: readonly ModelOwner[] = none;
  #changes: readonly Change[] = none;

  /** `defaults` must be made anew for each model; `given` is laid over it, record by record. */
  constructor(entityType: EntityKind, defaults: F, given: Readonly<Record<string, unknown>> = {}) {
    super();
    this.#entityType = entityType;
    // Added to the defaults, not the other way round: that takes half the time, and tasks come by the ten thousand.
    // One by one, by their names: so it also stays an object of a fixed form, however many fields the kind has.
    const attributes = defaults as Record<string, unknown>;
    attributes['_id'] = given['_id'] ?? crypto.randomUUID();
    attributes['version'] = 1;
    attributes['createdAt'] = given['createdAt'] ?? serverNow();
    attributes['deleted'] = false;
    attributes['deletedBy'] = null;
    attributes['deletedAt'] = null;
    const isKept = mayKeepRecord;
    mayKeepRecord = false;
    // The one place where a plain record becomes typed: the defaults give every field, `given` comes from typed callers,
    // the local stores or the service's answers.
    this.attributes = merge(attributes, given, isKept ? keep : clone) as Attributes<F>;
  }

  get id(): string {
    return this.attributes._id;
  }

  get<K extends keyof Attributes<F>>(key: K): Attributes<F>[K] {
    return this.attributes[key];
  }

  has(key: keyof Attributes<F>): boolean {
    return this.attributes[key] !== undefined && this.attributes[key] !== null;
  }

  /**
   * Replaces attributes, taking the values as they are. Raises "change:x" for each that differs by content, then one "change".
   * During these events `previous` and `changed` tell of this change.
   */
  set(values: Partial<Attributes<F>>, { isSilent = false }: SetOptions = {}): this {
    const attributes: Record<string, unknown> = this.attributes;
    const change: Change = { previous: {}, args: new Map() };
    for (const [key, value] of Object.entries(values)) {
      if (isEqual(attributes[key], value)) continue;
      change.previous[key] = attributes[key];
      change.args.set(key, [this, value]);
      attributes[key] = value;
    }
    if (!change.args.size) return this;
    // Outer changes still being told go on with the newest value.
    for (const { args } of this.#changes)
      for (const [key, [, value]] of change.args) args.get(key)?.splice(1, 1, value);
    settle(() => {
      for (const owner of this.#owners) owner.onModelSet(this, change.previous, isSilent);
      if (!isSilent) this.#tell(change);
    });
    return this;
  }

  /** The value before the change that is being told, else the present one. */
  previous<K extends keyof Attributes<F> & string>(key: K): Attributes<F>[K] {
    const change = this.#changes.at(-1);
    return change && key in change.previous ? (change.previous[key] as Attributes<F>[K]) : this.attributes[key];
  }

  /** The names of the attributes that the change being told has changed. */
  changed(): readonly string[] {
    return [...(this.#changes.at(-1)?.args.keys() ?? [])];
  }

  hasChanged(key?: keyof Attributes<F> & string): boolean {
    const args = this.#changes.at(-1)?.args;
    return args !== undefined && (key === undefined || args.has(key));
  }

  on<K extends keyof ModelEvents<this, F, X> & string>(
    event: K,
    run: (...args: ArgumentsOf<ModelEvents<this, F, X>, K>) => void,
    owner?: unknown,
  ): this {
    this.register(event, run, owner);
    return this;
  }

  off<K extends keyof ModelEvents<this, F, X> & string>(
    event?: K,
    run?: (...args: ArgumentsOf<ModelEvents<this, F, X>, K>) => void,
    owner?: unknown,
  ): this {
    this.forget(event, run, owner);
    return this;
  }

  /** Raises one of the kind's free events; changes tell themselves. */
  trigger<K extends keyof X & string>(event: K, ...args: X[K]): this {
    this.raise(event, args);
    return this;
  }

  setEntityType(entityType: EntityKind): this {
    this.#entityType = entityType;
    return this;
  }

  getEntityType(): EntityKind {
    return this.#entityType;
  }

  /** True once the service holds the entity. */
  isPersisted(): boolean {
    return this.#isPersisted;
  }

  setPersisted(isPersisted: boolean): void {
    if (isPersisted === this.#isPersisted) return;
    this.#isPersisted = isPersisted;
    this.raise('change:persisted', [isPersisted]);
  }

  isDeleted(): boolean {
    return this.attributes.deleted === true;
  }

  toJSON(): Attributes<F> {
    return clone(this.attributes);
  }

  /** For collections only: begins to tell `owner` of everything that happens here. */
  attach(owner: ModelOwner): void {
    if (!this.#owners.includes(owner)) this.#owners = this.#owners.length ? [...this.#owners, owner] : [owner];
  }

  detach(owner: ModelOwner): void {
    this.#owners = this.#owners.filter((held) => held !== owner);
  }

  protected override raise(event: string, args: readonly unknown[]): void {
    super.raise(event, args);
    for (const owner of this.#owners) owner.onModelEvent(event, args);
  }

  #tell(change: Change): void {
    const outer = this.#changes;
    this.#changes = [...outer, change];
    try {
      for (const [key, args] of change.args) this.raise(`change:${key}`, args);
      this.raise('change', [this]);
    } finally {
      this.#changes = outer;
    }
  }
}
