import { lastUpdatedStamps } from '../../shared/derive/board';
import { updatePatch } from '../../shared/derive/change';
import { isFiled, unfilePatches } from '../../shared/derive/folder';
import { i18n } from '../../shared/i18n/current';
import { isEqual } from '../../shared/json';
import type {
  FolderCoverImage,
  FolderDocumentRef,
  FolderDocumentType,
  FolderFields,
} from '../../shared/protocol/fields/folder';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Model } from '../base/halvoran/model';
import { serverNow } from '../base/server_time/server_time';
import { sendWebEvent } from '../base/tracking/web_analytics';
import type { EntityStore } from '../collection/entities';
import { newestFirstKey } from './board';
import type { Paper } from './paper';
import type { Project } from './project';
import type { ProjectBoard } from './project_board';
import { isBoardKind } from './user_boards';
import { updateUser } from './user_state';

const defaults = (): FolderFields => ({ name: '', documents: [], coverImage: null });

/** Boards and further folders that a person filed together. It only names them: they live without it. */
export class Folder extends Model<FolderFields> {
  constructor(attributes: Partial<EntityRecord<'FOLDER'>> = {}) {
    super('FOLDER', defaults(), attributes);
  }

  getName(): string {
    return this.get('name');
  }

  getTypeLabel(): string {
    return i18n.getSingular('Folder');
  }

  getDocuments(): FolderDocumentRef[] {
    return this.get('documents');
  }

  getDocumentIds(entityType: FolderDocumentType): string[] {
    return this.getDocuments()
      .filter((document) => document.entityType === entityType)
      .map(({ entityId }) => entityId);
  }

  /** The boards of one kind in the order of filing; without a kind the mind maps, the task boards and the whiteboards. */
  getDocumentModels(entityManager: EntityStore, entityType?: string): (Paper | Project | ProjectBoard)[] {
    const kinds = entityType === undefined ? (['PAPER', 'PROJECT', 'PROJECT_BOARD'] as const) : [entityType];
    return kinds.flatMap((kind): (Paper | Project | ProjectBoard)[] => {
      if (!isBoardKind(kind)) throw new Error(`FolderModel.getDocumentModels: Unsupported entity type '${kind}'`);
      const boards = entityManager.getCollection(kind);
      return this.getDocumentIds(kind)
        .map((id) => boards.get(id))
        .filter((board) => board !== undefined);
    });
  }

  getCoverImage(): FolderCoverImage | null {
    return this.get('coverImage');
  }

  hasCoverImage(): boolean {
    return Boolean(this.getCoverImage());
  }

  getCoverImageLargeUrl(): string | undefined {
    return this.getCoverImage()?.largeUrl;
  }

  getDeleted(): boolean {
    return this.get('deleted');
  }

  getCreatedAt(): string {
    return this.get('createdAt');
  }

  getLastUpdatedBy(): string | null | undefined {
    return this.get('lastUpdatedBy');
  }

  getLastUpdatedAt(): string | null | undefined {
    return this.get('lastUpdatedAt');
  }

  /** The three keys below put the latest first in a rising order; 0 stands for "never". */
  getLastOpenedAtTimestamp({ user }: EntityStore): number {
    return newestFirstKey(user?.getFolderSettings2(this.id)?.lastOpenedAt);
  }

  getCreatedAtTimestamp(): number {
    return newestFirstKey(this.getCreatedAt());
  }

  getLastUpdatedAtTimestamp(): number {
    return newestFirstKey(this.getLastUpdatedAt());
  }

  isFavorite({ user }: EntityStore): boolean {
    return user?.getFolderSettings2(this.id)?.favorite === true;
  }

  /** A mark of the user, not of the folder. */
  setFavorite(entityManager: EntityStore, isFavorite: boolean): void {
    if (isFavorite === this.isFavorite(entityManager)) return;
    const builder = new PatchBuilder().updateByKey('folderSettings2', this.id, 'favorite', isFavorite);
    updateUser(entityManager, builder.getPatches());
  }

  setName(entityManager: EntityStore, name: string): void {
    if (name === this.getName()) return;
    sendWebEvent('Folder', 'Edit Name');
    entityManager.updateEntity({ entity: this, patches: [updatePatch('name', name)] });
  }

  setCoverImage(entityManager: EntityStore, image: FolderCoverImage | null): void {
    const coverImage = image && { largeUrl: image.largeUrl, smallUrl: image.smallUrl };
    if (isEqual(coverImage, this.getCoverImage())) return;
    sendWebEvent('Folder', coverImage ? 'Set Cover Image' : 'Remove Cover Image');
    entityManager.updateEntity({ entity: this, patches: [updatePatch('coverImage', coverImage)] });
  }

  /** False when there is no such board or folder. What moves here must be taken out of its former folder first. */
  addDocument(entityManager: EntityStore, entityType: FolderDocumentType, entityId: string): boolean {
    if (!entityManager.getCollection(entityType).has(entityId)) return false;
    const entry = { entityType, entityId };
    const patches = new PatchBuilder().add('documents', entry, entry).getPatches();
    entityManager.updateEntity({ entity: this, patches });
    return true;
  }

  /** False when the folder doesn't hold it. What the service takes out by itself is not sent. */
  removeDocument(
    entityManager: EntityStore,
    entityType: FolderDocumentType,
    entityId: string,
    sendToServer = true,
  ): boolean {
    if (!isFiled(this.attributes, { entityType, entityId })) return false;
    sendWebEvent('Folder', 'Remove Document');
    const patches = unfilePatches(this.attributes, { entityType, entityId });
    entityManager.updateEntity({ entity: this, patches, sendToServer });
    return true;
  }

  setDeleted(entityManager: EntityStore): void {
    if (this.getDeleted()) return;
    sendWebEvent('Folder', 'Delete');
    entityManager.updateEntity({ entity: this, patches: [updatePatch('deleted', true)] });
  }

  /** As on a board. */
  updateLocalLastUpdatedValues(entityManager: EntityStore): void {
    const { user } = entityManager;
    if (!user) return;
    const patches = lastUpdatedStamps(this.attributes, { userId: user.id, now: serverNow() });
    if (patches.length) entityManager.updateEntity({ entity: this, patches, sendToServer: false });
  }
}
