/** A JSON record: an object literal, as opposed to lists, dates and class instances. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  // Records made in another realm have another `Object.prototype`, whose own prototype is null all the same.
  return prototype === Object.prototype || prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** The names of a record's fields. `Object.keys` takes them for any text, since an object may hold more than its type tells. */
export const namesIn = <R extends object>(record: R): (keyof R & string)[] =>
  Object.keys(record) as (keyof R & string)[];

/** Equality by content. A member that is undefined counts as absent, as it does in JSON. */
export function isEqual(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return a === b;
  if (Array.isArray(a)) {
    return Array.isArray(b) && a.length === b.length && a.every((value, index) => isEqual(value, b[index]));
  }
  if (a instanceof Date) return b instanceof Date && a.getTime() === b.getTime();
  if (!isRecord(a) || !isRecord(b)) return false;
  for (const key in a) if (!isEqual(a[key], b[key])) return false;
  for (const key in b) if (b[key] !== undefined && a[key] === undefined) return false;
  return true;
}

/** Equal values have the same text, whatever the order of their members: so one is found among thousands without a search. */
export const contentOf = (value: unknown): string =>
  JSON.stringify(value, (_, member: unknown) =>
    isRecord(member) ? Object.fromEntries(Object.entries(member).toSorted(([a], [b]) => (a < b ? -1 : 1))) : member,
  ) ?? '';

/** A copy that shares no list or record with the original; everything else is taken as it is. */
export function clone<T>(value: T): T;
export function clone(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  // Copying whole and then replacing the few members that are containers is several times faster than member by member.
  if (Array.isArray(value)) {
    const copy: unknown[] = value.slice();
    for (let index = 0; index < copy.length; index++) {
      if (isContainer(copy[index])) copy[index] = clone(copy[index]);
    }
    return copy;
  }
  if (!isRecord(value)) return value;
  const copy = { ...value };
  for (const key in copy) if (isContainer(copy[key])) copy[key] = clone(copy[key]);
  return copy;
}

const isContainer = (value: unknown): boolean => typeof value === 'object' && value !== null;

/**
 * Lays `given` over `base`, record by record; anything else given replaces what was there, and an undefined member leaves it.
 * Changes `base` and answers it; takes copies of what is given, unless `take` says otherwise.
 */
export function merge(
  base: Record<string, unknown>,
  given: Readonly<Record<string, unknown>>,
  take: (value: unknown) => unknown = clone,
): Record<string, unknown> {
  for (const key in given) {
    const value = given[key];
    if (value === undefined) continue;
    const held = isRecord(value) && Object.hasOwn(base, key) ? base[key] : undefined;
    if (isRecord(value) && isRecord(held)) merge(held, value, take);
    else define(base, key, take(value));
  }
  return base;
}

/**
 * Outside data may name a member "__proto__": it becomes a plain member, never the prototype. Other new ones are defined, too: a large
 * record that grows by assignments to computed names becomes a dictionary, which takes more memory and is slow to read.
 */
function define(record: Record<string, unknown>, key: string, value: unknown): void {
  if (!Object.hasOwn(record, key))
    Object.defineProperty(record, key, { value, enumerable: true, writable: true, configurable: true });
  else record[key] = value;
}

/** A member of outside data, if it is a text that is not empty. */
export function textIn(record: object, name: string): string | undefined {
  const value: unknown = Reflect.get(record, name);
  return typeof value === 'string' && value ? value : undefined;
}
