import type { Assignment } from '../protocol/fields/task';
import type { UserFields } from '../protocol/fields/user';
import type { Patch } from '../protocol/patch';
import { PatchBuilder } from '../protocol/patch_builder';
import type { Acting } from './acting';
import { changedPatches } from './change';

type Contacts = Readonly<Pick<UserFields, 'contacts'>>;
type Presence = Readonly<
  Pick<UserFields, 'presenceStatusType' | 'presenceStatusText' | 'presenceStatusClearType' | 'presenceStatusClearAt'>
>;

/** Notes that the user has just dealt with these people, as far as they are contacts. */
export function interactionPatches({ contacts }: Contacts, userIds: readonly string[], now: string): Patch[] {
  const builder = new PatchBuilder();
  const known = new Set(contacts.map(({ userId }) => userId));
  for (const userId of new Set(userIds)) {
    if (known.has(userId)) builder.updateByObject('contacts', { userId }, 'lastInteractedAt', now);
  }
  return builder.getPatches();
}

/** Back to "online" without a text; only what differs is written. */
export function presenceResetPatches(user: Presence): Patch[] {
  const online: Presence = {
    presenceStatusType: 'ONLINE',
    presenceStatusText: '',
    presenceStatusClearType: 'NEVER',
    presenceStatusClearAt: null,
  };
  return changedPatches(user, online);
}

/**
 * A task that one person gave to another has changed: both find it marked as new in their lists of exchanged tasks.
 * Whoever made the change has seen it already.
 */
export function taskExchangePatches(
  user: Contacts & { readonly _id: string },
  assigned: readonly Assignment[],
  { userId: actingUserId, now }: Acting,
): Patch[] {
  const builder = new PatchBuilder();
  if (user._id === actingUserId) return [];
  const sentTo = new Set<string>();
  const receivedFrom = new Set<string>();
  for (const { userId, byUserId } of assigned) {
    if (userId === byUserId) continue;
    if (byUserId === user._id) sentTo.add(userId);
    if (userId === user._id) receivedFrom.add(byUserId);
  }
  if (sentTo.size) builder.update('sentLastUpdatedAt', now);
  for (const { userId } of user.contacts) {
    if (sentTo.has(userId)) builder.updateByObject('contacts', { userId }, 'sentLastUpdatedAt', now);
    if (receivedFrom.has(userId)) builder.updateByObject('contacts', { userId }, 'receivedLastUpdatedAt', now);
  }
  return builder.getPatches();
}

/** Tags that the user put on a task are offered for the next one. */
export function knownTagPatches({ tags }: Pick<UserFields, 'tags'>, added: readonly string[]): Patch[] {
  const builder = new PatchBuilder();
  const known = new Set(tags);
  for (const tag of new Set(added)) if (!known.has(tag)) builder.add('tags', tag);
  return builder.getPatches();
}
