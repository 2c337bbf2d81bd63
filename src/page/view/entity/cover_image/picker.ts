/*
 * Runs a dialog of two steps: choose a picture among the attached images or from a file, then crop
 * it. The template shows the cropper while that child view exists and the chooser otherwise, so
 * changing steps means adding or removing the view and asking for a render. A cropper that closes
 * with a result leads to `#finish`, which closes the dialog and starts the upload, or hands the
 * picture straight to the caller for a `ProjectBoard`. The upload callbacks can therefore come
 * after the dialog is gone.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { i18n } from '../../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { Alert } from '../../../base/alert/alert';
import { isFileImage } from '../../../base/file/util';
import { chooseFiles, makeDropZone } from '../../../kit/drop_zone';
import { PaperItem } from '../../../model/paper_item';
import { ProjectBoard } from '../../../model/project_board';
import { Task } from '../../../model/task';
import type { UploadStore } from '../../../sync/upload/attachments';
import { drawCloseButton } from '../../common/dialog_parts';
import { badgeOf } from '../../input/pending_rows';
import { Cropper, type CropperOptions, type CropResult } from '../../widgets/cropper';
import { Popup } from '../../widgets/popups/popup';
import { drawThumbnail } from '../attachments/list_item';
import { Thumbnails, type ThumbnailStore } from '../attachments/thumbnails';
import { followItem } from '../item';
import { uploadCover } from './upload';

export interface PickerOptions extends Pick<
  CropperOptions,
  'circleCropper' | 'resizable' | 'hideBackButton' | 'textHidden' | 'image'
> {
  entityManager: UploadStore & ThumbnailStore & CropperOptions['entityManager'];
  model: Task | PaperItem | ProjectBoard;
  onUploadStarted: () => void;
  onUploadProgress: (upload: { progress: number }) => void;
  /** Hears the id of the attachment that was cropped, if any; for a whiteboard the cropped picture itself, which is not uploaded. */
  onUploadFinished: (result: string | Blob | undefined) => void;
  onUploadError: () => void;
  /** Hears whether `image` is the cover now; not so when the dialog was left, or another picture chosen. */
  onImageEnd?: ((isCover: boolean) => void) | undefined;
  /** With this, `imageURL` or `image` it opens on the crop step. */
  attachmentId?: string | undefined;
  imageURL?: string | undefined;
  title?: string;
}

type Source = Pick<CropperOptions, 'image' | 'selectedAttachmentId' | 'selectedImageURL'>;

/** After a crop gesture, whose release beside the dialog would count as a click there. */
const closeGuardMs = 100;

/** The dialog in which a cover picture is chosen and cropped. It opens when it is drawn; the upload goes on after it has closed. */
export class Picker extends Popup {
  readonly #options: PickerOptions;
  readonly #thumbnails: Thumbnails | undefined;
  #isCloseDisabled = false;
  /**
   * Set once the picture given in the options is on its way to upload, so that the dialog's end
   * does not report it as not taken.
   */
  #isImageTaken = false;
  #cancelGuard: (() => void) | undefined;

