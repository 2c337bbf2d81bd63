/*
 * Builds the list of people and teams that can be chosen. Who is excluded is asked anew at each
 * call, so a list is right only until the host takes somebody in and must then be built again.
 */
import { sortedByName } from '../../base/halvoran/sorting';
import type { EntityStore } from '../../collection/entities';
import type { TokenOption } from '../../kit/token_input';
import type { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import { personKey } from '../members/pending_people';

/** One entry of the list under the field, with the people whom it adds. */
export interface Offer extends TokenOption {
  users: User[];
  team?: UserGroup;
  /** What was typed beside the addresses and can't be one. */
  mistyped?: readonly string[];
}

export interface OfferOptions {
  entityManager: EntityStore;
  /** What people are added to. */
  model?: { getSortedMemberUserIds(): string[] } | undefined;
  getUsersToExclude?: () => readonly User[];
  getUserGroupsToExclude?: () => readonly UserGroup[];
  showUsers?: boolean;
  showUserGroups?: boolean;
  allowInvitingLoggedInUser?: boolean;
}

/** The contacts, then the teams that would add somebody; each by name. */
export function findOffers(options: OfferOptions): Offer[] {
  const { entityManager: store, model, showUsers = true, showUserGroups = true, allowInvitingLoggedInUser } = options;
  // People are compared by personKey, teams further down by being the same object. Without a
  // function to ask, the set is empty.
  const excluded = new Set(options.getUsersToExclude?.().map(personKey));
  const isOffered = (user: User): boolean => !excluded.has(personKey(user));

  const contactIds = new Set(store.user?.getCurrentContacts().map(({ userId }) => userId));
  // A set, so being among one's own contacts as well makes no second entry.
  if (store.user && allowInvitingLoggedInUser) contactIds.add(store.user.id);
  const contacts = (showUsers ? store.getCollection('USER').filterByIds([...contactIds]) : [])
    .filter(isOffered)
    .map((user): Offer => ({ id: user.id, name: user.getDisplayName(), group: 'contact', users: [user] }));

  // Used for teams only: contacts who are members already are left out just when getUsersToExclude
  // names them.
  const members = new Set(model?.getSortedMemberUserIds());
  const excludedTeams = new Set(options.getUserGroupsToExclude?.());
  const all = store.getCollection('USER_GROUP');
  const teams = (showUserGroups ? all.orderByName().models : []).flatMap((team): Offer[] => {
    // Of a team of three with one member already in the model, two users remain; with none left
    // the team isn't offered.
    const users = all.getMembersAsUsers(team, store).filter((user) => isOffered(user) && !members.has(user.id));
    if (excludedTeams.has(team) || !users.length) return [];
    return [{ id: team.id, name: team.get('name'), group: 'user_group', users, team }];
  });
  return [...sortedByName(contacts, ({ name }) => name), ...teams];
}
