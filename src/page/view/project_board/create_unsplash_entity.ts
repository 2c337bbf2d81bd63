/*
 * Wraps the web image search in a dialog and hands back the photo that is picked, with no further
 * button to confirm it. A pick runs through `onSelect` in a fixed order: the cover is written if
 * one was asked for, the use of the photo is reported, and the dialog closes.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import type { PaperItem } from '../../model/paper_item';
import type { ShellEntityManager } from '../app/contracts';
import { drawCloseButton } from '../common/dialog_parts';
import { ImageChooserSearchWeb } from '../widgets/image_chooser/search_web';
import type { StockPhoto } from '../widgets/image_chooser/stock_photo';

interface Options {
  entityManager: ShellEntityManager;
  /** With both, the photo becomes the cover of this branch or floating idea. */
  makeNodeCover?: boolean;
  model?: PaperItem;
}

const widestIdea = 250;

/** The photo search in a dialog, which closes with the chosen photo. */
export class CreateUnsplashEntity extends Dialog<{ photo: StockPhoto }> {
  constructor(private readonly options: Options) {
    super();
    const { entityManager, model } = options;
    this.addView(
      'search',
      new ImageChooserSearchWeb({ entityManager, model, onSelect: (photo) => this.onSelect(photo) }),
    ).render();
  }

  onSelect(photo: StockPhoto): void {
    const { entityManager, makeNodeCover, model } = this.options;
    if (makeNodeCover && model) this.makeCover(model, photo);
    // The photo library wants to know which photos are used.
    entityManager.getAPI().unsplashDownload({ unsplashImageId: photo.id });
    this.close({ photo });
  }

  makeCover(item: PaperItem, { id, urls, width, height }: StockPhoto): void {
    const { entityManager } = this.options;
    const isFloating = item.getType() === 'floatingidea';
    // For a stock photo the attachment's filename is compared with the photo's id. When the item
    // has this photo already, the cover refers to that attachment; otherwise it carries the
    // addresses alone.
    const attachment = item.get('attachments').find(({ filename, type }) => filename === id && type === 'UNSPLASH');
    const shown = Math.min(width, widestIdea);
    // At most 250 wide, in the same proportions: 1000 by 600 becomes 250 by 150, and 200 by 100
    // stays. Other items than floating ideas, and photos without a width or height, get no size.
    const size = isFloating && width && height ? { width: shown, height: (height * shown) / width } : undefined;
    entityManager.compound(() => {
      entityManager.keepDraft(item);
      const cover = {
        largeUrl: urls.regular,
        smallUrl: urls.thumb,
        ...(attachment && { attachmentId: attachment._id }),
        hideText: false,
        imageAlign: 'cover',
        ...(isFloating ? ({ imageStyle: 'stretch', imageSize: 'giant' } as const) : ({ imageStyle: 'fill' } as const)),
      } as const;
      item.setCoverImage(entityManager, cover, size);
    });
  }

  protected override template(): TemplateResult {
    return html`<div class="modal whiteboard-photos">
      <header>
        <h2>${i18n.getSingular('Search images')}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">${this.slot('search')}</div>
    </div>`;
  }
}
