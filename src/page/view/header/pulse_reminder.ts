import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';

export const findPulse = (entityManager: EntityStore): Discussion | undefined =>
  entityManager.getCollection('DISCUSSION').filterByType('PULSE').first();

/** Whether the person has a pulse to share with somebody, and hasn't written today's. Replies and notices don't count. */
export function isPulseMissing(entityManager: EntityStore): boolean {
  const { user } = entityManager;
  const pulse = findPulse(entityManager);
  if (!user || !pulse) return false;
  const newest = entityManager
    .getCollection('DISCUSSION_MESSAGE')
    .inTimeOrder(pulse.id)
    .findLast(
      (each) => each.get('createdBy') === user.id && !each.get('replyDiscussionMessageId') && !each.isTypeNotice(),
    );
  return !newest?.isCreatedAtToday() && pulse.getMembers(entityManager).length > 1;
}
