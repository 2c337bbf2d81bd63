import { isEqual } from '../../../shared/json';
import {
  arrivalOf,
  isNews,
  memberPatchesAfterMessage,
  newestMessagePatches,
  newsTimeOf,
  replyCountPatches,
} from '../../../shared/derive/discussion';
import { missingIn } from '../../../shared/missing_in';
import type { DiscussionMessageData, DiscussionNoticeType } from '../../../shared/protocol/fields/discussion_message';
import { newestMessages } from '../contents';
import { type Entity, held } from '../entity';
import { entityXml, userXml } from '../markup';
import { actorXml, discussionNameData, notify, notifyOfDiscussion } from '../notify';
import { acquaint, introduce, tellGivenNames } from '../people';
import { memberIds, readersOf } from '../sight';
import { noteUnread } from '../unread';
import type { Work } from '../work';

type Discussion = Entity<'DISCUSSION'>;

/** Writes into the chat what has happened to it. */
export function writeNotice(
  work: Work,
  discussionId: string,
  type: DiscussionNoticeType,
  text: string,
  data: DiscussionMessageData = {},
): void {
  const { userId, now } = work.actor;
  const notice = { type, i18nCompatible: true, sourceUserEntityXml: actorXml(work), ...data };
  const chat = work.find('DISCUSSION', discussionId);
  work.create('DISCUSSION_MESSAGE', {
    discussionId,
    type: 'NOTICE',
    createdBy: userId,
    ...(chat && isNews({ type: 'NOTICE', data: notice }) && arrivalOf(chat, now, now)),
    text,
    data: notice,
    notifiedUsers: [],
    reactions: [],
    replyDiscussionMessageId: null,
  });
}

export function afterDiscussion(work: Work, before: Discussion | undefined, after: Discussion): void {
  const { _id: id, type } = after;
  const user = actorXml(work);
  tellGivenNames(work, before, after);
  if (!before) {
    if (type === 'ONE_TO_ONE') {
      const [first, second] = memberIds(after);
      if (first && second) acquaint(work, first, [second]);
    }
    // Nothing is written into the chat of a board: it stays in the list of whoever has begun it all the same.
    const author = after.parentId && work.find('USER', work.actor.userId);
    if (author) {
      const patches = memberPatchesAfterMessage(author, after, work.actor.now);
      work.apply([{ type: 'USER', id: author._id, patches }], { isWhole: true });
    }
    if (type !== 'MULTI_USER') return;
    writeNotice(work, id, 'CREATED', `${user} created chat`);
    notifyOfDiscussion(work, after, memberIds(after), 'CREATED');
    return;
  }
  if (after.deleted || type === 'PULSE') return;
  const names = (list: readonly string[]): string[] => list.map((userId) => userXml(work.find('USER', userId)));
  const added = missingIn(memberIds(before), memberIds(after));
  const removed = missingIn(memberIds(after), memberIds(before));
  if (added.length) {
    const userEntites = names(added);
    writeNotice(work, id, 'MEMBER_ADDED', `${userEntites.join(', ')} joined`, { userEntites });
    notifyOfDiscussion(work, after, added, 'MEMBER_ADDED');
  }
  if (removed.length) {
    const userEntites = names(removed);
    writeNotice(work, id, 'MEMBER_REMOVED', `${userEntites.join(', ')} left`, { userEntites });
    notifyOfDiscussion(work, after, removed, 'MEMBER_REMOVED');
  }
  if (before.name !== after.name) {
    const [oldXml, newXml] = [before.name, after.name].map((name) => entityXml('DISCUSSION', id, name, true));
    writeNotice(work, id, 'NAME_UPDATED', `${user} changed name from ${oldXml} to ${newXml}`, {
      discussionNameData: discussionNameData(work, after),
      oldDiscussionNameData: discussionNameData(work, before),
    });
    notifyOfDiscussion(work, after, readersOf(work, held('DISCUSSION', after)), 'NAME_UPDATED', { before });
  }
  if (before.avatarUrl !== after.avatarUrl) {
    const { avatarUrl } = after;
    const text = `${user} ${avatarUrl ? 'changed' : 'removed'} chat image`;
    writeNotice(work, id, 'AVATAR_UPDATED', text, { avatarUrl });
  }
  noteAttachments(work, before, after);
}

