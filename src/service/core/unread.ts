import { minuteMs, toInstant } from '../../shared/days';
import { newsTimeOf } from '../../shared/derive/discussion';
import { unseenMessages } from './contents';
import { type Entity, held } from './entity';
import { createNotification, discussionNameData, discussionXml } from './notify';
import { sightOf } from './sight';
import type { Storage } from './storage';
import type { Work } from './work';

const patienceMs = 15 * minuteMs;

/** Messages of one chat that wait for one reader. */
export interface Unread {
  userId: string;
  discussionId: string;
  /** When the latest one became news. */
  createdAt: string;
  dueAt: string;
}

const keyOf = ({ userId, discussionId }: Pick<Unread, 'userId' | 'discussionId'>): string =>
  `${userId}/${discussionId}`;

const hasSeen = (user: Entity<'USER'>, { discussionId, createdAt }: Unread): boolean =>
  (user.discussions[discussionId]?.lastSeenDiscussionMessageCreatedAt ?? '') >= createdAt;

/** Starts the wait for the reader, unless it runs already or they have been told and have not looked since. */
export function noteUnread(work: Work, reader: Entity<'USER'>, message: Entity<'DISCUSSION_MESSAGE'>): void {
  const { storage, actor } = work;
  if (reader._id === actor.userId) return;
  const { discussionId } = message;
  const key = keyOf({ userId: reader._id, discussionId });
  const stillUnread = (area: 'unread' | 'unread-told'): Unread | undefined => {
    const text = storage.readRecord(area, key);
    const unread = text === undefined ? undefined : (JSON.parse(text) as Unread);
    return unread && !hasSeen(reader, unread) ? unread : undefined;
  };
  if (stillUnread('unread-told')) return;
  const dueAt = stillUnread('unread')?.dueAt ?? toInstant(Date.parse(actor.now) + patienceMs);
  const unread: Unread = { userId: reader._id, discussionId, createdAt: newsTimeOf(message), dueAt };
  storage.writeRecord('unread', key, JSON.stringify(unread));
}

export const dueUnread = (storage: Storage, now: string): Unread[] =>
  storage
    .findRecords('unread', '')
    .map(({ text }) => JSON.parse(text) as Unread)
    .filter(({ dueAt }) => dueAt <= now);

export function tellUnread(work: Work, unread: Unread): void {
  const { userId, discussionId } = unread;
  // A long round may still be at work when the next one begins.
  if (work.readRecord('unread', keyOf(unread)) === undefined) return;
  work.storage.writeRecord('unread', keyOf(unread), undefined);
  const chat = work.find('DISCUSSION', discussionId);
  if (!chat || sightOf(work, held('DISCUSSION', chat), userId) !== 'yes') return;
  // What was written may have been deleted meanwhile.
  if (!unseenMessages(work, discussionId, userId).some(({ type }) => type === 'USER')) return;
  work.storage.writeRecord('unread-told', keyOf(unread), JSON.stringify(unread));
  const nameData = discussionNameData(work, chat, userId);
  createNotification(work, userId, {
    type: 'UNREAD_DISCUSSION',
    data: { discussionId, discussionNameData: nameData },
    text: `You have unread messages in ${discussionXml(discussionId, nameData)}`,
  });
}