  constructor(options: PickerOptions) {
    super();
    const { entityManager, model, onUploadStarted, onUploadProgress, onUploadFinished, onUploadError } = options;
    // Checked at the start, as a missing callback would otherwise show only after the person had
    // cropped a picture.
    if (![onUploadStarted, onUploadProgress, onUploadFinished, onUploadError].every(Boolean)) {
      throw new Error('Missing one or more callback functions');
    }
    this.#options = options;
    // A `ProjectBoard` offers no attached images here, so there is nothing to load and later calls
    // are skipped by `?.`.
    this.#thumbnails = model instanceof ProjectBoard ? undefined : new Thumbnails(this, entityManager, model);
    // A change of the attachments loads pictures for new images. It does not end a crop under way,
    // since the template keeps the cropper as long as that view exists.
    followItem(this, model, ['attachments'], () => this.#showChooser());
    this.modal.on('hide', (request) => this.#isCloseDisabled && request.refuse());
    this.own(() => this.#isImageTaken || options.onImageEnd?.(false));
    const { attachmentId: selectedAttachmentId, imageURL: selectedImageURL, image } = options;
    // Opening on the crop step loads no thumbnails; `#showChooser` does so if the person goes
    // back.
    if (selectedAttachmentId || selectedImageURL || image)
      this.showCropper({ selectedAttachmentId, selectedImageURL, image });
    else this.#thumbnails?.load(this.#images);
  }

  showCropper(source: Source): void {
    // The image from the options is taken out because `source` may have none: after choosing an
    // attached image, the spread below would otherwise bring the first image along with it.
    const { image: _given, model, ...options } = this.#options;
    const hideLabel =
      model instanceof Task ? i18n.getSingular('Hide task name on circles') : i18n.getSingular('Hide text on branches');
    const cropper = new Cropper({
      ...options,
      ...source,
      ...(model instanceof ProjectBoard ? {} : { hideLabel }),
      model,
      submitButtonText: this.#title,
      isCoverImage: !(model instanceof PaperItem && model.get('type') === 'floatingidea'),
    });
    cropper.on('view:cropStart', () => {
      // A new gesture within 100 ms of the last one stops the pending timer, which would otherwise
      // allow closing in the middle of the gesture.
      this.#cancelGuard?.();
      this.#isCloseDisabled = true;
    });
    cropper.on(
      'view:cropEnd',
      () => (this.#cancelGuard = this.after(closeGuardMs, () => (this.#isCloseDisabled = false))),
    );
    cropper.on('view:closed', () => {
      // Closed without a result means going back, so the view is removed first; while it exists
      // the template would go on showing it.
      if (cropper.result) return this.#finish(cropper.result, source);
      this.removeView('cropper');
      this.#showChooser();
    });
    this.replaceView('cropper', cropper).render();
    this.requestRender();
  }

  protected override template(): TemplateResult {
    return html`<div class="modal cover-picker">
      <header>
        <h2>${this.#title}</h2>
        ${drawCloseButton()}
      </header>
      ${this.hasView('cropper') ? this.slot('cropper') : this.#drawChooser()}
    </div>`;
  }

  get #title(): string {
    return this.#options.title ?? i18n.getSingular('Set Cover Image');
  }

  get #images(): AttachmentEntry[] {
    const { model } = this.#options;
    return model instanceof ProjectBoard ? [] : model.getImageAttachments(true);
  }

  #showChooser(): void {
    this.#thumbnails?.load(this.#images);
    this.requestRender();
  }

  #drawChooser(): TemplateResult {
    const images = this.#images;
    const choose = (): void => void chooseFiles({ accept: 'image/*', isMultiple: false }).then(this.#takeFiles);
    return html`<div class="body">
      <button type="button" class="cover-upload" autofocus ${ref(this.#takeDrops)} @click=${choose}>
        <span class="sign"><i class="icon-upload"></i></span>
        <strong>${i18n.getSingular('Choose an image')}</strong>
        <span class="muted">${i18n.getSingular('or drop it here')}</span>
      </button>
      ${
        images.length
          ? html`<section class="cover-attachments">
              <h3 class="label">${i18n.getSingular('Attached images')}</h3>
              <ul>
                ${images.map((entry) => this.#drawImage(entry))}
              </ul>
            </section>`
          : nothing
      }
    </div>`;
  }

  #drawImage(entry: AttachmentEntry): TemplateResult {
    const { _id, filename } = entry;
    return html`<li>
      <button
        type="button"
        data-id=${_id}
        title=${filename}
        @click=${() => this.showCropper({ selectedAttachmentId: _id })}
      >
        <span class="file-badge attachment-thumb">${badgeOf(entry)}${drawThumbnail(this.#thumbnails?.get(_id))}</span>
        <bdi class="clip">${filename}</bdi>
      </button>
    </li>`;
  }

  readonly #takeDrops = (zone: Element | undefined): void => {
    // Lit calls a ref with undefined when the element goes, hence the check. The callback is a
    // field because a new function at each render would make lit call it again and set up another
    // drop zone.
    if (zone instanceof HTMLElement) this.own(makeDropZone(zone, { onFiles: this.#takeFiles }));
  };

  /**
   * Only the first file is used, and none may come if the choice was cancelled. The dialog may
   * also have been removed while the file chooser was open.
   */
  readonly #takeFiles = ([image]: File[]): void => {
    if (!image || this.isRemoved) return;
    if (isFileImage(image)) this.showCropper({ image });
    else Alert.warn(i18n.getSingular('Please select an image to continue'));
  };

  #finish({ blob: picture, hideEntityName }: CropResult, { selectedAttachmentId: attachmentId, image }: Source): void {
    const { entityManager, model, onUploadStarted, onUploadProgress, onUploadFinished, onUploadError } = this.#options;
    // Compared by identity: only the image given in the options has its outcome reported by the
    // upload. For any other picture `#isImageTaken` stays false, and the dialog's end reports
    // false instead.
    const onImageEnd = image && image === this.#options.image ? this.#options.onImageEnd : undefined;
    // With the dialog already closed the result is dropped, and no upload begins.
    if (!this.modal.isOpen) return;
    // This and the next line must come before `close()`: the dialog's end reads the first flag,
    // and the hide handler would refuse while the second is still set by the 100 ms guard.
    this.#isImageTaken = onImageEnd !== undefined;
    this.#isCloseDisabled = false;
    this.close();
    // Nothing is uploaded in this case, so `onUploadFinished` is the only upload callback that
    // runs.
    if (model instanceof ProjectBoard) return onUploadFinished(picture);
    // Callers hear of each step once the event that caused it is over.
    queueMicrotask(onUploadStarted);
    uploadCover({
      entityManager,
      model,
      picture,
      attachmentId,
      hideEntityName,
      onProgress: (progress) => onUploadProgress({ progress }),
      onEnd: (isStored) => {
        // The id is undefined for a picture that came from a file. `onImageEnd` is called directly
        // and so runs before the callback queued here.
        queueMicrotask(isStored ? () => onUploadFinished(attachmentId) : onUploadError);
        onImageEnd?.(isStored);
      },
    });
  }
}
