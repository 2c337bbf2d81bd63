import { isEqual } from '../../../shared/json';
import { updatePatch } from '../../../shared/derive/change';
import { type Patch, patchedAttributes } from '../../../shared/protocol/patch';
import type { AnyEntity, EntityStore } from '../../collection/entities';

/**
 * Makes a change that the service makes for itself: nothing is sent. When it follows from an own edit it stands and falls with
 * it, so what changes nothing is left out: on top of the record it would hide what others do meanwhile.
 */
export function changeLocally(entityManager: EntityStore, entity: AnyEntity, patches: readonly Patch[]): void {
  const record: Readonly<Record<string, unknown>> = { ...entity.attributes };
  const isNew = Object.entries(patchedAttributes(record, patches)).some(
    ([name, value]) => !isEqual(record[name], value),
  );
  if (isNew) entityManager.updateEntity({ entity, patches, sendToServer: false });
}

/** Takes an entity away that the signed-in user no longer sees. What depends on it goes with it. */
export const deleteLocally = (entityManager: EntityStore, entity: AnyEntity): void =>
  changeLocally(entityManager, entity, [updatePatch('deleted', true)]);
