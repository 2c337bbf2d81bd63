import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import { type AttachmentEntry, AttachmentTypes } from '../../../shared/protocol/fields/entries';
import { type EntityKind, isEntityKind } from '../../../shared/protocol/kinds';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { Alert } from '../../base/alert/alert';
import { serverNow } from '../../base/server_time/server_time';
import type { AnyEntity } from '../../collection/entities';
import type { UploadStore } from './attachments';

const draggableClass = 'attachment-draggable';

type Source = { attachment: Pick<AttachmentEntry, '_id'> & Partial<AttachmentEntry>; id: string; type: EntityKind };

/** Takes an attachment that is dropped here from elsewhere: the entity gets a copy of the file. */
export class DuplicateTarget {
  readonly #entityManager: UploadStore;
  readonly #model: AnyEntity;

  constructor({ entityManager, model }: { entityManager: UploadStore; model: AnyEntity }) {
    this.#entityManager = entityManager;
    this.#model = model;
  }

  isAttachmentDraggable(el: Element): boolean {
    return el.classList.contains(draggableClass);
  }

  /** Does nothing for whatever else is dropped. */
  handleDropEvent(dragged: HTMLElement): void {
    const source = this.isAttachmentDraggable(dragged) ? readAttachmentSource(dragged.dataset) : undefined;
    if (!source) return;
    const { attachment, id: entityId, type: entityType } = source;
    this.#entityManager
      .getAPI()
      .duplicateAttachment({ attachmentId: attachment._id, entityId, entityType }, ({ status, body }) => {
        if (status === 200 && body?.newUrl) this.#add(attachment, body.newUrl);
        else Alert.error(i18n.getSingular('The file could not be copied. Please check you are online and try again.'));
      });
  }

  #add({ filename = '', filesize = null, thumbnailUrl = null, type }: Source['attachment'], url: string): void {
    const { user } = this.#entityManager;
    if (!user || this.#model.isDeleted()) return;
    const entry: AttachmentEntry = {
      _id: crypto.randomUUID(),
      addedBy: user.id,
      addedAt: serverNow(),
      url,
      filename,
      filesize,
      thumbnailUrl,
      type: type ?? AttachmentTypes.UPLOAD,
    };
    const patches = new PatchBuilder().add('attachments', entry).getPatches();
    this.#entityManager.updateEntity({ entity: this.#model, patches });
  }
}

/** What the dragged element says about its attachment. */
export function readAttachmentSource({ attachment: attachmentText, sourceEntity }: DOMStringMap): Source | undefined {
  const attachment: unknown = JSON.parse(attachmentText ?? 'null');
  const source: unknown = JSON.parse(sourceEntity ?? 'null');
  if (!isRecord(attachment) || typeof attachment['_id'] !== 'string' || !isRecord(source)) return undefined;
  const { id, type } = source;
  if (typeof id !== 'string' || !isEntityKind(type)) return undefined;
  // The lists that show attachments write their own entries there.
  return { attachment: { ...attachment, _id: attachment['_id'] }, id, type };
}
