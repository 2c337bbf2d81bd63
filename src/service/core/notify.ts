import type { DiscussionNameData, NotificationData, NotificationType } from '../../shared/protocol/fields/notification';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { BoardKind, Entity, Held } from './entity';
import { entityXml, userXml, valueXml } from './markup';
import { findBoard } from './sight';
import type { Work } from './work';

interface Notice {
  type: NotificationType;
  data: NotificationData;
  /** Shown where the client has no words of its own. */
  text: string;
}

export function createNotification(work: Work, userId: string, { type, data, text }: Notice): void {
  const fields = { userId, type, data, text, timestamp: work.actor.now, dismissed: false };
  work.create('NOTIFICATION', fields, { isWhole: true });
}

/** Tells people of something that concerns them; nobody is told of what they did themselves. */
export function notify(work: Work, userIds: Iterable<string>, notice: Notice): void {
  for (const userId of new Set(userIds)) {
    if (userId !== work.actor.userId && work.find('USER', userId)) createNotification(work, userId, notice);
  }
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
  if (taskFeedItems.length === 0) return;
  const fresh: string[] = [];
  for (const userId of new Set(userIds)) {
    const [open] = work.linked('NOTIFICATION.openTask', `${userId}/${task._id}`);
    if (!open || userId === work.actor.userId) {
      fresh.push(userId);
      continue;
    }
    const builder = new PatchBuilder().update('timestamp', work.actor.now);
    builder.update('data/taskFeedItems', [...(open.data.taskFeedItems ?? []), ...taskFeedItems]);
    work.update('NOTIFICATION', open._id, builder.getPatches(), { isWhole: true });
  }
  notify(work, fresh, {
    type: 'TASK',
    data: { taskId: task._id, taskFeedItems, ...(task.projectId && { projectId: task.projectId }) },
    text: `${actorXml(work)} updated ${entityXml('TASK', task._id, task.name)}.`,
  });
}

const boardWords = {
  PROJECT: { id: 'projectId', xml: 'projectEntityXml', name: 'Task Board' },
  PAPER: { id: 'paperId', xml: 'paperEntityXml', name: 'Mind Map' },
  PROJECT_BOARD: { id: 'projectBoardId', xml: 'projectBoardEntityXml', name: 'Whiteboard' },
} as const;

export type BoardEvent = 'MEMBER_ADDED' | 'MEMBER_REMOVED' | 'MEMBER_PERMISSION_GROUP_UPDATED';

export function notifyOfBoard(
  work: Work,
  { kind, entity }: Held<BoardKind>,
  userIds: Iterable<string>,
  type: BoardEvent,
  permissionGroup?: string,
): void {
  const words = boardWords[kind];
  const user = actorXml(work);
  const board = entityXml(kind, entity._id, entity.name);
  const texts: Record<BoardEvent, string> = {
    MEMBER_ADDED: `${user} added you to ${words.name} ${board}.`,
    MEMBER_REMOVED: `${user} removed you from ${words.name} ${board}.`,
    MEMBER_PERMISSION_GROUP_UPDATED: `${user} changed your permission level on ${words.name} ${board} to ${valueXml(permissionGroup)}.`,
  };
  const data: NotificationData = {
    type,
    [words.id]: entity._id,
    [words.xml]: board,
    sourceUserEntityXml: user,
    addedByUserEntityXml: user,
    ...(permissionGroup && { permissionGroup }),
    ...(kind === 'PAPER' && entity.type === 'TEMPLATE' && { isTemplate: true }),
  };
  notify(work, userIds, { type: kind, data, text: texts[type] });
}

/** What a chat is called when its text is read without the chat. An unnamed one has the names of the others. */
export function discussionNameData(work: Work, discussion: Entity<'DISCUSSION'>, readerId = ''): DiscussionNameData {
  const { type, name, parentId, members } = discussion;
  const boardName = findBoard(work, parentId)?.entity.name;
  const userNames = members
    .filter(({ userId }) => userId !== readerId)
    .flatMap(({ userId }) => work.find('USER', userId)?.fullname ?? []);
  return { discussionType: type, discussionName: name, ...(boardName !== undefined && { boardName }), userNames };
}

