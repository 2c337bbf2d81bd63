/** Records that stand in lists and fields of more than one kind of entity. */

/** A date as a person chose it: an instant with a time of day, or midnight UTC of the chosen day without one. */
export interface UserDate {
  date: string;
  hasTime: boolean;
  hideTime?: boolean;
}

export interface Point {
  x: number;
  y: number;
}

/** One emoji reaction. */
export interface ReactionEntry {
  addedBy: string;
  emoji: string;
  addedAt: string;
}

export const AttachmentTypes = {
  UPLOAD: 'UPLOAD',
  DROPBOX: 'DROPBOX',
  GOOGLE_DRIVE: 'GOOGLE_DRIVE',
  UNSPLASH: 'UNSPLASH',
  LINK: 'LINK',
  SKETCH: 'SKETCH',
  RICH_NOTES: 'RICH_NOTES',
} as const;
export type AttachmentType = keyof typeof AttachmentTypes;

/** One file or link of an entity. Some kinds know further types, so the type is any text. */
export interface AttachmentEntry {
  _id: string;
  addedBy: string;
  addedAt: string;
  filename: string;
  url: string;
  filesize: number | null;
  thumbnailUrl: string | null;
  type: string;
  data?: unknown;
  mediumUrl?: string;
  mediumHeight?: number;
  mediumWidth?: number;
}

/** One comment; `text` may hold entity markup such as mentions. */
export interface CommentEntry {
  _id: string;
  addedBy: string;
  addedAt: string;
  notifiedUsers: { userId: string }[];
  attachments: { attachmentId: string }[];
  text: string;
  reactions?: ReactionEntry[];
}
