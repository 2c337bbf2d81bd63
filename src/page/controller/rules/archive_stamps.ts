import type { Patch } from '../../../shared/protocol/patch';
import { serverNow } from '../../base/server_time/server_time';
import type { RuledRun } from './ruled_run';

interface Archived {
  archived: boolean;
  archivedAt: string | null;
  archivedBy: string | null;
}

/**
 * What a map or category hands on of its place in the archive. An own edit gets its stamps only right after it: until then they
 * are made here. The service tells them right after its change, and of those below only what is new to it: stamps from before
 * would stay there.
 */
export function archivePatches<A extends Archived>(
  entity: A,
  formerlyAt: string | null,
  { entityManager }: RuledRun,
  patchesFor: (stamped: A) => Patch[],
): Patch[] {
  if (entity.archivedAt !== formerlyAt) return patchesFor(entity);
  const { archived } = entity;
  const archivedAt = archived ? serverNow() : null;
  const archivedBy = archived ? (entityManager.user?.id ?? null) : null;
  const patches = patchesFor({ ...entity, archivedAt, archivedBy });
  return entityManager.isWithinOwnEdit ? patches : patches.filter(({ path }) => path === '/archived');
}
