import type { NotificationData, NotificationType } from '../../shared/protocol/fields/notification';
import type { EntityStore } from '../collection/entities';
import type { Notification } from './notification';
import { paperText, projectBoardText, projectText } from './notification_text/boards';
import { discussionText, unreadDiscussionText, userGroupText } from './notification_text/people';
import { congratsText, inboxTaskText, reminderText } from './notification_text/tasks';

type Builder = (data: NotificationData) => string | undefined;

/** Only where the record names the place of the meeting. */
function meetingText(data: NotificationData): string | undefined {
  if (data.discussionNameData) return discussionText(data);
  if (data.paperEntityXml) return paperText(data);
  return data.projectEntityXml ? projectText(data) : undefined;
}

const builders = new Map<NotificationType, Builder>([
  ['DISCUSSION', discussionText],
  ['UNREAD_DISCUSSION', unreadDiscussionText],
  ['INBOX_TASK', inboxTaskText],
  ['PAPER', paperText],
  ['PROJECT', projectText],
  ['PROJECT_BOARD', projectBoardText],
  ['REMINDER', reminderText],
  ['CONGRATS', congratsText],
  ['USER_GROUP', userGroupText],
  ['VIDEO_MEETING_STARTED', meetingText],
]);

/** Entity markup in the person's language; nothing where only the service has words for it. */
export const getText = ({ type, data = {} }: { type: NotificationType; data?: NotificationData }): string | undefined =>
  builders.get(type)?.(data);

/** What the feed and the desktop tell of a notification, as entity markup. */
export function getNotificationText(store: EntityStore, notification: Notification): string {
  const { type, data, text } = notification.attributes;
  const isTemplate = store.getCollection('PAPER').get(data.paperId)?.isTypeTemplate();
  return getText({ type, data: isTemplate ? { ...data, isTemplate } : data }) ?? text;
}
