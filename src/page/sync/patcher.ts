// In no screen of the program.
import { type Attributes, patchedAttributes, type Patch } from '../../shared/protocol/patch';

export { findAttributePatch, Operations } from '../../shared/protocol/patch';

/** Something whose attributes a patch list can change. */
export interface Patchable {
  readonly attributes: object;
  set(values: Record<string, unknown>, options?: { isSilent: boolean }): unknown;
}

/** Applies the whole list as one change, or throws and leaves the entity as it was. */
export function applyPatches(entity: Patchable, patches: readonly Patch[], silent = false): void {
  entity.set(patchedAttributes(entity.attributes as Attributes, patches), { isSilent: silent });
}
