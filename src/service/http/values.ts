import { isRecord } from '../../shared/json';
import { limits } from '../../shared/protocol/limits';
import { invalid, Refusal } from '../core/refusal';
import { isId } from '../core/shape';

/**
 * The values of a request, from its JSON body or its query, taken out one by one in the form in which they are needed.
 * Whatever has another form is refused.
 */
export class Values {
  readonly #values: Readonly<Record<string, unknown>>;

  constructor(values: unknown) {
    this.#values = isRecord(values) ? values : {};
  }

  /** All of them, for calls that check a whole record themselves. */
  get all(): Readonly<Record<string, unknown>> {
    return this.#values;
  }

  has(name: string): boolean {
    return Object.hasOwn(this.#values, name) && this.#values[name] !== null;
  }

  text(name: string): string {
    const value = this.#values[name];
    if (typeof value !== 'string') throw invalid(name);
    return value;
  }

  optionalText(name: string): string | undefined {
    return this.has(name) ? this.text(name) : undefined;
  }

  id(name: string): string {
    const value = this.#values[name];
    if (!isId(value)) throw invalid(name);
    return value;
  }

  optionalId(name: string): string | undefined {
    return this.has(name) && this.#values[name] !== '' ? this.id(name) : undefined;
  }

  texts(name: string): string[] {
    const given = this.#values[name] ?? [];
    // A query has no other way to name an empty list.
    const value = given === '' ? [] : given;
    if (!Array.isArray(value) || !value.every((entry) => typeof entry === 'string')) throw invalid(name);
    return value;
  }

  /** Each once. */
  ids(name: string): string[] {
    const ids = this.texts(name);
    if (!ids.every(isId)) throw invalid(name);
    const each = new Set(ids);
    if (each.size > limits.list) throw new Refusal(413, 'TOO_LARGE');
    return [...each];
  }

  flag(name: string): boolean {
    const value = this.#values[name];
    return value === true || value === 'true' || value === '1';
  }

  number(name: string): number {
    const value = this.#values[name];
    const number = typeof value === 'string' && value !== '' ? Number(value) : value;
    if (typeof number !== 'number' || !Number.isFinite(number)) throw invalid(name);
    return number;
  }

  optionalNumber(name: string): number | undefined {
    return this.has(name) && this.#values[name] !== '' ? this.number(name) : undefined;
  }
}

/** Reads "name[]=a&name[]=b" as a list and "name[key]=c" as a record. */
export function parseQuery(query: URLSearchParams): Record<string, unknown> {
  const values = new Map<string, string | string[] | Map<string, string>>();
  for (const [name, value] of query) {
    const [, base = name, key] = /^([^[\]]+)\[([^[\]]*)\]$/.exec(name) ?? [];
    const held = values.get(base);
    if (key === undefined) values.set(base, value);
    else if (key === '') {
      if (Array.isArray(held)) held.push(value);
      else values.set(base, [value]);
    } else if (held instanceof Map) held.set(key, value);
    else values.set(base, new Map([[key, value]]));
  }
  const entries = [...values].map(([name, value]) => [name, value instanceof Map ? Object.fromEntries(value) : value]);
  return Object.fromEntries(entries) as Record<string, unknown>;
}