/** Files that come with a message carry its id; the others would go unseen. */
function noteAttachments(work: Work, before: Discussion, after: Discussion): void {
  if (isEqual(before.attachments, after.attachments)) return;
  const old = new Set(before.attachments.map(({ _id }) => _id));
  const attachmentIds = after.attachments
    .filter((attachment) => !old.has(attachment._id) && !Reflect.get(attachment, 'discussionMessageId'))
    .map(({ _id }) => _id);
  if (attachmentIds.length === 0) return;
  const files = attachmentIds.length === 1 ? '1 attachment' : `${attachmentIds.length} attachments`;
  writeNotice(work, after._id, 'ATTACHMENT_ADDED', `${actorXml(work)} uploaded ${files}`, { attachmentIds });
  notifyOfDiscussion(work, after, readersOf(work, held('DISCUSSION', after)), 'ATTACHMENT_ADDED', { attachmentIds });
}

/** A message brings the chat up for every member; without it the receiver of a first message never sees the chat. */
export function afterDiscussionMessage(
  work: Work,
  before: Entity<'DISCUSSION_MESSAGE'> | undefined,
  message: Entity<'DISCUSSION_MESSAGE'>,
): void {
  countReply(work, before, message);
  const discussion = work.find('DISCUSSION', message.discussionId);
  if (!discussion) return;
  const { _id: id } = discussion;
  if (message.deleted && !before?.deleted) showNewest(work, discussion);
  if (before) return;
  const patches = newestMessagePatches(discussion, newsTimeOf(message));
  work.apply([{ type: 'DISCUSSION', id, patches }], { isWhole: true });
  for (const userId of readersOf(work, held('DISCUSSION', discussion))) {
    const user = work.find('USER', userId);
    if (!user) continue;
    const marks = memberPatchesAfterMessage(user, discussion, work.actor.now);
    work.apply([{ type: 'USER', id: userId, patches: marks }], { isWhole: true });
    if (message.type === 'USER' && discussion.type !== 'PULSE') noteUnread(work, user, message);
  }
  if (message.type === 'USER') notifyOfMessage(work, discussion, message);
}

/** Few hold the messages before the one that their lists have shown so far. */
function showNewest(work: Work, discussion: Discussion): void {
  const readers = readersOf(work, held('DISCUSSION', discussion));
  for (const [message, needing] of newestMessages(work, discussion._id, readers)) {
    const userIds = [...needing];
    const author = work.find('USER', message.createdBy);
    if (author && !readers.includes(author._id)) introduce(work, author, userIds);
    // One text for all: a message may be long, and its readers many.
    const shown = { type: 'DISCUSSION_MESSAGE', attributes: { ...message }, version: message.version } as const;
    work.tell(userIds, 'CREATE_ENTITY', shown);
  }
}

/** The message of the same chat that this one answers. */
function answeredMessage(work: Work, message: Entity<'DISCUSSION_MESSAGE'>): Entity<'DISCUSSION_MESSAGE'> | undefined {
  const post = work.find('DISCUSSION_MESSAGE', message.replyDiscussionMessageId);
  return post?.discussionId === message.discussionId ? post : undefined;
}

/** A post shows how many answers it has without holding them. */
function countReply(
  work: Work,
  before: Entity<'DISCUSSION_MESSAGE'> | undefined,
  message: Entity<'DISCUSSION_MESSAGE'>,
): void {
  const post = answeredMessage(work, message);
  const difference = Number(!message.deleted) - Number(before ? !before.deleted : false);
  if (!post || difference === 0) return;
  const patches = replyCountPatches(post, difference > 0 ? 1 : -1);
  work.update('DISCUSSION_MESSAGE', post._id, patches, { isWhole: true });
}

function notifyOfMessage(work: Work, discussion: Discussion, message: Entity<'DISCUSSION_MESSAGE'>): void {
  const isPulse = discussion.type === 'PULSE';
  const { replyDiscussionMessageId } = message;
  const data = {
    discussionId: discussion._id,
    discussionMessageId: message._id,
    ...(replyDiscussionMessageId && { replyDiscussionMessageId }),
  };
  const mentioned = message.notifiedUsers.map(({ userId }) => userId);
  const user = actorXml(work);
  const about = held('DISCUSSION_MESSAGE', message);
  notify(work, mentioned, about, {
    type: isPulse ? 'PULSE_MENTION' : 'DISCUSSION_MENTION',
    data,
    text: `${user} mentioned you in ${isPulse ? 'the pulse' : 'a chat message'}.`,
  });
  const post = isPulse ? answeredMessage(work, message) : undefined;
  if (post?.createdBy && !mentioned.includes(post.createdBy)) {
    notify(work, [post.createdBy], about, {
      type: 'PULSE',
      data: { ...data, type: 'COMMENT_ADDED' },
      text: `${user} answered your pulse.`,
    });
  }
}
