/*
 * Stores the notifications by which people learn of changes to tasks, boards, chats and of
 * meetings that start. The notifyOf functions build a notice, made of a type, data for the client
 * and a fallback sentence, and pass it to notify. That narrows the recipients to those who can
 * read the entity and creates one record per person. Tasks take a second path: somebody with an
 * open notification about the task gets that one extended instead. The actor in work supplies both
 * the author named in the sentence and the timestamp.
 */
import { updatePatch } from '../../shared/derive/change';
import type { DiscussionNameData, NotificationData, NotificationType } from '../../shared/protocol/fields/notification';
import { type BoardKind, type Entity, type Held, held } from './entity';
import { entityXml, userXml, valueXml } from './markup';
import { namesFor } from './named';
import { findBoard, memberIds, readersOf } from './sight';
import type { Work } from './work';

interface Notice {
  type: NotificationType;
  data: NotificationData;
  /** Shown where the client has no words of its own. */
  text: string;
}

/**
 * Checks neither the recipient nor what they may see, so whoever calls it directly has to settle
 * both first.
 */
export function createNotification(work: Work, userId: string, { type, data, text }: Notice): void {
  const fields = { userId, type, data, text, timestamp: work.actor.now, dismissed: false };
  work.create('NOTIFICATION', fields, { isWhole: true });
}

/**
 * Tells people of something that concerns them, as far as they see what it is about. That is left out only where they are told that
 * they no longer do, or of a person. Nobody is told of what they did themselves.
 */
export function notify(
  work: Work,
  userIds: Iterable<string>,
  about: Held | undefined,
  notice: Notice | ((userId: string) => Notice),
): void {
  for (const userId of amongReaders(work, userIds, about)) {
    // An id without a USER record is passed over, so callers may hand in ids they haven't looked
    // up.
    if (userId === work.actor.userId || !work.find('USER', userId)) continue;
    // A function is called only after the checks, once per recipient, so wording that depends on
    // the reader is built just for those who get it.
    createNotification(work, userId, typeof notice === 'function' ? notice(userId) : notice);
  }
}

/** Each once, without those who don't see the entity. */
export function amongReaders(work: Work, userIds: Iterable<string>, one: Held | undefined): string[] {
  // The first place of each id is kept: b, a, b becomes b, a.
  const ids = [...new Set(userIds)];
  // Without an entity there is nothing to check against, so all ids pass; with no ids the readers
  // needn't be worked out.
  if (!one || !ids.length) return ids;
  const readers = new Set(readersOf(work, one));
  return ids.filter((id) => readers.has(id));
}

export const actorXml = (work: Work): string => userXml(work.find('USER', work.actor.userId));

/** What happens to a task goes into the one notification about it that is still open, which then comes up again. */
export function notifyOfTask(
  work: Work,
  task: Entity<'TASK'>,
  userIds: Iterable<string>,
  feedItems: readonly Entity<'TASK_FEED_ITEM'>[],
): void {
  const taskFeedItems = feedItems.map(({ _id }) => ({ taskFeedItemId: _id }));
  // Without a feed item there is nothing to point to, so no open notification is moved up either.
  if (taskFeedItems.length === 0) return;
  const fresh: string[] = [];
  const about = held('TASK', task);
  for (const userId of amongReaders(work, userIds, about)) {
    const [open] = work.linked('NOTIFICATION.openTask', `${userId}/${task._id}`);
    // The actor counts as fresh even with an open notification: that one stays as it is, and
    // notify drops them below.
    if (!open || userId === work.actor.userId) {
      fresh.push(userId);
      continue;
    }
    // New items go behind those already listed: an open notification with items a and b gets c as
    // a, b, c. Its other data is kept.
    const data: NotificationData = {
      ...open.data,
      taskFeedItems: [...(open.data.taskFeedItems ?? []), ...taskFeedItems],
    };
    // Only time and data change; the type and the sentence remain those of the first event.
    const patches = [updatePatch('timestamp', work.actor.now), updatePatch('data', data)];
    work.update('NOTIFICATION', open._id, patches, { isWhole: true });
  }
  notify(work, fresh, about, {
    type: 'TASK',
    data: { taskId: task._id, taskFeedItems, ...(task.projectId && { projectId: task.projectId }) },
    text: `${actorXml(work)} updated ${entityXml('TASK', task._id, task.name)}.`,
  });
}

/**
 * The keys under which the client finds a board in the data, and the word for it in the sentence.
 */
const boardWords = {
  PROJECT: { id: 'projectId', xml: 'projectEntityXml', oldXml: 'oldProjectEntityXml', name: 'Task Board' },
  PAPER: { id: 'paperId', xml: 'paperEntityXml', oldXml: 'oldPaperEntityXml', name: 'Mind Map' },
  PROJECT_BOARD: {
    id: 'projectBoardId',
    xml: 'projectBoardEntityXml',
    oldXml: 'oldProjectBoardEntityXml',
    name: 'Whiteboard',
  },
} as const;

/** What is said before the board's name. */
const boardTexts = {
  MEMBER_ADDED: 'added you to',
  MEMBER_REMOVED: 'removed you from',
  MEMBER_PERMISSION_GROUP_UPDATED: 'changed your permission level on',
  NAME_UPDATED: 'changed name of',
  ARCHIVED: 'archived',
  UNARCHIVED: 'unarchived',
  DELETED: 'deleted',
  UNDELETED: 'undeleted',
  VISIBILITY_UPDATED: 'changed visibility of',
  INVITE_TO_PRESENTATION: 'is Live Sharing the',
} as const;

/**
 * These names are also stored as the type within the data, so renaming one changes the records,
 * not just the code.
 */
export type BoardEvent = keyof typeof boardTexts;

