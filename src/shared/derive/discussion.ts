import type { DiscussionFields } from '../protocol/fields/discussion';
import type { DiscussionMessageFields } from '../protocol/fields/discussion_message';
import type { UserFields } from '../protocol/fields/user';
import type { EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import { PatchBuilder } from '../protocol/patch_builder';
import { type DerivedChange, updatePatch } from './change';
import { interactionPatches } from './user';

/** What makes a chat unread: somebody wrote, or added files. Other notices don't. */
export const isNews = ({ type, data }: Readonly<Pick<DiscussionMessageFields, 'type' | 'data'>>): boolean =>
  type === 'USER' || data.type === 'ATTACHMENT_ADDED';

type Chat = Readonly<Pick<EntityRecord<'DISCUSSION'>, '_id' | 'type' | 'members'>>;

/** A chat knows when its newest message was written. */
export const newestMessagePatches = (
  { lastDiscussionMessageCreatedAt }: Pick<DiscussionFields, 'lastDiscussionMessageCreatedAt'>,
  createdAt: string,
): Patch[] =>
  lastDiscussionMessageCreatedAt && lastDiscussionMessageCreatedAt >= createdAt
    ? []
    : [updatePatch('lastDiscussionMessageCreatedAt', createdAt)];

/**
 * What a new message or notice means for one member: the chat moves up in the list, and comes back into it when it was closed.
 * A member without an entry for the chat would never see it.
 */
export function memberPatchesAfterMessage(
  user: Readonly<Pick<UserFields, 'contacts'>> & { readonly _id: string },
  chat: Chat,
  now: string,
): Patch[] {
  const entry = new PatchBuilder().updateByKey('discussions', chat._id, 'lastInteractedAt', now).getPatches();
  if (chat.type !== 'ONE_TO_ONE') return entry;
  const others = chat.members.map(({ userId }) => userId).filter((userId) => userId !== user._id);
  return [...entry, ...interactionPatches(user, others, now)];
}

/** The other members see how far somebody has read: what the user's own record says is passed on to the chats. */
export function lastSeenChanges(
  userId: string,
  before: UserFields['discussions'],
  after: UserFields['discussions'],
): DerivedChange<'DISCUSSION'>[] {
  const changes: DerivedChange<'DISCUSSION'>[] = [];
  for (const [id, { lastSeenDiscussionMessageCreatedAt: seenAt }] of Object.entries(after)) {
    if (!seenAt || seenAt === before[id]?.lastSeenDiscussionMessageCreatedAt) continue;
    const patches = new PatchBuilder()
      .updateByKey('lastSeenDiscussionMessageCreatedAts', userId, undefined, seenAt)
      .getPatches();
    changes.push({ type: 'DISCUSSION', id, patches });
  }
  return changes;
}

/** A message knows how many others answer it: one more when an answer comes, one less when it is deleted. */
export const replyCountPatches = ({ replyCount = 0 }: { replyCount?: number }, difference: 1 | -1): Patch[] => [
  updatePatch('replyCount', Math.max(0, replyCount + difference)),
];
