import type { Patch } from '../../../shared/protocol/patch';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { AnyEntity } from '../../collection/entities';
import type { EntityManager } from '../../sync/entity_manager';
import type { Picker } from './picker';

export interface EditContext {
  entityManager: EntityManager;
  pick: Picker;
}

/** Answers false when there was nothing to do it with. */
export type Edit = (context: EditContext) => unknown;

export const set = (attribute: string, value: unknown): Patch[] =>
  new PatchBuilder().update(attribute, value).getPatches();

/** Changes one of several entities; nothing when there is none, or no patches for it. */
export const onOneOf =
  <M extends AnyEntity>(
    all: (context: EditContext) => readonly M[],
    patchesFor: (entity: M, context: EditContext) => readonly Patch[] | undefined,
  ): Edit =>
  (context) => {
    const entity = context.pick.one(all(context));
    const patches = entity && patchesFor(entity, context);
    if (!entity || !patches?.length) return false;
    return context.entityManager.updateEntity({ entity, patches });
  };
