import { updatePatch } from '../../../../shared/derive/change';
import { type AttachmentEntry, AttachmentTypes } from '../../../../shared/protocol/fields/entries';
import type { PaperItemCoverImage } from '../../../../shared/protocol/fields/paper_item';
import type { Patch } from '../../../../shared/protocol/patch';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { serverNow } from '../../../base/server_time/server_time';
import type { PaperItem } from '../../../model/paper_item';
import type { PaperView } from '../paper';

interface Source {
  _id: string;
  attachments: readonly AttachmentEntry[];
  coverImage: PaperItemCoverImage | null;
}

const isFile = ({ type }: AttachmentEntry): boolean =>
  type === AttachmentTypes.UPLOAD || type === AttachmentTypes.SKETCH;

/**
 * Gives an item its own copies of the files of another one; what the service can't copy goes on pointing to the source's file.
 * The answers come when the person may be doing something else, so they are no steps to undo.
 */
export async function cloneAttachmentsAndCoverImage(map: PaperView, source: Source, entity: PaperItem): Promise<void> {
  const { entityManager } = map;
  const { attachments, coverImage } = source;
  const addedBy = entityManager.user?.id;
  if (!addedBy || !(attachments.length || coverImage) || !map.may('paperItem/update/attachments/add', entity)) return;
  const duplicate = (attachmentId: string, isCoverImage = false): Promise<string | undefined> =>
    new Promise((resolve) => {
      const request = { attachmentId, entityId: source._id, entityType: 'PAPER_ITEM', isCoverImage } as const;
      entityManager
        .getAPI()
        .duplicateAttachment(request, ({ status, body }) => resolve(status === 200 ? body?.newUrl : undefined));
    });
  const write = (patches: readonly Patch[]): void => {
    const isWanted = patches.length && entityManager.user?.id === addedBy && map.paperItems.get(entity.id) === entity;
    if (isWanted) entityManager.updateEntity({ entity, patches, undoable: false });
  };

  const copies = await Promise.all(
    attachments.map(async (attachment) => {
      const url = isFile(attachment) ? await duplicate(attachment._id) : undefined;
      return url ? { ...attachment, _id: crypto.randomUUID(), url, addedBy, addedAt: serverNow() } : attachment;
    }),
  );
  const builder = new PatchBuilder();
  for (const copy of copies) builder.add('attachments', copy, { _id: copy._id });
  write(builder.getPatches());

  const index = attachments.findIndex(({ _id }) => _id === coverImage?.attachmentId);
  const pictured = attachments[index];
  // Of a cover without its attachment only the service knows whether it keeps the file.
  if (!coverImage?.attachmentId || (pictured && !isFile(pictured))) return;
  const largeUrl = await duplicate(coverImage.attachmentId, true);
  const present = entity.get('coverImage');
  if (!largeUrl || present?.largeUrl !== coverImage.largeUrl) return;
  write([updatePatch('coverImage', { ...present, largeUrl, attachmentId: copies[index]?._id ?? crypto.randomUUID() })]);
}
