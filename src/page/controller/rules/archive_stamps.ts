import { serverNow } from '../../base/server_time/server_time';
import type { RuledRun } from './ruled_run';

interface Archived {
  archived: boolean;
  archivedAt: string | null;
  archivedBy: string | null;
}

/**
 * What a map or category hands on of its place in the archive. An own edit gets its stamps only right after it: until then they
 * are made here.
 */
export function archivedWithStamps(
  { archived, archivedAt, archivedBy }: Archived,
  formerlyAt: string | null,
  { entityManager }: RuledRun,
): Archived {
  const isStamped = archivedAt !== formerlyAt;
  if (isStamped || !entityManager.isWithinOwnEdit) return { archived, archivedAt, archivedBy };
  return {
    archived,
    archivedAt: archived ? serverNow() : null,
    archivedBy: archived ? (entityManager.user?.id ?? null) : null,
  };
}
