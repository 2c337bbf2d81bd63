import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';

/** For what only a signed-in person can ask for. */
export function signedInUser({ user }: Pick<EntityStore, 'user'>): User {
  if (!user) throw new Error('Nobody is signed in');
  return user;
}