const chatTexts = {
  CREATED: 'added you to',
  MEMBER_ADDED: 'added you to',
  MEMBER_REMOVED: 'removed you from',
} as const;

export function notifyOfDiscussion(
  work: Work,
  discussion: Entity<'DISCUSSION'>,
  userIds: Iterable<string>,
  type: keyof typeof chatTexts,
): void {
  const user = actorXml(work);
  for (const userId of userIds) {
    const nameData = discussionNameData(work, discussion, userId);
    const name = nameData.discussionName || (nameData.userNames ?? []).join(', ');
    const data: NotificationData = {
      type,
      discussionId: discussion._id,
      discussionNameData: nameData,
      sourceUserEntityXml: user,
      addedByUserEntityXml: user,
    };
    const text = `${user} ${chatTexts[type]} ${entityXml('DISCUSSION', discussion._id, name)}.`;
    notify(work, [userId], { type: 'DISCUSSION', data, text });
  }
}

/** A meeting calls everybody who can join it. */
export function notifyOfMeeting(work: Work, meeting: Entity<'VIDEO_MEETING'>, userIds: Iterable<string>): void {
  const { _id, entityType, entityId, videoServiceType } = meeting;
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
  const text = `${user} started a meeting in ${entityXml(entityType, entityId, entity?.name || 'your chat')}.`;
  notify(work, userIds, { type: 'VIDEO_MEETING_STARTED', data, text });
}

interface Commented {
  readonly comments: readonly { _id: string; notifiedUsers?: readonly { userId: string }[] }[];
}

/** People who are mentioned in the comments that a change has added. */
function mentions(before: Commented, after: Commented): { commentId: string; userIds: string[] }[] {
  const old = new Set(before.comments.map(({ _id }) => _id));
  return after.comments
    .filter(({ _id }) => !old.has(_id))
    .map(({ _id, notifiedUsers = [] }) => ({ commentId: _id, userIds: notifiedUsers.map(({ userId }) => userId) }));
}

export function notifyMentionedOnBoard(
  work: Work,
  one: Held<'PAPER_ITEM' | 'PROJECT_BOARD_ITEM'>,
  before: Commented,
  readers: readonly string[],
): void {
  const { kind, entity } = one;
  const place = kind === 'PAPER_ITEM' ? 'paperItemId' : 'projectBoardItemId';
  const name = (kind === 'PAPER_ITEM' ? entity.text : (entity.plainText ?? entity.name)) ?? '';
  for (const { commentId, userIds } of mentions(before, entity)) {
    notify(
      work,
      userIds.filter((id) => readers.includes(id)),
      {
        type: kind === 'PAPER_ITEM' ? 'PAPER_ITEM_MENTION' : 'PROJECT_BOARD_ITEM_MENTION',
        data: { [place]: entity._id, commentId },
        text: `${actorXml(work)} mentioned you in a comment on ${entityXml(kind, entity._id, name)}.`,
      },
    );
  }
}

export function notifyMentionedInTask(
  work: Work,
  before: Commented,
  after: Entity<'TASK'>,
  feedItems: readonly Entity<'TASK_FEED_ITEM'>[],
  readers: readonly string[],
): string[] {
  const mentioned: string[] = [];
  for (const { commentId, userIds } of mentions(before, after)) {
    const item = feedItems.find(({ data }) => data.value === commentId);
    const seeing = userIds.filter((id) => readers.includes(id));
    mentioned.push(...seeing);
    notify(work, seeing, {
      type: 'MENTION',
      data: { taskId: after._id, taskFeedItems: item ? [{ taskFeedItemId: item._id }] : [] },
      text: `${actorXml(work)} mentioned you in a comment on ${entityXml('TASK', after._id, after.name)}.`,
    });
  }
  return mentioned;
}
