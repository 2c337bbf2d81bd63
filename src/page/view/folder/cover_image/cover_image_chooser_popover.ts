/*
 * Lets a person set the cover of a folder by dropping or choosing an image file, or by searching
 * for a photo. The view moves between idle, uploading and searching; `#become` stores the state
 * and asks for a render, and the template draws the matching screen. An upload goes on after the
 * view is removed, so `newestUploads`, shared by all choosers, decides at its end whether it may
 * still set the cover. Success ends in `view:closed`, failure in a message.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../../shared/i18n/current';
import { hasAbility } from '../../../base/abilities';
import { Alert } from '../../../base/alert/alert';
import { isFileImage } from '../../../base/file/util';
import { View } from '../../../base/halvoran/view';
import { increment, track } from '../../../base/tracking/tracking';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { chooseFiles, makeDropZone } from '../../../kit/drop_zone';
import type { Folder } from '../../../model/folder';
import { uploadPublicPicture } from '../../../sync/upload/stored_file';
import { wordFailure } from '../../../sync/upload/util';
import type { ShellEntityManager } from '../../app/contracts';
import { ImageChooserSearchWeb } from '../../widgets/image_chooser/search_web';

/**
 * An error exists only while idle, so starting an upload or a search clears the last one.
 */
type State =
  | { kind: 'idle'; error?: string }
  | { kind: 'uploading'; fileName: string; previewUrl: string; progress: number }
  | { kind: 'searching' };

/** The upload that each folder waits for: one that was begun earlier and ends later sets no cover. */
const newestUploads = new WeakMap<Folder, File>();

/** Finds a cover for a folder: a picture from this computer, or a photo from the library. An upload outlives it. */
export class CoverImageChooserPopover extends View {
  readonly #entityManager: ShellEntityManager;
  readonly #folder: Folder;
  #state: State = { kind: 'idle' };

  constructor({ entityManager, model }: { entityManager: ShellEntityManager; model: Folder }) {
    super();
    this.#entityManager = entityManager;
    this.#folder = model;
    this.el.className = 'cover-image-chooser';
    // A function, so the state is read when asked: a drop is refused during an upload or a search.
    // Of several dropped files only the first is used.
    const mayDrop = (): boolean => this.#state.kind === 'idle';
    this.own(makeDropZone(this.el, { mayDrop, onFiles: ([file]) => void this.upload(file) }));
  }

  protected override template(): TemplateResult {
    const state = this.#state;
    if (state.kind === 'searching') return html`${this.slot('image-search')}`;
    if (state.kind === 'uploading') {
      // Rounded once for both the label and the bar, so 25.6 shows as 26 in each.
      const percent = Math.round(state.progress);
      return html`<div class="cover-upload">
        <img src=${state.previewUrl} alt="" />
        <span class="clip">${state.fileName}</span>
        <span class="progress" role="progressbar" aria-label=${i18n.getSingular('Uploading')} aria-valuenow=${percent}
          ><i style=${styleMap({ '--value': `${percent}%` })}></i
        ></span>
      </div>`;
    }
    // If no file comes back, the first element is undefined and `upload` does nothing.
    const choose = async (): Promise<void> =>
      this.upload((await chooseFiles({ accept: 'image/*', isMultiple: false }))[0]);
    return html`<div class="cover-drop-zone">
        <i class="icon-image"></i>
        <p class="small muted">${i18n.getSingular('Drop an image here')}</p>
        <button type="button" class="btn" @click=${() => void choose()}>${i18n.getSingular('Upload an image')}</button>
      </div>
      ${state.error ? html`<p class="messages error" role="alert">${state.error}</p>` : nothing}
      ${
        hasAbility('PHOTO_SEARCH')
          ? html`<button type="button" class="btn btn-quiet wide" @click=${() => this.renderImageSearch()}>
              <i class="icon-search"></i>${i18n.getSingular('Search images')}
            </button>`
          : nothing
      }`;
  }

  renderImageSearch(): void {
    const entityManager = this.#entityManager;
    const search = new ImageChooserSearchWeb({
      entityManager,
      // Forgetting the newest upload keeps one that is still running from replacing this photo
      // when it ends. The popover is not closed here but by the `close` event of the search.
      onSelect: ({ id, urls }) => {
        newestUploads.delete(this.#folder);
        this.#folder.setCoverImage(entityManager, { largeUrl: urls.regular, smallUrl: urls.thumb });
        entityManager.getAPI().unsplashDownload({ unsplashImageId: id });
      },
    });
    search.on('close', () => this.trigger('view:closed'));
    // The search is put in its slot before the state changes, so the template finds it there.
    this.replaceView('image-search', search).render();
    this.#become({ kind: 'searching' });
  }

  /**
   * Every way of picking a file ends here. A missing file is ignored and one that is not an image
   * is turned down before anything is sent.
   */
  async upload(file: File | undefined): Promise<void> {
    if (!file) return;
    if (!isFileImage(file)) return this.#fail(i18n.getSingular('Please select an image to continue'));
    const folder = this.#folder;
    const state = {
      kind: 'uploading' as const,
      fileName: file.name,
      previewUrl: URL.createObjectURL(file),
      progress: 0,
    };
    // From here on, an earlier upload for the same folder no longer matches and will set no cover,
    // even if it was begun in another chooser.
    newestUploads.set(folder, file);
    this.#become(state);
    // The share runs from 0 to 1 and the state holds percent: 0.4 becomes 40.
    const tell = (share: number): void => this.#become({ ...state, progress: share * 100 });
    let failure = '';
    // The catch turns a failure into an undefined address, so that success and failure both go
    // through the clean-up and checks below.
    const largeUrl = await uploadPublicPicture(this.#entityManager.getAPI(), file, tell).catch((error: unknown) => {
      console.error('Folder: cover image upload failed', error);
      failure = wordFailure(error, i18n.getSingular('The image could not be uploaded. Please try again.'));
    });
    // Must come before the early returns, or the browser would keep the preview's data for as long
    // as the page is open.
    URL.revokeObjectURL(state.previewUrl);
    // An upload that was overtaken, or that ends when there is no user any more, stops without a
    // message, whether it succeeded or not.
    if (newestUploads.get(folder) !== file || !this.#entityManager.user) return;
    if (!largeUrl) return this.#fail(failure);
    // The folder may have been deleted during the wait. An upload yields a single address, so
    // there is no small picture.
    if (!folder.getDeleted()) folder.setCoverImage(this.#entityManager, { largeUrl, smallUrl: null });
    sendWebEvent('Folder', 'Set Cover Image', 'From Image Upload');
    track('cover image uploaded');
    increment('#cover images uploaded');
    this.trigger('view:closed');
  }

  /**
   * A removed view can no longer show the error, so it goes to an alert. Otherwise the chooser
   * returns to idle, ready for another try.
   */
  #fail(error: string): void {
    if (this.isRemoved) Alert.error(error);
    else this.#become({ kind: 'idle', error });
  }

  #become(state: State): void {
    this.#state = state;
    this.requestRender();
  }
}
