/** How a collection finds models by something in their attributes without searching. */
export interface IndexRule<A> {
  /** The attributes that the keys are read from. */
  reads: readonly (keyof A & string)[];
  keysOf: (attributes: Readonly<A>) => readonly (string | null | undefined)[];
}

interface Bucket<M> {
  members: Set<M>;
  /** In the order of the collection; none while stale. */
  list: readonly M[] | undefined;
}

/** The models of a live collection by key. A model may stand under several keys. */
export class Index<M extends { attributes: A }, A> {
  readonly #buckets = new Map<string, Bucket<M>>();
  readonly #keys = new Map<M, readonly string[]>();

  constructor(
    private readonly rule: IndexRule<A>,
    private readonly order: (a: M, b: M) => number,
  ) {}

  find(key: string): readonly M[] {
    const bucket = this.#buckets.get(key);
    if (!bucket) return [];
    bucket.list ??= [...bucket.members].toSorted(this.order);
    return bucket.list;
  }

  concerns(changed: Readonly<Record<string, unknown>>): boolean {
    return this.rule.reads.some((name) => name in changed);
  }

  put(model: M): void {
    this.remove(model);
    const given = this.rule.keysOf(model.attributes).filter((key) => typeof key === 'string');
    const keys = given.length > 1 ? [...new Set(given)] : given;
    if (!keys.length) return;
    this.#keys.set(model, keys);
    for (const key of keys) {
      const bucket = this.#buckets.get(key);
      if (bucket) {
        bucket.members.add(model);
        bucket.list = undefined;
      } else this.#buckets.set(key, { members: new Set([model]), list: undefined });
    }
  }

  remove(model: M): void {
    for (const key of this.#keys.get(model) ?? []) {
      const bucket = this.#buckets.get(key);
      if (!bucket?.members.delete(model)) continue;
      bucket.list = undefined;
      if (!bucket.members.size) this.#buckets.delete(key);
    }
    this.#keys.delete(model);
  }
}