export function notifyOfBoard(
  work: Work,
  board: Held<BoardKind>,
  userIds: Iterable<string>,
  type: BoardEvent,
  { permissionGroup, oldName }: { permissionGroup?: string; oldName?: string } = {},
): void {
  const { kind, entity } = board;
  const words = boardWords[kind];
  const user = actorXml(work);
  // A renaming keeps both names as they were then.
  const name = entityXml(kind, entity._id, entity.name, oldName !== undefined);
  const old = oldName === undefined ? undefined : entityXml(kind, entity._id, oldName, true);
  // Taken only for this event, as a value here would also end up in the sentence of any other.
  const visibility = type === 'VISIBILITY_UPDATED' ? entity.visibility : undefined;
  const data: NotificationData = {
    type,
    [words.id]: entity._id,
    [words.xml]: name,
    sourceUserEntityXml: user,
    addedByUserEntityXml: user,
    ...(type === 'INVITE_TO_PRESENTATION' && { presenterUserEntityXml: user }),
    ...(old && { [words.oldXml]: old }),
    ...(visibility && { visibility }),
    ...(permissionGroup && { permissionGroup }),
    ...(kind === 'PAPER' && entity.type === 'TEMPLATE' && { isTemplate: true }),
  };
  const value = permissionGroup ?? visibility;
  // A renaming from A to B reads "A to B", a new permission level or visibility V reads "B to V",
  // and any other event just "B".
  const what = old ? `${old} to ${name}` : value ? `${name} to ${valueXml(value)}` : name;
  const text = `${user} ${boardTexts[type]} ${words.name} ${what}.`;
  // Somebody removed would be filtered out as no longer a reader, so no board is passed then. The
  // notice's type is the kind of board; the event itself stands in the data.
  notify(work, userIds, type === 'MEMBER_REMOVED' ? undefined : board, { type: kind, data, text });
}

/** What a chat is called when its text is read without the chat. An unnamed one has the names of the others. */
export function discussionNameData(work: Work, discussion: Entity<'DISCUSSION'>, readerId = ''): DiscussionNameData {
  const { type, name, parentId, members } = discussion;
  const boardName = findBoard(work, parentId)?.entity.name;
  // With members a, b and c, reader a gets the names of b and c. The default reader, an empty id,
  // takes nobody out, so all three are named.
  const together = memberIds({ members });
  const others = together.filter((userId) => userId !== readerId);
  const names = namesFor(work, readerId, others, together.includes(readerId) ? together : []);
  // Both lists come from one map, so the name at an index belongs to the id at the same index.
  const people = { userNames: [...names.values()], userIds: [...names.keys()] };
  return { discussionType: type, discussionName: name, ...(boardName !== undefined && { boardName }), ...people };
}

/**
 * Two events share their words; the type in the data still tells them apart.
 */
const chatTexts = {
  CREATED: 'added you to',
  MEMBER_ADDED: 'added you to',
  MEMBER_REMOVED: 'removed you from',
  NAME_UPDATED: 'changed name of chat',
  ATTACHMENT_ADDED: 'uploaded attachments to',
} as const;

/**
 * An empty chat name counts as none. Then the board's name is used, and without a board the
 * people's names, as in "A, B".
 */
export const discussionXml = (id: string, { discussionName, boardName, userNames = [] }: DiscussionNameData): string =>
  entityXml('DISCUSSION', id, discussionName || (boardName ?? userNames.join(', ')));

export function notifyOfDiscussion(
  work: Work,
  discussion: Entity<'DISCUSSION'>,
  userIds: Iterable<string>,
  type: keyof typeof chatTexts,
  { before, attachmentIds }: { before?: Entity<'DISCUSSION'>; attachmentIds?: string[] } = {},
): void {
  const user = actorXml(work);
  const about = type === 'MEMBER_REMOVED' ? undefined : held('DISCUSSION', discussion);
  // Built for each recipient, because an unnamed chat is called after its members without the
  // reader.
  notify(work, userIds, about, (userId) => {
    const nameData = discussionNameData(work, discussion, userId);
    const data: NotificationData = {
      type,
      discussionId: discussion._id,
      discussionNameData: nameData,
      sourceUserEntityXml: user,
      addedByUserEntityXml: user,
      ...(before && { oldDiscussionNameData: discussionNameData(work, before, userId) }),
      ...(attachmentIds && { attachmentIds }),
    };
    const text = `${user} ${chatTexts[type]} ${discussionXml(discussion._id, nameData)}.`;
    return { type: 'DISCUSSION', data, text };
  });
}

/** A meeting calls everybody who can join it. */
export function notifyOfMeeting(work: Work, meeting: Entity<'VIDEO_MEETING'>, userIds: Iterable<string>): void {
  const { _id, entityType, entityId, videoServiceType } = meeting;
  // A meeting that belongs to no place has nothing to name or link to, so nobody is told.
  if (!entityType || !entityId) return;
  const user = actorXml(work);
  const place = { DISCUSSION: 'discussionId', PAPER: 'paperId', PROJECT: 'projectId' }[entityType];
  const entity = work.find(entityType, entityId);
  const data: NotificationData = {
    type: 'VIDEO_MEETING_STARTED',
    videoMeetingId: _id,
    [place]: entityId,
    sourceUserEntityXml: user,
    ...(videoServiceType && { videoServiceType }),
  };
  // The fallback serves both a place that isn't found and one with an empty name, such as an
  // unnamed chat.
  const text = `${user} started a meeting in ${entityXml(entityType, entityId, entity?.name || 'your chat')}.`;
  // Who may be told is decided by the meeting's own readers, not by looking at the place here.
  notify(work, userIds, held('VIDEO_MEETING', meeting), { type: 'VIDEO_MEETING_STARTED', data, text });
}
