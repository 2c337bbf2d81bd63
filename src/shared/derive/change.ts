import type { EntityKind } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';

/** A change of one entity that follows from a change of another. */
export interface DerivedChange<K extends EntityKind = EntityKind> {
  type: K;
  id: string;
  patches: Patch[];
}

export const updatePatch = (attribute: string, value: unknown): Patch => ({
  op: 'UPDATE',
  path: `/${attribute}`,
  value,
});
