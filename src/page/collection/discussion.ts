/*
 * Looks up, filters and sorts chats, mostly from the view of the signed-in user. Lookups by board
 * and by pair of people go through the two indexes. The filters and orders pass over the
 * collection and often hand the store to the discussions, which need it to find people, contacts
 * and boards. Their results are collections again, so they can be chained.
 */
import { searchable } from '../../shared/search_text';
import type { DiscussionType } from '../../shared/protocol/fields/discussion';
import { Collection } from '../base/halvoran/collection';
import type { Discussion } from '../model/discussion';
import type { User } from '../model/user';
import type { EntityStore } from './entities';

/**
 * Makes the same key whoever comes first: ben and me give "ben,me" in either order. The set folds
 * a user paired with themselves into "me", which is also the key of a personal chat with that
 * single member.
 */
const pairKey = (userIds: readonly string[]): string => [...new Set(userIds)].toSorted().join();

const indexRules = {
  parentId: { reads: ['parentId'], keysOf: ({ parentId }: Discussion['attributes']) => [parentId] },
  pair: {
    reads: ['type', 'members'],
    // Other chats get no key, so a group of two people is not taken for their direct chat.
    keysOf: ({ type, members }: Discussion['attributes']) =>
      type === 'ONE_TO_ONE' ? [pairKey(members.map(({ userId }) => userId))] : [],
  },
} as const;

export class CollectionDiscussion extends Collection<Discussion> {
  protected override get indexRules() {
    return indexRules;
  }

  /** The chat of a board. */
  getByParentId(boardId: string): Discussion | undefined {
    // The index holds whatever has this parent, so the kind of discussion is checked as well.
    return this.indexed('parentId', boardId).find((discussion) => discussion.isBoardDiscussion());
  }

  /** The chat of the signed-in user with that person; with oneself the personal one. */
  getOneToOneByUserId({ user }: EntityStore, userId: string): Discussion | undefined {
    return user && this.indexed('pair', pairKey([user.id, userId]))[0];
  }

  filterByProjectBoardIds(ids: readonly string[]): this {
    return this.#ofBoards('PROJECT_BOARD', ids);
  }

  filterByProjectIds(ids: readonly string[]): this {
    return this.#ofBoards('PROJECT', ids);
  }

  filterByPaperIds(ids: readonly string[]): this {
    return this.#ofBoards('PAPER', ids);
  }

  filterByType(type: DiscussionType): this {
    return this.filterByTypes([type]);
  }

  filterByTypes(types: readonly DiscussionType[]): this {
    return this.filtered((discussion) => types.includes(discussion.get('type')));
  }

  filterByOneToOneOrGroup(entityManager: EntityStore): this {
    return this.filtered(
      (discussion) => discussion.isGroupDiscussion() || isWithSomebodyElse(entityManager, discussion),
    );
  }

  /**
   * A direct chat must also have a known person other than the user at its other end; for the rest
   * the first test decides alone.
   */
  filterByChatSidebarChats(entityManager: EntityStore): this {
    return this.filtered(
      (discussion) =>
        discussion.isChatSidebarChat(entityManager) &&
        (!discussion.isOneToOneDiscussion() || isWithSomebodyElse(entityManager, discussion)),
    );
  }

  filterByNameOrMemberContaining(entityManager: EntityStore, text: string, newMembers: Iterable<User> = []): this {
    // Read into an array once, because an iterable such as a generator would be used up after the
    // first discussion.
    const members = [...newMembers];
    return this.filtered((discussion) => discussion.nameOrMemberContains(entityManager, text, members));
  }

  /** Without the direct chats with people whom the user hid. */
  filterByNotHidden(entityManager: EntityStore): this {
    // Without a user the set is empty and nobody counts as hidden.
    const hidden = new Set(entityManager.user?.getHiddenContacts().map(({ userId }) => userId));
    return this.filtered((discussion) => {
      // The other member may be asked for only in a direct chat, as the call throws for other
      // types.
      const other = discussion.isOneToOneDiscussion() ? discussion.getOtherMember(entityManager) : undefined;
      // A chat whose other person is unknown stays in the list.
      return !other || !hidden.has(other.id);
    });
  }

  filterByOpen(entityManager: EntityStore): this {
    return this.filtered((discussion) => discussion.isOpen(entityManager));
  }

  filterByTasksNotLoaded(): this {
    return this.filtered((discussion) => !discussion.tasksLoaded);
  }

  getUnreadCount(entityManager: EntityStore): number {
    return this.models.filter((discussion) => discussion.hasUnreadMessages(entityManager)).length;
  }

  /** The latest first; chats that the user never had to do with keep their order behind them. */
  orderByRecent(entityManager: EntityStore): this {
    // An empty time is turned into undefined, which is sorted behind the real ones.
    return this.sorted((discussion) => discussion.getLastInteractedAt(entityManager) || undefined, {
      isDescending: true,
    });
  }

  /** Chats in which the text stands further to the front come first. */
  orderBySearchText(entityManager: EntityStore, text = ''): this {
    const wanted = searchable(text);
    const positionIn = (value: string): number => {
      const position = searchable(value).indexOf(wanted);
      // A plain -1 for "not found" would come before 0, the best position there is.
      return position < 0 ? Number.MAX_SAFE_INTEGER : position;
    };
    return this.sorted((discussion) => {
      // The chat's own name, or else that of its board, decides alone; the members are searched
      // only when there is neither.
      const name = discussion.get('name') || discussion.maybeGetBoardName(entityManager);
      if (name) return positionIn(name);
      const members = discussion.getMemberUsers(entityManager, true);
      if (!members.length) return undefined;
      // The best position among the names and addresses of the members counts.
      return Math.min(...members.flatMap((user) => [user.getDisplayName(), user.get('email')]).map(positionIn));
    });
  }

  orderByDiscussionName(entityManager: EntityStore): this {
    return this.sortedByName((discussion) => discussion.getDiscussionName(entityManager).name);
  }

  orderByFavourite(entityManager: EntityStore): this {
    // False sorts before true, so the negation brings the favourites to the front.
    return this.sorted((discussion) => !discussion.isFavourite(entityManager));
  }

  /** The chat of the board that is on screen comes first. */
  orderByOpenEntity(entityType: string | null | undefined, entityId: string | null | undefined): this {
    return this.sorted(({ attributes }) => !(attributes.type === entityType && attributes.parentId === entityId));
  }

  #ofBoards(type: DiscussionType, ids: readonly string[]): this {
    // The wider type lets a missing parent be looked up; it never matches, since the ids are
    // strings.
    const wanted = new Set<string | null | undefined>(ids);
    return this.filtered(({ attributes }) => attributes.type === type && wanted.has(attributes.parentId));
  }
}

function isWithSomebodyElse(entityManager: EntityStore, discussion: Discussion): boolean {
  if (!discussion.isOneToOneDiscussion()) return false;
  // In the personal chat the other member is the user, and an unknown person is undefined; neither
  // counts as somebody else.
  const other = discussion.getOtherMember(entityManager);
  return other !== undefined && other !== entityManager.user;
}
