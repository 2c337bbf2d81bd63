import type { PermissionMap } from '../permissions';

export const folderDocumentTypes = ['PAPER', 'PROJECT', 'PROJECT_BOARD', 'FOLDER'] as const;
export type FolderDocumentType = (typeof folderDocumentTypes)[number];

/** A board or a folder that is filed in a folder. */
export interface FolderDocumentRef {
  entityType: FolderDocumentType;
  entityId: string;
}

export interface FolderCoverImage {
  largeUrl: string;
  smallUrl: string | null;
}

export interface FolderFields {
  name: string;
  documents: FolderDocumentRef[];
  coverImage: FolderCoverImage | null;
  createdBy?: string;
  permissions?: PermissionMap;
  lastUpdatedBy?: string | null;
  lastUpdatedAt?: string | null;
}
