import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import type { EntityStore } from '../../collection/entities';

/** Remembers, on all devices of the person, that something need not be shown again. */
export function markAsSeen(entityManager: EntityStore, key: string): void {
  const { user } = entityManager;
  if (!user || user.hasSeenInfoMessage(key)) return;
  const patches = new PatchBuilder().add('seenInfoMessages', key).getPatches();
  user.updateSeenInfoMessagesValues(entityManager, patches);
}
