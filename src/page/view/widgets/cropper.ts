import CropTool from 'cropperjs';
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { drawingCopies } from '../../../shared/pictures';
import { Alert } from '../../base/alert/alert';
import { View } from '../../base/halvoran/view';
import type { API, AttachmentHolderKind } from '../../sync/api/api';
import { type CropSource, encode, readCropSource } from './crop_source';

export interface CropperOptions {
  entityManager: { getAPI(): Pick<API, 'getDownloadLocation'> };
  /** Owns the attachment. */
  model?: { readonly id: string; getEntityType(): string | undefined } | undefined;
  /** One of these three is the picture; the first one given counts. */
  selectedAttachmentId?: string | undefined;
  selectedImageURL?: string | undefined;
  image?: Blob | undefined;
  /** Shows a circle. The result stays the square around it. */
  circleCropper?: boolean;
  submitButtonText?: string;
  /** Asks whether the text over the cover is hidden. */
  isCoverImage?: boolean;
  hideLabel?: string;
  textHidden?: boolean;
  hideBackButton?: boolean;
  /** Any ratio, in place of a square. */
  resizable?: boolean;
}

export interface CropResult {
  blob: Blob;
  hideEntityName: boolean;
  /** In pixels. */
  imageProperties: { width: number; height: number };
}

interface CropperEvents {
  /** From here to its end the dialog around must not close: the pointer may be let go anywhere. */
  'view:cropStart': [];
  'view:cropEnd': [];
}

const tellUnreadable = (): void =>
  Alert.warn(i18n.getSingular('This image can’t be opened. Please choose another one.'));

/** Lets a part of a picture be chosen. The body and footer of its owner's dialog; "view:closed" comes with a `CropResult` or nothing. */
export class Cropper extends View<CropperEvents> {
  readonly #options: CropperOptions;
  /** What the person chose, once the view has closed. */
  result: CropResult | undefined;
  #source: CropSource | undefined;
  #tool: CropTool | undefined;
  #isStarted = false;
  #isReady = false;
  #isChanging = false;
  #isCutting = false;

  constructor(options: CropperOptions) {
    super();
    const { entityManager, image, selectedAttachmentId, selectedImageURL } = options;
    if (!entityManager) throw new Error('entityManager is required');
    if (!image && !selectedAttachmentId && !selectedImageURL) {
      throw new Error('One of image or selectedAttachmentId or selectedImageURL is required');
    }
    this.#options = options;
    this.el.className = 'modal-body cropper';
    this.own(() => {
      this.#tool?.destroy();
      this.#source?.release();
    });
  }

  override render(): this {
    super.render();
    if (this.#isStarted) return this;
    this.#isStarted = true;
    this.#findSource((source) => void this.#start(source));
    return this;
  }

  protected override template(): TemplateResult {
    const {
      circleCropper,
      isCoverImage,
      hideLabel,
      textHidden = false,
      hideBackButton,
      submitButtonText,
    } = this.#options;
    const picture = this.#source?.image;
    return html`<div class="cropper-loading" role="status" ?hidden=${this.#isReady}>
        <span class="spinner"></span>${i18n.getSingular('Loading...')}
      </div>
      <div
        class="image-container ${circleCropper ? 'circle-cropper' : ''}"
        style=${picture ? `--ratio: ${picture.naturalWidth / picture.naturalHeight}` : ''}
        tabindex="0"
        role="group"
        aria-label=${i18n.getSingular('Arrow keys move the crop area. With Shift they change its size.')}
        @keydown=${(event: KeyboardEvent) => this.#onKeydown(event)}
      >
        ${picture ?? nothing}
      </div>
      <footer class="modal-footer cropper-footer">
        ${
          isCoverImage
            ? html`<label class="choice start">
                <input type="checkbox" class="check hide-entity-name" value="true" ?checked=${textHidden} />
                ${hideLabel ?? i18n.getSingular('Hide text')}
              </label>`
            : nothing
        }
        ${
          hideBackButton
            ? nothing
            : html`<button class="btn btn-quiet back" @click=${() => this.onClickBack()}>
                ${i18n.getSingular('Back')}
              </button>`
        }
        <button
          class="btn btn-primary set-cover-image"
          ?disabled=${!this.#isReady}
          @click=${() => void this.onClickSetCoverImage()}
        >
          ${submitButtonText ?? i18n.getSingular('Submit')}
        </button>
      </footer>`;
  }

  /** An attachment is asked for at the service, which may refuse it. */
  #findSource(found: (source: Blob | string) => void): void {
    const { entityManager, image, model, selectedAttachmentId, selectedImageURL } = this.#options;
    if (!selectedAttachmentId) {
      const source = selectedImageURL || image;
      if (source) found(source);
      return;
    }
    if (!model) throw new Error('An attachment needs its model');
    const entity = { entityType: requireHolder(model.getEntityType()), entityId: model.id };
    const asked = { ...entity, attachmentId: selectedAttachmentId, extraSizes: drawingCopies };
    const request = entityManager.getAPI().getDownloadLocation(asked, ({ status, body }) => {
      if (this.isRemoved) return;
      if (status === 200 && body?.url) {
        found(body.url);
        return;
      }
      // A drawing without a copy, for one.
      if (status === 404) tellUnreadable();
      else console.log('API Error');
      this.trigger('view:closed');
    });
    this.own(() => request.abort());
  }

