/*
 * Holds the changes that can be made to a team: creating it, setting a field, adding and removing
 * members, deleting it. They reach the store as a new entity or as patches. People who are known
 * join directly, while unknown addresses go out in queued messages that carry the team's id. When
 * such a message is answered, a callback looks the addresses up again and adds those that have
 * become users; the id lets a later view find messages still waiting and attach its own callback.
 */
import { escapeHtml } from '../../../shared/html_text';
import { i18n } from '../../../shared/i18n/current';
import type { UserGroupVisibility } from '../../../shared/protocol/fields/user_group';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { serverNow } from '../../base/server_time/server_time';
import { prettyJoin } from '../../base/text/util';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import type { ShellEntityManager } from '../app/contracts';
import { signedInUser } from '../common/signed_in';
import { inMessages, isAddress } from '../members/invites';

/** Its creator is its first member. */
export function createTeam(
  store: EntityStore,
  {
    name,
    visibility = 'MEMBERS',
    others = [],
  }: { name: string; visibility?: UserGroupVisibility; others?: readonly User[] },
): UserGroup {
  const { id: createdBy } = signedInUser(store);
  const addedAt = serverNow();
  // The set keeps the creator first and drops repeats: creator A with others B and A gives A, B.
  const userIds = new Set([createdBy, ...others.map(({ id }) => id)]);
  const members = [...userIds].map((userId) => ({ userId, addedBy: createdBy, addedAt }));
  return store.addEntity({ entityType: 'USER_GROUP', attributes: { name, createdBy, members, visibility } });
}

/** Answers whether that was a change. */
export function setTeamField<K extends 'name' | 'visibility' | 'avatarUrl' | 'deleted'>(
  store: EntityStore,
  team: UserGroup,
  name: K,
  value: UserGroup['attributes'][K],
): boolean {
  // A deleted team takes no more changes. The answer lets a caller confirm a save only when
  // something was written.
  if (team.isDeleted() || team.attributes[name] === value) return false;
  store.updateEntity({ entity: team, patches: new PatchBuilder().update(name, value).getPatches() });
  return true;
}

/**
 * Adds whoever is not a member yet, with one time for the whole batch. Given A, A and B, where B
 * is a member already, it writes a single patch for A; with nobody left it does not touch the
 * store.
 */
function addMembers(store: EntityStore, team: UserGroup, users: readonly User[]): void {
  if (!store.user || team.isDeleted()) return;
  const entry = { addedBy: store.user.id, addedAt: serverNow() };
  const builder = new PatchBuilder();
  for (const userId of new Set(users.map(({ id }) => id))) {
    if (!team.isUserMember(userId)) builder.add('members', { userId, ...entry }, { userId });
  }
  const patches = builder.getPatches();
  if (patches.length) store.updateEntity({ entity: team, patches });
}

/** Whoever is known is a member at once. An address becomes a contact first; `done` hears when that has ended. */
export function addToTeam(
  store: EntityStore,
  team: UserGroup,
  people: readonly User[],
  done: (emails: string[]) => void,
): string[] {
  const users = store.getCollection('USER');
  // Someone given as a bare address may belong to a user in the collection by now; undefined means
  // that the address is still unknown.
  const find = (person: User): User | undefined => (isAddress(person) ? users.getByEmail(person.get('email')) : person);
  addMembers(
    store,
    team,
    people.flatMap((person) => find(person) ?? []),
  );
  const emails = [...new Set(people.flatMap((person) => (find(person) ? [] : person.get('email'))))];
  if (!emails.length) return emails;
  // Each batch has its own callback, so `done` can be called several times, with the addresses of
  // one batch at a time.
  for (const some of inMessages(emails)) {
    const processedCallback = joinOnAnswer(store, team, some, done);
    const data = { emails: some };
    store.queueCustomMessage({ messageType: 'ADD_CONTACTS', data, processedCallback, wantedFor: team.id });
  }
  return emails;
}

/** Takes over the addresses that still wait to join the team, also from before a restart, and answers them. */
export function followWaitingAddresses(
  entityManager: ShellEntityManager,
  team: UserGroup,
  done?: (emails: string[]) => void,
): string[] {
  const outbound = entityManager.getOutboundMessageManager();
  return outbound.getUnansweredMessagesForUser(entityManager.user?.id ?? '').flatMap((message) => {
    // Contacts that were requested for another team, or for none, are left alone.
    if (message.type !== 'ADD_CONTACTS' || message.wantedFor !== team.id) return [];
    const { emails } = message.data;
    outbound.setMessageProcessedCallback(message._id, joinOnAnswer(entityManager, team, emails, done));
    return emails;
  });
}

/**
 * Makes the callback for one batch. The users are looked up when it runs and not when it is made,
 * because the answer is what may have turned an address into a user.
 */
const joinOnAnswer =
  (store: EntityStore, team: UserGroup, emails: string[], done?: (emails: string[]) => void) => (): void => {
    const users = store.getCollection('USER');
    addMembers(
      store,
      team,
      emails.flatMap((email) => users.getByEmail(email) ?? []),
    );
    const missing = emails.filter((email) => !users.getByEmail(email));
    if (missing.length) {
      const values = { emails: prettyJoin(missing), name: team.get('name') };
      Alert.warn(
        i18n.getSingular(
          '{{emails}} could not be added to "{{name}}". Please check the address and try again.',
          values,
        ),
      );
    }
    // Hears the whole batch, including addresses that failed, so that a caller can stop showing
    // them as waiting.
    done?.(emails);
  };

export const isTeamOwner = (team: UserGroup, userId: string | undefined): boolean => team.get('createdBy') === userId;

/** With the person's own id: they leave the team. */
export function removeFromTeam(store: EntityStore, team: UserGroup, user: User): void {
  const values = { name: team.get('name'), userName: user.getDisplayName() };
  const question =
    user === store.user
      ? i18n.getSingular('Are you sure you want to leave the group "{{name}}"?', values)
      : i18n.getSingular('Are you sure you want to remove {{userName}} from the group "{{name}}"?', values);
  // The question may stay open for a while, so the team and the membership are checked again: if
  // the team was deleted or the person removed meanwhile, nothing is written.
  const remove = (isConfirmed: boolean): void => {
    if (!isConfirmed || team.isDeleted() || !team.isUserMember(user.id)) return;
    const patches = new PatchBuilder().removeByObject('members', { userId: user.id }).getPatches();
    store.updateEntity({ entity: team, patches });
  };
  Alert.confirm(question, remove, { isRisky: true });
}

/**
 * Deleting sets a field on the team and does not drop the entity here. If the team is deleted
 * already when the question is confirmed, setTeamField writes nothing.
 */
export function deleteTeam(store: EntityStore, team: UserGroup): void {
  const question = { entityType: i18n.getSingular('Group'), name: escapeHtml(team.get('name')) };
  Alert.deleteConfirm(question, (isConfirmed) => isConfirmed && setTeamField(store, team, 'deleted', true));
}
