/*
 * Filters and orders teams for lists on screen, and turns the members of one team into users. The
 * filters and orderings answer collections, so they can be chained, whereas the members are looked
 * up in the user collection of the store that is passed in.
 */
import type { UserGroupVisibility } from '../../shared/protocol/fields/user_group';
import { Collection } from '../base/halvoran/collection';
import type { User } from '../model/user';
import type { UserGroup } from '../model/user_group';
import type { EntityStore } from './entities';

export class CollectionUserGroup extends Collection<UserGroup> {
  filterByNameContaining(text: string): this {
    return this.filtered((group) => group.nameContains(text));
  }

  /**
   * An empty list matches no team.
   */
  filterByVisibilities(visibilities: readonly UserGroupVisibility[]): this {
    return this.filtered((group) => visibilities.includes(group.get('visibility')));
  }

  filterByCreatedByUserId(userId: string): this {
    return this.filtered((group) => group.get('createdBy') === userId);
  }

  filterByNotCreatedByUserId(userId: string): this {
    return this.filtered((group) => group.get('createdBy') !== userId);
  }

  orderByName(): this {
    return this.sortedByName((group) => group.get('name'));
  }

  orderByCreatedAt(): this {
    return this.sorted((group) => group.get('createdAt'));
  }

  orderByCreatedAtDesc(): this {
    return this.sorted((group) => group.get('createdAt'), { isDescending: true });
  }

  /** By when the member came, the latest first; teams without the member last. */
  orderByMemberAddedAtDesc(memberUserId: string): this {
    // For a team without the member `find` gives undefined, so there is no date to sort by and the
    // team goes behind the dated ones.
    return this.sorted((group) => group.get('members').find(({ userId }) => userId === memberUserId)?.addedAt, {
      isDescending: true,
    });
  }

  getOrdered(): this {
    return this.orderByName();
  }

  getAvailableForUse(): this {
    return this.orderByName();
  }

  /**
   * The order comes from the group's sorted ids, because `filterByIds` of the users follows the
   * ids it is given.
   */
  getMembersAsUsers(group: UserGroup, entityManager: EntityStore): User[] {
    return entityManager.getCollection('USER').filterByIds(group.getSortedMemberUserIds());
  }
}
