import type { DateReminderType, RemindBeforeType } from './date_reminder';
import type { DiscussionType } from './discussion';
import type { UserDate } from './user_date';
import type { VideoServiceType } from './video_meeting';

const types = [
  'TASK',
  'MENTION',
  'CONGRATS',
  'REMINDER',
  'PROJECT',
  'INBOX_TASK',
  'DISCUSSION',
  'UNREAD_DISCUSSION',
  'DISCUSSION_MENTION',
  'VIDEO_MEETING_STARTED',
  'DOCUMENT_TRANSFER_CREATED',
  'PROJECT_TRANSFER_CREATED',
  'PRO_TEAM_INVITE_CREATED',
  'PRO_TEAM_INVITE_REVOKED',
  'EVERNOTE_REAUTH',
  'CONTACT_INVITE',
  'PAPER',
  'PAPER_ITEM',
  'PAPER_ITEM_MENTION',
  'USER_GROUP',
  'PULSE',
  'PULSE_MENTION',
  'PROJECT_BOARD',
  'PROJECT_BOARD_ITEM_MENTION',
  'DEPENDANT_TASKS',
] as const;
export type NotificationType = (typeof types)[number];

export const NotificationTypes = Object.fromEntries(types.map((type) => [type, type])) as {
  [K in NotificationType]: K;
};

/** Where a task that came into the inbox from outside was made. */
export const NotificationOriginTypes = {
  EMAIL: 'EMAIL',
  TAVORELL: 'TAVORELL',
  GMAIL_GADGET: 'GMAIL_GADGET',
  OUTLOOK: 'OUTLOOK',
  EVERNOTE: 'EVERNOTE',
} as const;
export type NotificationOriginType = keyof typeof NotificationOriginTypes;

/** What a chat is called, for texts that outlive the chat or come before it. */
export interface DiscussionNameData {
  discussionType?: DiscussionType;
  /** The name that a person gave the chat. */
  discussionName?: string;
  /** The name of a board's chat. */
  boardName?: string;
  /** The members of an unnamed chat, without the reader. */
  userNames?: string[];
  /** Who they are, in the same order. */
  userIds?: string[];
}

/** What a notification is about. Names ending in "Xml" hold entity markup. */
export interface NotificationData {
  /** What happened, such as `NAME_UPDATED`. */
  type?: string;
  taskId?: string;
  projectId?: string;
  paperId?: string;
  paperItemId?: string;
  projectBoardId?: string;
  projectBoardItemId?: string;
  discussionId?: string;
  discussionMessageId?: string;
  replyDiscussionMessageId?: string;
  commentId?: string;
  userGroupId?: string;
  videoMeetingId?: string;
  inviterUserId?: string;
  /** The latest one comes last. */
  taskFeedItems?: { taskFeedItemId: string }[];
  isTemplate?: boolean;
  origin?: NotificationOriginType;
  /** A path on the account site. */
  url?: string;
  numberMessagesReceived?: number;
  numberTasksReceived?: number;
  sourceUserEntityXml?: string;
  addedByUserEntityXml?: string;
  presenterUserEntityXml?: string;
  paperEntityXml?: string;
  oldPaperEntityXml?: string;
  projectEntityXml?: string;
  oldProjectEntityXml?: string;
  projectBoardEntityXml?: string;
  oldProjectBoardEntityXml?: string;
  userGroupEntityXml?: string;
  oldUserGroupEntityXml?: string;
  taskEntityXml?: string;
  taskName?: string;
  visibility?: string;
  permissionGroup?: string;
  videoServiceType?: VideoServiceType;
  attachmentIds?: string[];
  discussionNameData?: DiscussionNameData;
  oldDiscussionNameData?: DiscussionNameData;
  notes?: string;
  reminderData?: {
    type: DateReminderType;
    remindBeforeDuration: number;
    remindBeforeType: RemindBeforeType;
    remindBeforeAtTime?: string | null;
    /** The start or due date at the time of the notice. */
    date?: UserDate;
  };
  /** The last one is the latest. */
  congratsUserIds?: string[];
  congratsUserNames?: string[];
}

/** Made by the service; a client only dismisses it. */
export interface NotificationFields {
  type: NotificationType;
  data: NotificationData;
  /** Entity markup, shown where the client builds no text of its own. */
  text: string;
  /** The latest activity; it moves on while the notification stands. */
  timestamp: string;
  dismissed: boolean;
}
