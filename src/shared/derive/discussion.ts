import { toInstant } from '../days';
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

/**
 * When a message became news. These times rise with each one that the service takes, so whoever has seen a chat up to one of them
 * knows all before it. The time of writing doesn't tell that: some messages wait for a connection. How far people have seen a chat is
 * stored in these times, and compared with nothing else.
 */
export const newsTimeOf = ({ createdAt, arrivedAt }: { createdAt: string; arrivedAt?: string }): string =>
  arrivedAt ?? createdAt;

/** What the service notes in a new message: nothing, unless the chat has a newer one already. */
export function arrivalOf(
  chat: Readonly<Pick<EntityRecord<'DISCUSSION'>, 'createdAt' | 'lastDiscussionMessageCreatedAt'>>,
  createdAt: string,
  now: string,
): Pick<DiscussionMessageFields, 'arrivedAt'> {
  const last = chat.lastDiscussionMessageCreatedAt ?? '';
  const newest = last > chat.createdAt ? last : chat.createdAt;
  if (createdAt > newest) return {};
  return { arrivedAt: now > newest ? now : toInstant(Date.parse(newest) + 1) };
}

type Chat = Readonly<Pick<EntityRecord<'DISCUSSION'>, '_id' | 'type' | 'members'>>;

/** A chat knows when its latest message became news. */
export const newestMessagePatches = (
  { lastDiscussionMessageCreatedAt }: Pick<DiscussionFields, 'lastDiscussionMessageCreatedAt'>,
  newsTime: string,
): Patch[] =>
  lastDiscussionMessageCreatedAt && lastDiscussionMessageCreatedAt >= newsTime
    ? []
    : [updatePatch('lastDiscussionMessageCreatedAt', newsTime)];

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
