import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import type { PaperItem } from '../../../model/paper_item';
import { Task } from '../../../model/task';
import { UploadAttachments, type UploadStore } from '../../../sync/upload/attachments';
import { editItem } from '../item';

export interface CoverUpload {
  entityManager: UploadStore;
  model: Task | PaperItem;
  picture: Blob;
  /** The attachment that it was cut from. */
  attachmentId?: string | undefined;
  hideEntityName?: boolean;
  onProgress?: (percent: number) => void;
  /** A failure has been told to the person already. */
  onEnd?: (isStored: boolean) => void;
}

const newest = new WeakMap<Task | PaperItem, CoverUpload>();

/** The cover is set in another way: an upload that is still running must not replace it. */
export const outdateCoverUpload = (model: Task | PaperItem): void => void newest.delete(model);

/** Stores a picture and makes it the cover, whatever has become of the view that asked. Of several the one begun last counts. */
export function uploadCover(upload: CoverUpload): void {
  const { entityManager, model, picture, onProgress = () => {}, onEnd } = upload;
  newest.set(model, upload);
  const file = new File([picture], crypto.randomUUID(), { type: picture.type });
  new UploadAttachments({ entityManager, showProgress: () => {} }).upload(
    { file, publicUpload: true, onProgress },
    (_error, stored) => {
      if (stored && newest.get(model) === upload && !model.isDeleted()) setCover(upload, stored.url);
      if (newest.get(model) === upload) newest.delete(model);
      onEnd?.(stored !== undefined);
    },
  );
}

function setCover({ entityManager, model, attachmentId, hideEntityName = false }: CoverUpload, url: string): void {
  const cover = { largeUrl: url, smallUrl: url, ...(attachmentId && { attachmentId }) };
  if (model instanceof Task) {
    editItem(entityManager, model, new PatchBuilder().update('coverImage', { ...cover, hideTaskName: hideEntityName }));
    return;
  }
  // A new picture stands as the former one did.
  const {
    textOutline,
    imageStyle = 'fill',
    imageAlign = 'cover',
    imageSize = 'medium',
  } = model.get('coverImage') ?? {};
  const display = { imageStyle, imageAlign, imageSize, ...(textOutline && { textOutline }) };
  model.setCoverImage(entityManager, { ...cover, ...display, hideText: hideEntityName });
}
