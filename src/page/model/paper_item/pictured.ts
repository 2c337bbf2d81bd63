/*
 * Reads and changes the picture of a map item, kept whole in the `coverImage` field, and answers
 * questions about its `attachments`. `setCoverImage` puts a picture in or takes it away, while the
 * smaller setters merge their change into the present cover and write the whole object back
 * through `updateCoverImageProps`. Both ways end in the record's edit methods, except for a
 * placeholder, which enters the store as a new entity.
 */
import { extensionOf } from '../../../shared/file_names';
import { isEqual } from '../../../shared/json';
import type { AttachmentEntry } from '../../../shared/protocol/fields/entries';
import type { PaperItemCoverImage } from '../../../shared/protocol/fields/paper_item';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import type { EntityStore } from '../../collection/entities';
import { countFiles, isImageAttachment, isLinkAttachment } from '../attachments';
import { StyledPaperItem } from './styled';

interface Size {
  width: number;
  height: number;
}

/** The cover image of an item and the files attached to it. */
export abstract class PicturedPaperItem extends StyledPaperItem {
  hasCoverImage(): boolean {
    return this.has('coverImage');
  }

  hasCoverImageLarge(): boolean {
    return Boolean(this.getCoverImageLargeUrl());
  }

  hasCoverImageSmall(): boolean {
    return Boolean(this.getCoverImageSmallUrl());
  }

  getCoverImageLargeUrl(): string | undefined {
    return this.get('coverImage')?.largeUrl;
  }

  getCoverImageSmallUrl(): string | null | undefined {
    return this.get('coverImage')?.smallUrl;
  }

  getCoverImageSize(): PaperItemCoverImage['imageSize'] {
    return this.get('coverImage')?.imageSize;
  }

  /** The picture stands beside the label in place of filling the box. */
  isCoverImageAligned(): boolean {
    // No cover, a cover without alignment, and the value 'cover' all count as filling the box.
    const align = this.get('coverImage')?.imageAlign;
    return Boolean(align) && align !== 'cover';
  }

  isNameHidden(): boolean {
    return this.get('coverImage')?.hideText === true;
  }

  attachmentIsCoverImage(attachment: Pick<AttachmentEntry, '_id'>): boolean {
    return this.get('coverImage')?.attachmentId === attachment._id;
  }

  /** `size` is what the item itself gets with its picture. */
  setCoverImage(entityManager: EntityStore, coverImage: PaperItemCoverImage | null, size?: Size): void {
    // The comparison is by content and stands before the tracking event, so the same picture set
    // twice in a row is counted and sent once.
    if (isEqual(coverImage, this.get('coverImage'))) return;
    sendWebEvent('Branch', coverImage ? 'Set Cover Image' : 'Remove Cover Image');
    // A placeholder is no entity yet, so there is nothing to patch.
    if (coverImage && this.marks.placeholder) return this.#addWith(entityManager, coverImage, size);
    const builder = new PatchBuilder();
    // A new picture takes the sticker's place; removing a picture leaves the sticker field alone.
    // Sticker, size and cover share one builder, so they reach the store in one `updateEntity`
    // call.
    if (coverImage && this.has('sticker')) builder.update('sticker', null);
    if (size) builder.update('width', size.width).update('height', size.height);
    this.endEdit(entityManager, builder.update('coverImage', coverImage));
  }

  updateCoverImageProps(entityManager: EntityStore, coverImage: PaperItemCoverImage): void {
    // The value replaces the stored object whole, so callers must pass along the fields they want
    // to keep. Without a cover nothing happens; this method doesn't create one.
    if (!this.hasCoverImage()) return;
    this.updateProperty(entityManager, 'coverImage', coverImage);
  }

  updateHideText(entityManager: EntityStore, hideText: boolean): void {
    this.#updateCover(entityManager, { hideText });
  }

  updateCoverTextOutline(entityManager: EntityStore, textOutline: PaperItemCoverImage['textOutline']): void {
    this.#updateCover(entityManager, { textOutline });
  }

  updateCoverImageStyle(entityManager: EntityStore, imageStyle: PaperItemCoverImage['imageStyle']): void {
    this.#updateCover(entityManager, { imageStyle });
  }

  updateCoverImageAlign(entityManager: EntityStore, imageAlign: PaperItemCoverImage['imageAlign']): void {
    // Realigning also brings a hidden name back.
    this.#updateCover(entityManager, { imageAlign, hideText: false }, true);
  }

  updateCoverImageSize(entityManager: EntityStore, imageSize: PaperItemCoverImage['imageSize']): void {
    this.#updateCover(entityManager, { imageSize, hideText: false }, true);
  }

  getAttachment(id: string | undefined): AttachmentEntry | undefined {
    return this.get('attachments').find(({ _id }) => _id === id);
  }

  getAttachmentExt(filename: string): string {
    return extensionOf(filename);
  }

  isLinkAttachment(attachment: AttachmentEntry): boolean {
    return isLinkAttachment(attachment);
  }

  isCitationAttachment(attachment: AttachmentEntry): boolean {
    return attachment.type === 'CITATION';
  }

  isImageAttachment(attachment: AttachmentEntry, ignoreUnsplash = false): boolean {
    return isImageAttachment(attachment, ignoreUnsplash);
  }

  getImageAttachments(ignoreUnsplash = false): AttachmentEntry[] {
    return this.get('attachments').filter((attachment) => isImageAttachment(attachment, ignoreUnsplash));
  }

  /** Pictures of the web search and those inside the notes don't count as files. */
  getAttachmentsCount(): number {
    return countFiles(this.get('attachments'));
  }

  hasAttachments(): boolean {
    return this.getAttachmentsCount() > 0;
  }

  /** A floating idea that has waited for its picture comes onto the map with it, and shows all of it. */
  #addWith(entityManager: EntityStore, cover: PaperItemCoverImage, size?: Size): void {
    // 'stretch' is kept; any other style, or none, becomes 'fit'.
    const coverImage = { ...cover, imageStyle: cover.imageStyle === 'stretch' ? 'stretch' : 'fit' } as const;
    // Later spreads win: `size` replaces the width and height among the attributes, and an
    // undefined `size` adds nothing.
    entityManager.addEntity({ entityType: 'PAPER_ITEM', attributes: { ...this.attributes, ...size, coverImage } });
  }

  /** A picture that changes its size or its side is placed anew; every other change leaves it where the user put it. */
  #updateCover(entityManager: EntityStore, changes: Partial<PaperItemCoverImage>, isPlacedAnew = false): void {
    const cover = this.get('coverImage');
    if (!cover) return;
    // `unplaced` is the cover without its four placement fields. Take a cover with width 200,
    // rotation 15 and `hideText` true: `updateHideText` with false keeps 200 and 15, while
    // `updateCoverImageAlign` drops both. `changes` comes last, so it wins over what the cover
    // had.
    const { position: _position, rotation: _rotation, width: _width, height: _height, ...unplaced } = cover;
    this.updateCoverImageProps(entityManager, { ...(isPlacedAnew ? unplaced : cover), ...changes });
  }
}
