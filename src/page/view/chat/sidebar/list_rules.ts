/*
 * Chooses and orders the chats the sidebar lists, and tallies the open tasks exchanged with the
 * user's contacts. Both functions read the store on every call and keep nothing between calls, so
 * their results go stale with the next change and have to be asked for again.
 */
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import { signedInUser } from '../../common/signed_in';

export interface ListQuestion {
  sortBy: string;
  searchText: string;
  openEntity: { kind?: string | undefined; id?: string | undefined };
  selectedId?: string | undefined;
}

/** The open board's chat, then the favourites, then all others. A chat that has only just been begun has no entry yet, but a row. */
export function findChats(
  store: EntityStore,
  { sortBy, searchText, openEntity, selectedId }: ListQuestion,
): Discussion[] {
  // Applied last, to what the filters let through: a selected chat stays listed though it is
  // closed, but not when the search text has left it out.
  const isListed = (chat: Discussion): boolean =>
    chat.isOpen(store) || chat.id === selectedId || (!chat.isPersisted() && !store.user?.hasDiscussion(chat.id));
  const chats = store.getCollection('DISCUSSION').filterByChatSidebarChats(store).filterByNotHidden(store);
  const found = searchText ? chats.filterByNameOrMemberContaining(store, searchText) : chats;
  // The orderings run from weakest to strongest. Name or recency decides only among favourites and
  // among the others, so moving it further down the chain would break up those groups.
  const ordered = sortBy === 'recent' ? found.orderByRecent(store) : found.orderByDiscussionName(store);
  return ordered.orderByFavourite(store).orderByOpenEntity(openEntity.kind, openEntity.id).models.filter(isListed);
}

export interface TaskCounts {
  sent: number;
  received: number;
}

/** By person, the open tasks that they and the user have given each other: one pass for all rows. */
export function countPeopleTasks(store: EntityStore): Map<string, TaskCounts> {
  const counts = new Map<string, TaskCounts>();
  const user = signedInUser(store);
  const personIds = user.getContactIds();
  const known = new Set(personIds);
  const tasks = store
    .getCollection('TASK')
    .filterByProjectTypesOrNoProject(store, ['NORMAL', 'INBOX'])
    .filterByNotInArchivedGroup(store)
    .filterByNotInArchivedProject(store);
  for (const task of tasks.models) {
    const { assigned } = task.attributes;
    if (!assigned.length || task.isCompleted() || task.isArchived()) continue;
    // Assigning a task to the same person twice still adds 1: side and person together are counted
    // once for a task.
    const counted = new Set<string>();
    for (const { userId, byUserId, addedAt } of assigned) {
      // Passes only if exactly one end is the user. Tasks they gave themselves, and those between
      // two other people, count for nobody.
      if (!addedAt || (userId === user.id) === (byUserId === user.id)) continue;
      const [side, personId] = userId === user.id ? (['received', byUserId] as const) : (['sent', userId] as const);
      if (!known.has(personId) || counted.has(side + personId)) continue;
      counted.add(side + personId);
      const held = counts.get(personId) ?? { sent: 0, received: 0 };
      held[side]++;
      counts.set(personId, held);
    }
  }
  return counts;
}