  async #start(from: Blob | string): Promise<void> {
    let source: CropSource;
    try {
      source = await readCropSource(from);
    } catch {
      if (this.isRemoved) return;
      tellUnreadable();
      this.trigger('view:closed');
      return;
    }
    if (this.isRemoved) {
      source.release();
      return;
    }
    this.#source = source;
    source.image.alt = i18n.getSingular('Image to crop');
    super.render();
    this.#frame(source.image);
    // The tool itself would enlarge the picture when the window gets smaller.
    let dropFrame: (() => void) | undefined;
    this.listenToDom(window, 'resize', () => {
      dropFrame?.();
      dropFrame = this.after(100, () => this.#frame(source.image));
    });
  }

  /** Lays the frame over the picture, around the part chosen so far. */
  #frame(image: HTMLImageElement): void {
    const { resizable, selectedAttachmentId, selectedImageURL } = this.#options;
    const former = this.#isReady && this.#tool;
    const chosen = former && { ...former.getCropBoxData(), from: former.getContainerData().width };
    this.#tool?.destroy();
    // A hand that is still at it has nothing to hold any more.
    this.#endChange();
    const tool = new CropTool(image, {
      responsive: false,
      // The whole picture is seen, and the area stays inside it.
      viewMode: 1,
      dragMode: 'none',
      aspectRatio: resizable ? NaN : 1,
      autoCropArea: selectedAttachmentId || selectedImageURL ? 0.8 : 1,
      // As narrow as the picture is.
      minContainerWidth: 1,
      minContainerHeight: 1,
      minCropBoxWidth: 25,
      minCropBoxHeight: 25,
      movable: false,
      zoomable: false,
      rotatable: false,
      scalable: false,
      toggleDragModeOnDblclick: false,
      highlight: false,
      guides: false,
      center: false,
      background: false,
      // The browser has turned the picture already, and its data lie here.
      checkOrientation: false,
      checkCrossOrigin: false,
      cropstart: () => {
        this.#isChanging = true;
        this.trigger('view:cropStart');
      },
      cropend: () => this.#endChange(),
      ready: () => {
        if (chosen) {
          const { left, top, width, height, from } = chosen;
          const scale = tool.getContainerData().width / from;
          tool.setCropBoxData({ left: left * scale, top: top * scale, width: width * scale, height: height * scale });
        }
        const isFirst = !this.#isReady;
        this.#isReady = true;
        super.render();
        // The dialog around it could not give the focus to a button that was disabled.
        if (isFirst) this.el.querySelector<HTMLElement>('.set-cover-image')?.focus();
      },
    });
    this.#tool = tool;
  }

  #endChange(): void {
    if (!this.#isChanging) return;
    this.#isChanging = false;
    this.trigger('view:cropEnd');
  }

  #onKeydown(event: KeyboardEvent): void {
    const step = steps[event.key];
    if (!step || !this.#isReady || !this.#tool) return;
    const box = this.#tool.getCropBoxData();
    event.preventDefault();
    const [x, y] = step;
    if (!event.shiftKey) this.#tool.setCropBoxData({ left: box.left + x, top: box.top + y });
    else if (this.#options.resizable) this.#tool.setCropBoxData({ width: box.width + x, height: box.height + y });
    else this.#tool.setCropBoxData({ width: box.width + x + y });
  }

  async onClickSetCoverImage(): Promise<void> {
    const type = this.getImageType();
    // Only some types can be seen through.
    const surface = this.#tool?.getCroppedCanvas(type === 'image/jpeg' ? { fillColor: '#fff' } : {});
    if (!surface || !this.#isReady || this.#isCutting) return;
    this.#isCutting = true;
    const blob = await encode(surface, type).finally(() => (this.#isCutting = false));
    if (this.isRemoved) return;
    const hideEntityName = this.el.querySelector<HTMLInputElement>('.hide-entity-name')?.checked ?? false;
    this.result = { blob, hideEntityName, imageProperties: { width: surface.width, height: surface.height } };
    this.trigger('view:closed', { ...this.result });
  }

  onClickBack(): void {
    this.trigger('view:closed');
  }

  /** What the result is asked to be. */
  getImageType(): string {
    const { image, model, selectedImageURL } = this.#options;
    if (image?.type) return image.type;
    return selectedImageURL || model?.getEntityType() === 'PAPER_ITEM' ? 'image/png' : 'image/jpeg';
  }
}

const steps: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-10, 0],
  ArrowRight: [10, 0],
  ArrowUp: [0, -10],
  ArrowDown: [0, 10],
};

const holders = ['TASK', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM', 'DISCUSSION', 'EXPORT_JOB'] as const;
function requireHolder(kind: string | undefined): AttachmentHolderKind {
  const holder = holders.find((name) => name === kind);
  if (!holder) throw new Error(`Invalid entityType '${kind}'`);
  return holder;
}
