import { isWithin, type Link, type PlainQuery } from '../core/storage';

type Numbers = Map<string, number | undefined>;

interface Known {
  query: PlainQuery;
  numbers: Numbers;
  /** Entities that were written since, by id. */
  changed: Set<string>;
}

const maxKnown = 8;
const maxChanged = 500;

/** Numbers read out of thousands of entities: the next one who asks has only to read what was written since. */
export class KnownNumbers {
  readonly #known = new Map<string, Known>();

  find(
    query: PlainQuery,
    path: string,
    readAll: () => Numbers,
    readOne: (id: string) => number | undefined,
  ): ReadonlyMap<string, number | undefined> {
    const key = JSON.stringify([path, query]);
    const held = this.#known.get(key);
    this.#known.delete(key);
    const isUsable = held !== undefined && held.changed.size <= maxChanged;
    const known = isUsable ? held : { query, numbers: readAll(), changed: new Set<string>() };
    for (const id of known.changed) known.numbers.set(id, readOne(id));
    known.changed.clear();
    this.#known.set(key, known);
    const [oldest] = this.#known.keys();
    if (this.#known.size > maxKnown && oldest !== undefined) this.#known.delete(oldest);
    return known.numbers;
  }

  /** Whatever is written goes through here. */
  note(id: string, added: readonly Link[], removed: readonly Link[]): void {
    for (const { query, numbers, changed } of this.#known.values()) {
      const leadsHere = ({ name, value, sort }: Link): boolean =>
        name === query.name && value === query.value && isWithin(sort, query);
      if (removed.some(leadsHere)) {
        numbers.delete(id);
        changed.delete(id);
      }
      if (numbers.has(id) || added.some(leadsHere)) changed.add(id);
    }
  }

  clear(): void {
    this.#known.clear();
  }
}
