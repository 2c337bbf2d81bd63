import { Collection } from '../base/halvoran/collection';
import type { User } from '../model/user';
import type { EntityStore } from './entities';

const indexRules = {
  email: { reads: ['email'], keysOf: ({ email }: User['attributes']) => [email] },
} as const;

/** Everybody whom the signed-in user can see, and lists of people on screen. */
export class CollectionUser extends Collection<User> {
  protected override get indexRules() {
    return indexRules;
  }

  /** In the order of the collection; `filterByIds` goes by the order of the ids. */
  getByIds(ids: readonly string[]): this {
    const wanted = new Set(ids);
    return this.filtered(({ id }) => wanted.has(id));
  }

  /** Stored addresses are in lower case. */
  getByEmail(email: string): User | undefined {
    return this.indexed('email', email.toLowerCase())[0];
  }

  filterByEmails(emails: readonly string[]): this {
    const wanted = new Set(emails);
    return this.filtered((user) => wanted.has(user.get('email')));
  }

  filterByNameOrEmailContaining(text: string): this {
    return this.filtered((user) => user.nameOrEmailContains(text));
  }

  excludeUser(userId: string | undefined): this {
    return this.filtered(({ id }) => id !== userId);
  }

  orderByFullname(): this {
    return this.sortedByName((user) => user.get('fullname'));
  }

  /** The latest first, then the signed-in user, then everybody who is no contact or was never dealt with. */
  orderByLastInteractedAtContact({ user }: EntityStore): this {
    const interactions = new Map(
      user?.get('contacts').map(({ userId, lastInteractedAt }) => [userId, lastInteractedAt]),
    );
    return this.sorted(({ id }) => {
      if (id === user?.id) return -1;
      const at = interactions.get(id);
      return at ? -Date.parse(at) : 1;
    });
  }

  /** The signed-in user first, then the favourites. */
  orderByFavouriteContacts({ user }: EntityStore): this {
    const favourites = new Set(user?.get('contacts').flatMap(({ userId, favourite }) => (favourite ? [userId] : [])));
    return this.sorted(({ id }) => {
      if (id === user?.id) return -1;
      return favourites.has(id) ? 0 : 1;
    });
  }
}
