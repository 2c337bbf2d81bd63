import type { FolderDocumentRef, FolderFields } from '../protocol/fields/folder';
import type { Patch } from '../protocol/patch';
import { PatchBuilder } from '../protocol/patch_builder';

export const isFiled = (
  { documents }: Readonly<Pick<FolderFields, 'documents'>>,
  { entityType, entityId }: { entityType: string; entityId: string },
): boolean => documents.some((held) => held.entityType === entityType && held.entityId === entityId);

/** Takes a board or a folder out of the folder; no patches when it isn't in there. */
export const unfilePatches = (
  folder: Readonly<Pick<FolderFields, 'documents'>>,
  { entityType, entityId }: FolderDocumentRef,
): Patch[] =>
  isFiled(folder, { entityType, entityId })
    ? new PatchBuilder().removeByObject('documents', { entityType, entityId }).getPatches()
    : [];
