/*
 * Changes the attachments of one entity: files go through an uploader picked by the entity's
 * class, while ready drafts and removals become a patch handed to `editItem`. One instance is kept
 * for each entity, so a view drawn later finds the uploads that an earlier one began. Listeners
 * get two events without payload: `progress`, after which they read the mean from the getter, and
 * `stored`, when an uploader reports that the entity was updated.
 */
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { PatchBuilder } from '../../../../shared/protocol/patch_builder';
import { Alert } from '../../../base/alert/alert';
import { Emitter } from '../../../base/halvoran/emitter';
import { serverNow } from '../../../base/server_time/server_time';
import { increment, track } from '../../../base/tracking/tracking';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { isLinkAttachment } from '../../../model/attachments';
import { Discussion } from '../../../model/discussion';
import { PaperItem } from '../../../model/paper_item';
import { Task } from '../../../model/task';
import { mediumSize, UploadAttachments, type UploadStore } from '../../../sync/upload/attachments';
import { UploadDiscussionAttachments } from '../../../sync/upload/discussion_attachments';
import { UploadPaperItemAttachments } from '../../../sync/upload/paper_item_attachments';
import type { ImageFileSize } from '../../../sync/upload/picture_copy';
import { UploadTaskAttachments } from '../../../sync/upload/task_attachments';
import { mayChangeFiles } from '../../attachment/rights';
import type { AttachmentDraft, AttachmentTaker } from '../../attachment/sources';
import { commentOf } from '../../comment/comments';
import { editItem, type Holder } from '../item';

export const chatPictureSizes: readonly ImageFileSize[] = [mediumSize];

const webActions: Readonly<Record<string, string>> = {
  DROPBOX: 'Attach Dropbox File',
  GOOGLE_DRIVE: 'Attach Google Drive File',
};
/**
 * Held weakly by entity, so an entry does not keep its entity alive, even though the value refers
 * back to its key.
 */
const held = new WeakMap<Holder, EntityFiles>();

/** Adds and removes the attachments of one entity. It belongs to no view, so uploads go on and are shown by whichever comes next. */
export class EntityFiles extends Emitter<{ progress: []; stored: [] }> implements AttachmentTaker {
  /** One for each choice: what is chosen together comes together, and a photo does not wait for the films chosen before it. */
  readonly #uploaders = new Set<UploadAttachments>();

  static of(entityManager: UploadStore, entity: Holder): EntityFiles {
    // The store passed in counts only on the first call for an entity; later calls get the same
    // instance with the store it began with.
    const files = held.get(entity) ?? new EntityFiles(entityManager, entity);
    held.set(entity, files);
    return files;
  }

  private constructor(
    private readonly entityManager: UploadStore,
    private readonly entity: Holder,
  ) {
    super();
  }

  /** The mean of the running uploads, from 0 to 100; nothing while there is none. */
  get progress(): number | undefined {
    // Files of all uploaders go into one list, so each weighs the same whichever choice it came
    // from. A finished file counts as 100 until its uploader forgets it: one done and one at 50
    // give 75.
    const uploads = [...this.#uploaders].flatMap((uploader) => [...uploader.getUploadsInProgress().values()]);
    if (!uploads.length) return undefined;
    return uploads.reduce((sum, { done, progress }) => sum + (done ? 100 : progress), 0) / uploads.length;
  }

  /**
   * `onEnd` is called once for each file, but a refused call reports false just once, however many
   * files it was given.
   */
  addFiles(
    files: readonly File[],
    attachmentType = 'UPLOAD',
    onEnd?: (isStored: boolean) => void,
    signal?: AbortSignal,
  ): void {
    // It may have gone while they were chosen or drawn.
    if (!mayChangeFiles(this.entityManager, this.entity, 'attachments/add', true)) return onEnd?.(false);
    const extraImageFileSizes = this.entity instanceof Discussion ? chatPictureSizes : [];
    const onProgress = (): void => void this.trigger('progress');
    const options = {
      attachmentType,
      generateThumbnail: true,
      extraImageFileSizes,
      onProgress,
      signal,
      updateEntityCallback: this.#onStored,
    };
    const uploader = this.#createUploader();
    this.#uploaders.add(uploader);
    // The uploader forgets a file only after it has told of its end.
    const follow = (): void => {
      // An uploader of several files stays in the set until its last one is forgotten. The event
      // that follows lets listeners read the new mean, or undefined after the last upload.
      if (!uploader.getUploadsInProgress().size) this.#uploaders.delete(uploader);
      onProgress();
    };
    for (const file of files) {
      uploader.upload({ ...options, file }, (failure) => {
        // `follow` waits for a microtask, so `onEnd` runs first and may still find this file
        // counted in `progress`.
        queueMicrotask(follow);
        onEnd?.(!failure);
      });
    }
  }

  #createUploader(): UploadAttachments {
    const { entity } = this;
    const options = { entityManager: this.entityManager, entity, showProgress: () => void this.trigger('progress') };
    if (entity instanceof Task) return new UploadTaskAttachments(options);
    if (entity instanceof PaperItem) return new UploadPaperItemAttachments(options);
    if (entity instanceof Discussion) return new UploadDiscussionAttachments(options);
    return new UploadAttachments(options);
  }

  /** In one update; the history of a task tells of them by a comment. */
  addDrafts(drafts: readonly AttachmentDraft[]): void {
    const { entityManager, entity } = this;
    // Without a user there is nobody to name in `addedBy`, so nothing is added and no event is
    // sent.
    if (!drafts.length || !entityManager.user) return;
    // One stamp for all, so the entries and the task's comment bear the same user and time.
    const stamp = { addedBy: entityManager.user.id, addedAt: serverNow() };
    // The draft is spread last, so a field it brings itself wins over the stamp and the fresh id.
    const attachments = drafts.map((draft) => ({ _id: crypto.randomUUID(), ...stamp, ...draft }));
    const builder = new PatchBuilder();
    for (const entry of attachments) {
      builder.add('attachments', entry);
      const action = webActions[entry.type];
      if (action) sendWebEvent('Discussion', action);
      if (isLinkAttachment(entry)) continue;
      track('attachment uploaded', { source: entry.type });
      increment('#attachments uploaded');
    }
    // The comment goes into the same builder and carries the same entries, ids included.
    if (entity instanceof Task)
      builder.add('comments', commentOf(entity, { ...stamp, text: '', notifiedUsers: [], attachments }));
    editItem(entityManager, entity, builder);
  }

  /** Asks the right, then the person. */
  remove(entry: AttachmentEntry): void {
    const { entityManager, entity } = this;
    if (!mayChangeFiles(entityManager, entity, 'attachments/remove', true)) return;
    const isLink = isLinkAttachment(entry) && !(entity instanceof Discussion);
    const entityType = isLink ? i18n.getSingular('link') : i18n.getSingular('attachment');
    const canBeUndone = !(entity instanceof Task || entity instanceof Discussion);
    Alert.deleteConfirm({ entityType, name: escapeHtml(entry.filename), canBeUndone }, (isConfirmed) => {
      // The entity may have been deleted while the question was open, so this is looked at again
      // before the edit.
      if (!isConfirmed || entity.isDeleted()) return;
      editItem(entityManager, entity, new PatchBuilder().removeByObject('attachments', { _id: entry._id }));
    });
  }

  /**
   * An arrow field keeps `this` when the callback is handed over bare in the upload options.
   */
  readonly #onStored = (): void => void this.trigger('stored');
}
