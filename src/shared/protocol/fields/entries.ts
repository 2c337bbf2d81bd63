/** Records that stand in lists and fields of more than one kind of entity, and what all boards have in common. */
import type { Markup } from '../../html_text';
import type { PermissionMap } from '../permissions';
import type { ReactionEntry } from './reaction';

export type { ReactionEntry } from './reaction';

export interface Point {
  x: number;
  y: number;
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

/** One file or link of an entity. Some kinds know further types, so the type is any text. */
export interface AttachmentEntry {
  _id: string;
  addedBy: string;
  addedAt: string;
  filename: string;
  url: string;
  filesize: number | null;
  thumbnailUrl?: string | null;
  type: string;
  data?: unknown;
  mediumUrl?: string;
  mediumHeight?: number;
  mediumWidth?: number;
  /** In a chat: the text message that it was sent with. */
  discussionMessageId?: string;
}

/** The picture that a task or a branch shows; each kind adds settings of its own. */
export interface CoverImage {
  largeUrl: string;
  smallUrl: string | null;
  attachmentId?: string | null;
}

/** Something that an entity points to; `listPosition` orders the tasks of a branch. */
export interface LinkedEntity<Kind extends string = string> {
  entityId: string;
  entityType: Kind;
  listPosition?: number | null;
}

/** One comment; `text` may hold entity markup such as mentions. */
export interface CommentEntry {
  _id: string;
  addedBy: string;
  addedAt: string;
  notifiedUsers: { userId: string }[];
  attachments: { attachmentId: string }[];
  text: Markup;
  reactions?: ReactionEntry[];
}

export const Visibilities = { PRIVATE: 'PRIVATE', PUBLIC: 'PUBLIC' } as const;
export type Visibility = keyof typeof Visibilities;

/** Who of the ordinary members may delete what is on the board. */
export const DefaultPermissionGroupDeleteEntities = { YES: 'YES', CREATED_BY: 'CREATED_BY', NO: 'NO' } as const;
export type DefaultPermissionGroupDeleteEntity = keyof typeof DefaultPermissionGroupDeleteEntities;

/** Whether ordinary members may add members. */
export const DefaultPermissionGroupAddMembers = { YES: 'YES', NO: 'NO' } as const;
export type DefaultPermissionGroupAddMember = keyof typeof DefaultPermissionGroupAddMembers;

export interface BoardMember<G extends string = string> {
  _id: string;
  userId: string;
  permissionGroup: G;
  addedBy: string;
  addedAt: string;
}

/** The state of a live share. A field that the kind of board has no use for is left out. */
export interface Presentation {
  presenter: string;
  followers: string[];
  selected: string[];
  focused?: string | null;
  depth?: number | null;
  autohide?: boolean;
  fullscreen?: boolean;
  autozoom?: boolean;
  view?: string | null;
}

/** The fields that all three kinds of boards store. */
export interface BoardFields<G extends string = string> {
  name: string;
  description: Markup | null;
  members: BoardMember<G>[];
  archived: boolean;
  archivedAt: string | null;
  archivedBy: string | null;
  defaultPermissionGroupDeleteEntities: DefaultPermissionGroupDeleteEntity;
  defaultPermissionGroupAddMembers: DefaultPermissionGroupAddMember;
  visibility: Visibility;
  /** Visitors are asked for a password, which the service alone knows. */
  publicPasswordSet: boolean;
  presentation: Presentation | null;
  createdBy?: string;
  ownerUserId?: string;
  /** Set when the owner's account is inactive. */
  inactiveOwner?: boolean;
  permissions?: PermissionMap;
  previewImageUrl?: string | null;
  thumbnailUrl?: string | null;
  caption?: Markup | null;
  lastUpdatedBy?: string | null;
  lastUpdatedAt?: string | null;
  /** Language code of a product template. */
  language?: string | null;
  zuvoPartnerId?: string | null;
  /** The page of a product template on the web site. */
  url?: string | null;
  /** The template gallery gives it a prominent place. */
  featured?: boolean;
  /** The categories of the template gallery under which the board is filed. */
  documentCategoryIds?: string[];
  /** True while a step of undo or redo is applied. Never sent. */
  localUndoRedo?: boolean;
}

/** What a new board of any kind begins with. */
export const boardDefaults = (): BoardFields<never> => ({
  name: '',
  description: null,
  members: [],
  archived: false,
  archivedAt: null,
  archivedBy: null,
  defaultPermissionGroupDeleteEntities: 'YES',
  defaultPermissionGroupAddMembers: 'YES',
  visibility: 'PRIVATE',
  publicPasswordSet: false,
  presentation: null,
});
