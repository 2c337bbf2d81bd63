import type { AttachmentEntry } from './entries';

export const DiscussionTypes = {
  /** Two people, or one person's notes to themselves. */
  ONE_TO_ONE: 'ONE_TO_ONE',
  MULTI_USER: 'MULTI_USER',
  PROJECT: 'PROJECT',
  PAPER: 'PAPER',
  PROJECT_BOARD: 'PROJECT_BOARD',
  PULSE: 'PULSE',
  TOPIC: 'TOPIC',
  TASK: 'TASK',
} as const;
export type DiscussionType = keyof typeof DiscussionTypes;

export const DiscussionAttachmentTypes = {
  UPLOAD: 'UPLOAD',
  DROPBOX: 'DROPBOX',
  GOOGLE_DRIVE: 'GOOGLE_DRIVE',
  LINK: 'LINK',
  SKETCH: 'SKETCH',
} as const;

export interface DiscussionMember {
  /** Empty for somebody in a chat that is still being put together, who is known by address only. Never stored so. */
  userId: string;
  email?: string;
  fullname?: string;
  addedBy: string;
  addedAt: string;
}

/** A chat. That of a board has the board's members; its own list stays empty. */
export interface DiscussionFields {
  type: DiscussionType;
  name: string;
  members: DiscussionMember[];
  /** The board of a board's chat. */
  parentId?: string | null;
  createdBy?: string;
  /** An address or an emoji. */
  avatarUrl: string | null;
  avatarPalette: string | null;
  attachments: AttachmentEntry[];
  /** Kept by the service: when the latest message became news, and by user id how far in that order each member has read. */
  lastDiscussionMessageCreatedAt?: string | null;
  lastSeenDiscussionMessageCreatedAts: Record<string, string>;
}
