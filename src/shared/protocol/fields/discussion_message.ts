import type { Markup } from '../../html_text';
import type { ReactionEntry } from './entries';
import type { DiscussionNameData } from './notification';
import type { VideoServiceType } from './video_meeting';

/** `USER`: somebody wrote it. `NOTICE`: the service tells what happened to the chat. */
export const DiscussionMessageTypes = { USER: 'USER', NOTICE: 'NOTICE' } as const;
export type DiscussionMessageType = keyof typeof DiscussionMessageTypes;

export const DiscussionNoticeTypes = {
  CREATED: 'CREATED',
  NAME_UPDATED: 'NAME_UPDATED',
  AVATAR_UPDATED: 'AVATAR_UPDATED',
  ATTACHMENT_ADDED: 'ATTACHMENT_ADDED',
  MEMBER_REMOVED: 'MEMBER_REMOVED',
  MEMBER_ADDED: 'MEMBER_ADDED',
  VIDEO_MEETING_STARTED: 'VIDEO_MEETING_STARTED',
  VIDEO_MEETING_FINISHED: 'VIDEO_MEETING_FINISHED',
} as const;
export type DiscussionNoticeType = keyof typeof DiscussionNoticeTypes;

export interface DiscussionMessageData {
  /** Elements of the chat's `attachments`. */
  attachmentIds?: string[];
  /** The rest belongs to notices. Names ending in "Xml" hold entity markup. */
  type?: DiscussionNoticeType;
  i18nCompatible?: boolean;
  sourceUserEntityXml?: string;
  discussionNameData?: DiscussionNameData;
  oldDiscussionNameData?: DiscussionNameData;
  avatarUrl?: string | null;
  /** Spelt so by the service. */
  userEntites?: string[];
  userEntity?: string;
  videoServiceType?: VideoServiceType;
}

export interface DiscussionMessageFields {
  discussionId: string;
  type: DiscussionMessageType;
  createdBy?: string;
  /**
   * When it reached the service, if the chat had a newer message by then; kept by the service. It stands where it was written, and
   * is news from this time on.
   */
  arrivedAt?: string;
  text: Markup;
  /** The same as plain text, for searching. */
  cleanText?: string;
  data: DiscussionMessageData;
  notifiedUsers: { userId: string }[];
  reactions: ReactionEntry[];
  /** The message that this one answers. */
  replyDiscussionMessageId: string | null;
  /** How many messages answer this one; kept by the service. */
  replyCount?: number;
}
