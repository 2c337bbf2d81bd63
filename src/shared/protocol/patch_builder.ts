import type { AnyFields, Merged, Replaceable, ValueIn } from './kinds';
import type { Patch } from './patch';

type Name = keyof AnyFields;
type EntryOf<N extends Name> = AnyFields[N] extends infer F ? (F extends readonly (infer E)[] ? E : never) : never;
type MemberOf<N extends Name> = ValueIn<AnyFields[N], string>;

/**
 * Gathers the patches of one change; an attribute may itself be a way into a record ("presentation/followers"). `R`, the record in
 * which something changes, is never given: a function that changes any field of one kind brings that kind's own.
 */
export class PatchBuilder {
  readonly #patches: Patch[] = [];

  update<N extends keyof Replaceable & keyof R, R extends Partial<AnyFields> = AnyFields>(
    attribute: N,
    value: R[N],
  ): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}`, value });
  }

  /** Writes a text that somebody else may be writing, too; `base` is what the writer began from. */
  rewrite<N extends Name>(attribute: N, value: AnyFields[N], base: AnyFields[N] | undefined): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}`, value, base: base ?? null });
  }

  /** Sets the member `key` of a record. */
  updateObject<
    N extends Name,
    K extends keyof R & string,
    R extends Partial<Merged<AnyFields[N]>> = Merged<AnyFields[N]>,
  >(attribute: N, key: K, value: R[K]): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}/${key}`, value });
  }

  /** Sets a field of every list element whose fields include those of `matchObject`. */
  updateByObject<
    N extends Name,
    S extends Exclude<keyof R, 'reactions'> & string,
    R extends Partial<Merged<EntryOf<N>>> = Merged<EntryOf<N>>,
  >(attribute: N, matchObject: Partial<EntryOf<N>>, subAttribute: S, value: R[S]): this {
    return this.#append({ op: 'UPDATE', path: `/${attribute}/_p0/${subAttribute}`, value, _p0: { matchObject } });
  }

  /** Writes a list in such an element, in which others put and remove entries, too; `listBase` is what it was before. */
  rewriteByObject<
    N extends Name,
    S extends keyof R & string,
    R extends Partial<Merged<EntryOf<N>>> = Merged<EntryOf<N>>,
  >(attribute: N, matchObject: Partial<EntryOf<N>>, subAttribute: S, value: R[S], listBase: R[S]): this {
    const path = `/${attribute}/_p0/${subAttribute}`;
    return this.#append({ op: 'UPDATE', path, value, _p0: { matchObject }, listBase });
  }

  /** Sets the member `matchKey` of a record, or a field of that member. */
  updateByKey<N extends Name>(attribute: N, matchKey: string, subAttribute: undefined, value: MemberOf<N>): this;
  updateByKey<N extends Name, S extends keyof R & string, R extends Partial<Merged<MemberOf<N>>> = Merged<MemberOf<N>>>(
    attribute: N,
    matchKey: string,
    subAttribute: S,
    value: R[S],
  ): this;
  updateByKey(attribute: Name, matchKey: string, subAttribute: string | undefined, value: unknown): this {
    const path = subAttribute ? `/${attribute}/_p0/${subAttribute}` : `/${attribute}/_p0`;
    return this.#append({ op: 'UPDATE', path, value, _p0: { matchKey } });
  }

  /** Appends to a list, or replaces the element that `matchObject` describes. */
  add<N extends Name>(attribute: N, value: EntryOf<N>, matchObject?: Partial<EntryOf<N>>): this {
    const _p0 = matchObject ? { push: true, matchObject } : { push: true };
    return this.#append({ op: 'ADD', path: `/${attribute}/_p0`, value, _p0 });
  }

  removeByValue<N extends Name>(attribute: N, matchValue: EntryOf<N> & (string | number)): this {
    return this.#append({ op: 'REMOVE', path: `/${attribute}/_p0`, _p0: { matchValue } });
  }

  removeByKey(attribute: Name, matchKey: string): this {
    return this.#append({ op: 'REMOVE', path: `/${attribute}/_p0`, _p0: { matchKey } });
  }

  removeByObject<N extends Name>(attribute: N, matchObject: Partial<EntryOf<N>>): this {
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
