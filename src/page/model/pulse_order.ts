import type { EntityStore } from '../collection/entities';
import { sortedByKey, sortedByName } from '../base/halvoran/collection';

/**
 * How lists of the pulse show people: the signed-in user, then whoever wrote today, the latest first, then the others by name.
 * People whose records aren't loaded are left out.
 */
export function inPulseOrder<E extends { userId: string }>(
  entityManager: EntityStore,
  discussionId: string,
  members: readonly E[],
): E[] {
  const users = entityManager.getCollection('USER');
  const ownId = entityManager.user?.id;
  const latest = new Map<string | undefined, string>();
  const messages = entityManager.getCollection('DISCUSSION_MESSAGE').inTimeOrder(discussionId);
  const firstOfToday = messages.findLastIndex((message) => !message.isCreatedAtToday()) + 1;
  for (const message of messages.slice(firstOfToday)) latest.set(message.get('createdBy'), message.getCreatedAt());
  const others = members.filter(({ userId }) => userId !== ownId && users.has(userId));
  const byName = sortedByName(others, ({ userId }) => users.get(userId)?.get('fullname') ?? '');
  const own = members.filter(({ userId }) => userId === ownId).slice(0, 1);
  return [...own, ...sortedByKey(byName, ({ userId }) => latest.get(userId), true)];
}
