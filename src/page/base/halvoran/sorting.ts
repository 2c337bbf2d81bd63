export type SortKey = string | number | boolean | null | undefined;

type Key = string | number | boolean | undefined;

interface Order {
  /** By the place of the model in the unsorted list. */
  keys: readonly Key[];
  sign: 1 | -1;
}

/**
 * A list together with the orders asked of it. The keys are read at once, the sorting is done when the list is read: of several
 * orders in a row each only decides where the later ones find two models equal, so one sort does for all.
 */
export class Sorting<M> {
  /** The last one asked for first. */
  private readonly orders: readonly Order[];

  constructor(
    readonly models: readonly M[],
    orders: readonly Order[] = [],
  ) {
    this.orders = orders;
  }

  by(keyOf: (model: M) => SortKey, isDescending: boolean): Sorting<M> {
    const keys = this.models.map((model) => {
      const key = keyOf(model);
      return key === null || Number.isNaN(key) ? undefined : key;
    });
    return new Sorting(this.models, [{ keys, sign: isDescending ? -1 : 1 }, ...this.orders]);
  }

  run(): M[] {
    const [last, ...earlier] = this.orders;
    if (!last) return [...this.models];
    // The key stands in the row itself: a sort reads it some fifteen times.
    const rows = this.models.map((model, place) => ({ model, place, key: last.keys[place] }));
    rows.sort((a, b) => {
      if (a.key !== b.key) return last.sign * compare(a.key, b.key, last.sign);
      for (const { keys, sign } of earlier) {
        if (keys[a.place] !== keys[b.place]) return sign * compare(keys[a.place], keys[b.place], sign);
      }
      return 0;
    });
    return rows.map(({ model }) => model);
  }
}

/** For two different keys. A missing one comes last whatever the sign of the order. */
function compare(a: Key, b: Key, sign: 1 | -1): number {
  if (a === undefined) return sign;
  if (b === undefined) return -sign;
  if (a < b) return -1;
  return a > b ? 1 : 0;
}

/** Stable; numbers and texts by code, models without a key last, also when descending. */
export const sortedByKey = <M>(models: readonly M[], keyOf: (model: M) => SortKey, isDescending = false): M[] =>
  new Sorting(models).by(keyOf, isDescending).run();

/** Ä stands beside A, and "Week 10" behind "Week 9". Case makes no difference, as everywhere in the program. */
const { compare: compareNames } = new Intl.Collator(undefined, { sensitivity: 'accent', numeric: true });

/** The order of names in all lists, as a dictionary has it. Equal names keep their order. */
export const sortedByName = <M>(models: Iterable<M>, nameOf: (model: M) => string): M[] =>
  Array.from(models, (model) => ({ model, name: nameOf(model) }))
    .sort((a, b) => compareNames(a.name, b.name))
    .map(({ model }) => model);
