/*
 * Chooses the icon, and at times a colour, for a notification. An inbox task takes the mark of
 * where it came from if that is known; the rest go by their type, with a general icon for types
 * that have no entry.
 */
import type { NotificationOriginType, NotificationType } from '../../../shared/protocol/fields/notification';
import type { Notification } from '../../model/notification';

interface Icon {
  /** What follows "icon-". */
  name: string;
  /** That of another product's mark. */
  color?: string;
}

/**
 * Shared by tasks that came from there and by the request to authorize again, so both look the
 * same.
 */
const evernote = { name: 'hv_export_evernote', color: '#42c674' };

const origins: Record<NotificationOriginType, Icon> = {
  EMAIL: { name: 'email' },
  EVERNOTE: evernote,
  GMAIL_GADGET: { name: 'hv_export_gmail', color: '#e35a45' },
  TAVORELL: { name: 'hv_export_tvl', color: '#4154ff' },
  OUTLOOK: { name: 'hv_export_outlook', color: '#0a8acf' },
};

const names: Partial<Record<NotificationType, string>> = {
  TASK: 'done',
  DEPENDANT_TASKS: 'gantt',
  INBOX_TASK: 'inbox',
  REMINDER: 'reminder',
  CONGRATS: 'heart',
  MENTION: 'mention',
  DISCUSSION_MENTION: 'mention',
  PAPER_ITEM_MENTION: 'mention',
  PROJECT_BOARD_ITEM_MENTION: 'mention',
  PULSE_MENTION: 'mention',
  PULSE: 'pulse',
  PAPER_ITEM: 'comment',
  DISCUSSION: 'chat',
  UNREAD_DISCUSSION: 'chat',
  VIDEO_MEETING_STARTED: 'video',
  PAPER: 'mind-map',
  PROJECT: 'task-board',
  PROJECT_BOARD: 'whiteboard',
  USER_GROUP: 'teams',
  CONTACT_INVITE: 'add-user',
  PRO_TEAM_INVITE_CREATED: 'teams',
  PRO_TEAM_INVITE_REVOKED: 'teams',
  DOCUMENT_TRANSFER_CREATED: 'move',
  PROJECT_TRANSFER_CREATED: 'move',
};

/**
 * An INBOX_TASK with origin EMAIL gives 'email' without a colour. With no origin, or one that
 * isn't in the table, it falls through to 'inbox'. A type missing from names gives
 * 'notifications'.
 */
export function iconOf({ attributes: { type, data } }: Notification): Icon {
  if (type === 'EVERNOTE_REAUTH') return evernote;
  return (type === 'INBOX_TASK' && data.origin && origins[data.origin]) || { name: names[type] ?? 'notifications' };
}
