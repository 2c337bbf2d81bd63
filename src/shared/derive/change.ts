import { isEqual } from '../json';
import { type AnyFields, type EntityKind, isSharedText, type Replaceable } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';

/**
 * A change of one entity that follows from a change of another. Page and service work it out by the same function: two sides that reckon
 * differently would correct each other for ever.
 */
export interface DerivedChange<K extends EntityKind = EntityKind> {
  type: K;
  id: string;
  patches: Patch[];
}

/** `R` is as in `PatchBuilder`. */
export const updatePatch = <N extends keyof Replaceable & keyof R, R extends Partial<AnyFields> = AnyFields>(
  attribute: N,
  value: R[N],
): Patch => ({
  op: 'UPDATE',
  path: `/${attribute}`,
  value,
});

/** One patch for each value that is given. */
export const updatePatches = (values: Partial<Replaceable>): Patch[] =>
  Object.entries(values).flatMap(([name, value]) =>
    value === undefined ? [] : [{ op: 'UPDATE', path: `/${name}`, value }],
  );

/** The same for those that differ from what a record holds; undefined counts as null, and is written so. Texts take in what others write. */
export const changedPatches = (held: object, values: Partial<AnyFields>): Patch[] =>
  Object.entries(values).flatMap(([name, given]) => {
    const value = given ?? null;
    const base: unknown = Reflect.get(held, name) ?? null;
    return isEqual(base, value) ? [] : [{ op: 'UPDATE', path: `/${name}`, value, ...(isSharedText(name) && { base }) }];
  });

/** For what an edit moves besides its own thing: each place gives way to whoever has moved that meanwhile. */
export const yieldingPatches = (held: object, places: Partial<AnyFields>): Patch[] =>
  changedPatches(held, places).map((patch) => withFrom(patch, Reflect.get(held, patch.path.slice(1))));

export const withFrom = (patch: Patch, from: unknown): Patch => ({ ...patch, from: from ?? null });
