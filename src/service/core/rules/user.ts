import { lastSeenChanges } from '../../../shared/derive/discussion';
import type { Entity } from '../entity';
import type { Work } from '../work';

export function afterUser(work: Work, before: Entity<'USER'> | undefined, after: Entity<'USER'>): void {
  if (!before || before.discussions === after.discussions) return;
  const changes = lastSeenChanges(after._id, before.discussions, after.discussions);
  work.apply(changes, { isWhole: true });
}
