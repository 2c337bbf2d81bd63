import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { View } from '../../../base/halvoran/view';
import type { EntityStore } from '../../../collection/entities';
import type { PaperItem } from '../../../model/paper_item';
import type { API } from '../../../sync/api/api';
import { Loading } from '../../loading/loading';
import { drawPhotoGrid } from './photo_grid';
import { PhotoSearch } from './photo_search';
import type { StockPhoto } from './stock_photo';

type PhotoStore = EntityStore & { getAPI(): Pick<API, 'unsplashSearch' | 'unsplashDownload'> };

export interface ImageChooserOptions {
  entityManager: PhotoStore;
  /** Gets the photo as its cover when there is no `onSelect`. */
  model?: PaperItem | undefined;
  onSelect?: ((photo: StockPhoto) => void) | undefined;
}

interface ImageChooserEvents {
  /** There is more or less to see: a popover around it takes its place again. */
  sizeChanged: [];
  /** A photo was chosen and applied. */
  close: [];
}

/** Long enough to see what was chosen. */
const closeAfterMs = 1000;

/** Finds a photo in the photo library, for a new element or as a cover. */
export class ImageChooserSearchWeb extends View<ImageChooserEvents> {
  readonly #options: ImageChooserOptions;
  readonly #search: PhotoSearch;
  #selected: StockPhoto | undefined;
  #isStarted = false;
  /** How many photos there were when more were asked for. */
  #seen: number | undefined;

  constructor(options: ImageChooserOptions) {
    super();
    this.#options = options;
    this.el.className = 'image-chooser';
    this.#search = new PhotoSearch(options.entityManager.getAPI(), () => {
      this.render();
      if (this.#search.state.isSearching) return;
      this.#focusMore();
      this.trigger('sizeChanged');
    });
    this.own(() => this.#search.cancel());
  }

  override render(): this {
    const { isSearching } = this.#search.state;
    if (!isSearching) this.removeView('loading');
    else if (!this.hasView('loading')) this.addView('loading', new Loading()).render();
    super.render();
    if (!this.#isStarted) {
      this.#isStarted = true;
      this.focusSoon(() => this.el.querySelector('input'));
    }
    return this;
  }

  protected override template(): TemplateResult {
    const search = (event: Event): void => {
      event.preventDefault();
      this.#search.search(this.el.querySelector('input')?.value.trim() ?? '');
    };
    return html`<form class="image-search" @submit=${search}>
        <span class="search-field">
          <i class="icon-search"></i>
          <input
            class="input image-search-input"
            placeholder=${i18n.getSingular('Search images')}
            aria-label=${i18n.getSingular('Search images')}
            @change=${search}
          />
        </span>
        <button class="btn btn-primary">${i18n.getSingular('Search')}</button>
      </form>
      ${drawPhotoGrid({
        state: this.#search.state,
        selected: this.#selected,
        select: (photo) => this.onResultSelected(photo),
        loadMore: () => {
          this.#seen = this.#search.state.photos.length;
          this.#search.loadMore();
        },
      })}
      <div class="image-loading">${this.hasView('loading') ? this.slot('loading') : nothing}</div>`;
  }

  /** The button that was pressed has gone: the focus goes on to what it brought, or to the button when that failed. */
  #focusMore(): void {
    const seen = this.#seen;
    this.#seen = undefined;
    if (seen === undefined || (document.activeElement ?? document.body) !== document.body) return;
    this.el.querySelectorAll<HTMLElement>('.image-results button')[seen]?.focus({ preventScroll: true });
  }

  onResultSelected(photo: StockPhoto): void {
    this.#selected = photo;
    this.render();
    this.after(closeAfterMs, () => {
      const { onSelect } = this.#options;
      if (onSelect) onSelect(photo);
      else this.makeCover(photo);
      this.trigger('close');
    });
  }

  makeCover(photo: StockPhoto): void {
    const { entityManager, model } = this.#options;
    const isOfPhoto = ({ filename, type }: AttachmentEntry): boolean => filename === photo.id && type === 'UNSPLASH';
    model?.setCoverImage(entityManager, {
      largeUrl: photo.urls.regular,
      smallUrl: photo.urls.thumb,
      attachmentId: model.get('attachments').find(isOfPhoto)?._id ?? null,
      hideText: false,
    });
    // The photo library wants to know which photos are used.
    entityManager.getAPI().unsplashDownload({ unsplashImageId: photo.id });
  }
}
