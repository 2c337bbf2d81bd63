/*
 * Gives an item a cover picture from an upload, a sketch, a photo search or an emoji, and takes it
 * away again. Each way of setting one passes `maySetCover` before it does anything to the item. A
 * sketch ends in `chooseCover`, so its image goes through the same picker as an uploaded file. The
 * photo search and the emoji set the cover on the model without that picker.
 */
import { i18n } from '../../../shared/i18n/current';
import type { PaperItemCoverImage } from '../../../shared/protocol/fields/paper_item';
import { locateEmoji } from '../../base/emoji/convert';
import { openDialog } from '../../base/overlay/dialog';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { mayChangeFiles } from '../attachment/rights';
import { Picker, type PickerOptions } from '../entity/cover_image/picker';
import { withoutCover } from '../paper/paper_styles';
import { CreateUnsplashEntity } from '../project_board/create_unsplash_entity';
import { openSketch, type SketchEnd, type SketchOwner } from '../sketch/sketch';
import { changeItem, isOnMap, type ItemContext } from './context';

// The ways to give an item its picture. The item may be a floating idea that is added only once it has one.

export interface CoverOptions {
  /** With one of these it begins at the crop step. */
  image?: Blob | undefined;
  imageURL?: string | undefined;
  onImageEnd?: PickerOptions['onImageEnd'];
  /** From 0 to 100; nothing when the upload has ended. */
  onProgress?: ((percent: number | undefined) => void) | undefined;
  onDone?: (() => void) | undefined;
}

/** Says why not. */
function maySetCover({ entityManager, model }: ItemContext): boolean {
  // A placeholder passes without the check of rights, and so without a message.
  return model.marks.placeholder === true || mayChangeFiles(entityManager, model, 'coverImage', true);
}

/**
 * On a template "Set Cover Image" is counted under "Templates" as "Branch - Set Cover Image";
 * elsewhere it goes under "Branch" unchanged.
 */
function count({ entityManager, model }: ItemContext, action: string, label?: string): void {
  const isTemplate = model.getPaper(entityManager)?.isTypeTemplate();
  sendWebEvent(isTemplate ? 'Templates' : 'Branch', isTemplate ? `Branch - ${action}` : action, label);
}

export function chooseCover(owner: SketchOwner, context: ItemContext, options: CoverOptions = {}): void {
  const { image, imageURL, onImageEnd, onProgress, onDone } = options;
  // Whoever waits for the end of the image, as a sketch does, has to hear of the refusal too.
  if (!maySetCover(context)) return onImageEnd?.(false);
  const picker = new Picker({
    ...context,
    ...(image && { image }),
    imageURL,
    onImageEnd,
    title: i18n.getSingular('Add Image'),
    resizable: true,
    hideBackButton: Boolean(image ?? imageURL),
    textHidden: context.model.isNameHidden(),
    // Progress begins at 0 and ends with `undefined`, after an error as well as after success.
    // `onDone` follows success only.
    onUploadStarted: () => onProgress?.(0),
    onUploadProgress: ({ progress }) => onProgress?.(progress),
    onUploadError: () => onProgress?.(undefined),
    onUploadFinished: (attachmentId) => {
      count(context, 'Set Cover Image', attachmentId ? 'From Image Attachment' : 'From Image Upload');
      onProgress?.(undefined);
      onDone?.();
    },
  });
  owner
    .replaceView('cover-image-picker', picker)
    .render()
    .on('view:closed', () => picker.remove());
}

/** With `backgroundImage` over that picture. */
export function sketchCover(
  owner: SketchOwner,
  context: ItemContext,
  options: CoverOptions,
  backgroundImage?: string,
): void {
  // Asked before the sketch opens, so that nobody draws in vain; `chooseCover` asks once more on
  // saving.
  if (!maySetCover(context)) return;
  const paper = context.model.getPaper(context.entityManager);
  // The sketch's image and its `onImageEnd` come last and override those in the options.
  const save = (image: File, onImageEnd: SketchEnd): void =>
    chooseCover(owner, context, { ...options, image, onImageEnd });
  paper?.trigger('paper:sketch:opened');
  openSketch(owner, save, backgroundImage).own(() => paper?.trigger('paper:sketch:closed'));
}

/** Answers whether a photo was taken. Beside the text it stands on the side that faces the centre. */
export async function searchCover(context: ItemContext, place: 'beside' | 'behind'): Promise<boolean> {
  const { entityManager, model } = context;
  if (!maySetCover(context)) return false;
  // A floating idea gets the photo as its cover even when "beside" was asked for.
  const makeNodeCover = place === 'behind' || model.getType() === 'floatingidea';
  const { photo } = (await openDialog(new CreateUnsplashEntity({ ...context, makeNodeCover }))) ?? {};
  // Closing the dialog without a photo answers false. If the item has left the map in the
  // meantime, the answer is still true, but no cover is set here.
  if (!photo || makeNodeCover || !isOnMap(context)) return photo !== undefined;
  // The attachment of the photo bears its id as filename. If none is found, the cover is set
  // without an `attachmentId`.
  const attached = model.get('attachments').find(({ filename, type }) => filename === photo.id && type === 'UNSPLASH');
  // A depth of 2 gives "left", one of -2 gives "right"; so do 0 and a missing depth.
  const inner = (model.marks.depth ?? 0) > 0 ? 'left' : 'right';
  model.setCoverImage(entityManager, {
    largeUrl: photo.urls.regular,
    smallUrl: photo.urls.thumb,
    ...(attached && { attachmentId: attached._id }),
    hideText: false,
    imageSize: 'giant',
    imageAlign: inner,
  });
  return true;
}

/** Answers whether there is a picture of this emoji. */
export function setEmojiCover(context: ItemContext, emoji: string, place: 'beside' | 'behind'): boolean {
  const { entityManager, model } = context;
  const largeUrl = locateEmoji(emoji)[0]?.address;
  // The missing picture is checked first: an emoji without one answers false without any message
  // about rights.
  if (!largeUrl || !maySetCover(context)) return false;
  const looks: Record<string, Partial<PaperItemCoverImage>> = {
    beside: { imageAlign: 'left', imageSize: 'giant' },
    behind: { imageAlign: 'cover', imageStyle: 'fill' },
    floatingidea: { imageAlign: 'cover', imageStyle: 'stretch', imageSize: 'giant' },
  };
  // The type goes before the place: a floating idea has its own look, and other types take that of
  // `place`.
  const look = looks[model.getType()] ?? looks[place];
  model.setCoverImage(entityManager, { largeUrl, smallUrl: null, hideText: false, ...look });
  return true;
}

export function removeCover(context: ItemContext): void {
  const { entityManager, model } = context;
  changeItem(context, withoutCover);
  // If the cover is still there after the change, nothing is counted and the map doesn't leave its
  // image edit mode.
  if (model.hasCoverImage()) return;
  count(context, 'Remove Cover Image');
  model.getPaper(entityManager)?.trigger('leaveImageEditMode', model);
}
