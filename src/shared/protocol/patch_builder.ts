import type { Patch } from './patch';

type Fields = Readonly<Record<string, unknown>>;

/** Gathers the patches of one change; an attribute may itself be a way into a record ("presentation/followers"). */
export class PatchBuilder {
  readonly #patches: Patch[] = [];

  update(attribute: string, value: unknown): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}`, value });
  }

  /** Writes a text that somebody else may be writing, too; `base` is what the writer began from. */
  rewrite(attribute: string, value: unknown, base: unknown): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}`, value, base: base ?? null });
  }

  /** Sets the member `key` of a record. */
  updateObject(attribute: string, key: string, value: unknown): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}/${key}`, value });
  }

  /** Sets a field of every list element whose fields include those of `matchObject`. */
  updateByObject(attribute: string, matchObject: Fields, subAttribute: string, value: unknown): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}/_p0/${subAttribute}`, value, _p0: { matchObject } });
  }

  /** Sets the member `matchKey` of a record, or a field of that member. */
  updateByKey(attribute: string, matchKey: string, subAttribute: string | undefined, value: unknown): this {
    const path = subAttribute ? `/${attribute}/_p0/${subAttribute}` : `/${attribute}/_p0`;
    return this.#append({ op: 'UPDATE', path, value, _p0: { matchKey } });
  }

  /** Appends to a list, or replaces the element that `matchObject` describes. */
  add(attribute: string, value: unknown, matchObject?: Fields): this {
    const _p0 = matchObject ? { push: true, matchObject } : { push: true };
    return this.#append({ op: 'ADD', path: `/${attribute}/_p0`, value, _p0 });
  }

  removeByValue(attribute: string, matchValue: string | number): this {
    return this.#append({ op: 'REMOVE', path: `/${attribute}/_p0`, _p0: { matchValue } });
  }

  removeByKey(attribute: string, matchKey: string): this {
    return this.#append({ op: 'REMOVE', path: `/${attribute}/_p0`, _p0: { matchKey } });
  }

  removeByObject(attribute: string, matchObject: Fields): this {
    return this.#append({ op: 'REMOVE', path: `/${attribute}/_p0`, _p0: { matchObject } });
  }

  /** The list itself, not a copy. */
  getPatches(): Patch[] {
    return this.#patches;
  }

  #append(patch: Patch): this {
    this.#patches.push(patch);
    return this;
  }
}
