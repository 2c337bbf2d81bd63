import { html, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { Alert } from '../../../base/alert/alert';
import { View } from '../../../base/halvoran/view';
import { openPopover } from '../../../kit/popover';
import type { PaperItem } from '../../../model/paper_item';
import { textOfEmoji } from '../../emoji/emoji_picker';
import { followItem } from '../../entity/item';
import { drawProgress } from '../../input/pending_rows';
import type { ItemContext } from '../../paper_item/context';
import { chooseCover, searchCover, setEmojiCover } from '../../paper_item/pictures';
import { drawCoverOptions, drawCoverTools } from '../../paper_item/sidebar/style/image_chooser_edit';
import type { PicturePlace } from '../contracts';
import { createFloatingEntity } from '../edit/adding';
import type { PaperView } from '../paper';
import { anchorOf } from './panels';

const floatingSize = 250;

/** The bubble at an item whose picture has just been set. */
class ImageEditorMenu extends View {
  constructor(private readonly context: ItemContext) {
    super();
    this.el.className = 'style-section image-editor';
    followItem(this, context.model, ['coverImage', 'nodeHeight', 'boxShape', 'deleted'], () => {
      if (context.model.hasCoverImage() && !context.model.isDeleted()) this.requestRender();
      else this.trigger('view:closed');
    });
  }

  protected override template(): TemplateResult {
    return html`${drawCoverOptions(this.context, true)}${drawCoverTools(this.context)}`;
  }
}

/** Shows how far an upload has come; without a number it has ended. */
export function showUpload(map: PaperView, percent: number | undefined): void {
  if (percent === undefined || map.isRemoved) return map.removeView('upload');
  const { el } = map.getView('upload') ?? map.addView('upload', new View());
  el.className = 'tray map-upload';
  render(html`${i18n.getSingular('Uploading')}${drawProgress(percent)}`, el);
  if (!el.isConnected) map.el.append(el);
}

/** Pictures for an item, or for a new floating idea. */
export function offerPictures(map: PaperView): void {
  const { entityManager } = map;
  const contextOf = ({ item, at }: PicturePlace): ItemContext => ({
    entityManager,
    model: item ?? createFloatingEntity(map, { at, width: floatingSize, height: floatingSize }),
  });

  const editImage = (model: PaperItem): void => {
    if (map.isRemoved || map.getSelectedModel() !== model || !model.hasCoverImage()) return;
    const menu = map.replaceView('image-editor', new ImageEditorMenu({ entityManager, model })).render();
    const popup = openPopover(menu.el, {
      anchor: anchorOf(map, model),
      label: i18n.getSingular('Image'),
      className: 'image-editor-popover',
      isFollowing: true,
      gap: 22,
      onClose: () => menu.remove(),
    });
    menu.on('view:closed', () => popup?.close());
    menu.own(() => popup?.close());
  };
  /** A floating idea has its handles. */
  const offerEditing = ({ model }: ItemContext): void => {
    if (model.getType() !== 'floatingidea') editImage(model);
  };
  const upload = (context: ItemContext, image?: Blob): void =>
    chooseCover(map, context, {
      image,
      onProgress: (percent) => showUpload(map, percent),
      onDone: () => offerEditing(context),
    });

  map.provide({
    editImage,
    uploadImage: (place) => upload(contextOf(place)),
    showCoverImagePicker: (model, file) => upload({ entityManager, model }, file),
    pasteImage: (place, picture) => {
      const context = contextOf(place);
      picture.getType('image/png').then(
        (image) => map.isRemoved || upload(context, image),
        () => Alert.warn(i18n.getSingular('Please select an image to continue')),
      );
    },
    searchImages: (place) => {
      const context = contextOf(place);
      void searchCover(context, 'behind').then((isSet) => isSet && offerEditing(context));
    },
    setCoverEmoji: (place, emoji) => {
      if (setEmojiCover(contextOf(place), textOfEmoji(emoji), 'behind') && place.item) editImage(place.item);
    },
  });
  map.listenTo(map.model, 'enterImageEditMode', () => {
    const item = map.getSelectedModel();
    if (item) editImage(item);
  });
  map.listenTo(map.model, 'leaveImageEditMode', () => map.removeView('image-editor'));
}
