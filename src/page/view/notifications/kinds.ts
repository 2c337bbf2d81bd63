/*
 * Picks the view class for a notification by its type and makes the view. Several types may share
 * a class, which then tells them apart by its model. A type without an entry gets the base class,
 * so a new type works at once with sentence, time and dismissal, and needs an entry here only for
 * details or an action.
 */
import type { NotificationType } from '../../../shared/protocol/fields/notification';
import { ViewNotificationItemMention, ViewNotificationMessage, ViewNotificationPaperItem } from './comment_kinds';
import {
  ViewNotificationAccountLink,
  ViewNotificationContactInvite,
  ViewNotificationVideoMeetingStarted,
} from './invite_kinds';
import { type NotificationOptions, ViewNotification } from './notification';
import { ViewNotificationDependantTasks, ViewNotificationInboxTask, ViewNotificationTask } from './task_kinds';

/** All others are a sentence and no more. */
const views = new Map<NotificationType, new (options: NotificationOptions) => ViewNotification>([
  ['TASK', ViewNotificationTask],
  ['MENTION', ViewNotificationTask],
  ['DEPENDANT_TASKS', ViewNotificationDependantTasks],
  ['INBOX_TASK', ViewNotificationInboxTask],
  ['DISCUSSION_MENTION', ViewNotificationMessage],
  ['PULSE_MENTION', ViewNotificationMessage],
  ['PULSE', ViewNotificationMessage],
  ['PAPER_ITEM_MENTION', ViewNotificationItemMention],
  ['PROJECT_BOARD_ITEM_MENTION', ViewNotificationItemMention],
  ['PAPER_ITEM', ViewNotificationPaperItem],
  ['CONTACT_INVITE', ViewNotificationContactInvite],
  ['DOCUMENT_TRANSFER_CREATED', ViewNotificationAccountLink],
  ['PROJECT_TRANSFER_CREATED', ViewNotificationAccountLink],
  ['PRO_TEAM_INVITE_CREATED', ViewNotificationAccountLink],
  ['EVERNOTE_REAUTH', ViewNotificationAccountLink],
  ['VIDEO_MEETING_STARTED', ViewNotificationVideoMeetingStarted],
]);

/**
 * The view comes back neither loaded nor drawn: the caller has to call start, which does both.
 */
export const makeNotificationView = (options: NotificationOptions): ViewNotification =>
  new (views.get(options.model.get('type')) ?? ViewNotification)(options);
