import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { runFiveAtOnce } from '../../../kit/drop_zone';
import type { PaperItem } from '../../../model/paper_item';
import { Task } from '../../../model/task';
import { UploadAttachments, type UploadCallback, type UploadStore } from '../../../sync/upload/attachments';
import { readWhole } from '../../widgets/crop_source';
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
  const { model, onEnd } = upload;
  newest.set(model, upload);
  storePicture(upload, (_error, stored) => {
    if (stored && newest.get(model) === upload && !model.isDeleted()) setCover(upload, stored.url);
    if (newest.get(model) === upload) newest.delete(model);
    onEnd?.(stored !== undefined);
  });
}

/** For floating ideas that wait for their pictures: once all are stored they come in one step. Answers the pictures that failed. */
export async function uploadCovers(
  entityManager: UploadStore & { compound(run: () => void): void },
  pictures: readonly { model: PaperItem; file: File }[],
  onProgress: (percent: number | undefined) => void,
): Promise<File[]> {
  const percents = pictures.map(() => 0);
  const show = (): void => onProgress(percents.reduce((sum, percent) => sum + percent, 0) / percents.length);
  show();
  const stored = await runFiveAtOnce(pictures, async ({ model, file }, index) => {
    const picture = await readWhole(file);
    const note = (percent: number): void => {
      percents[index] = percent;
      show();
    };
    return new Promise<(() => void) | undefined>((resolve) => {
      const upload = { entityManager, model, picture, onProgress: note };
      storePicture(upload, (_error, entry) => resolve(entry && (() => setCover(upload, entry.url))));
    });
  });
  onProgress(undefined);
  const adds = stored.map((result) => (result.status === 'fulfilled' ? result.value : undefined));
  entityManager.compound(() => {
    for (const add of adds) add?.();
  });
  return pictures.filter((_, index) => !adds[index]).map(({ file }) => file);
}

function storePicture({ entityManager, picture, onProgress = () => {} }: CoverUpload, onEnd: UploadCallback): void {
  const file = new File([picture], crypto.randomUUID(), { type: picture.type });
  const uploader = new UploadAttachments({ entityManager, showProgress: () => {} });
  uploader.upload({ file, publicUpload: true, onProgress }, onEnd);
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
