import type { UserSettings } from '../../../shared/protocol/fields/user';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';

/** Keeps a habit of the signed-in user. It is no undo step: nobody would see what was undone. */
export function writeSetting<K extends keyof UserSettings>(
  entityManager: EntityStore,
  key: K,
  value: UserSettings[K],
): void {
  const { user } = entityManager;
  if (!user || user.getSetting(key) === value) return;
  const patches = new PatchBuilder().updateObject('settings', key, value).getPatches();
  entityManager.updateEntity({ entity: user, patches, undoable: false });
}
