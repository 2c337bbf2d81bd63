import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import { drawCloseButton } from '../common/dialog_parts';
import { Cropper, type CropperOptions } from '../widgets/cropper';

const unblockAfterMs = 100;

/** Asks which part of a picture becomes an avatar. */
export class AvatarCropper extends Dialog<{ blob: Blob }> {
  readonly #cropper: Cropper;
  #isBlocked = false;
  #dropUnblock: (() => void) | undefined;

  constructor(options: Pick<CropperOptions, 'entityManager' | 'image'>) {
    super({ isStatic: true, focus: '.image-container' });
    const submitButtonText = i18n.getSingular('Set Image');
    this.#cropper = this.addView('cropper', new Cropper({ ...options, circleCropper: true, submitButtonText }));
    this.#cropper.on('view:closed', () => this.close(this.#cropper.result));
    // A hand that drags the frame may let it go beside the dialog, which is no click there.
    this.#cropper.on('view:cropStart', () => {
      this.#dropUnblock?.();
      this.#isBlocked = true;
    });
    this.#cropper.on('view:cropEnd', () => {
      this.#dropUnblock?.();
      this.#dropUnblock = this.after(unblockAfterMs, () => (this.#isBlocked = false));
    });
    this.modal.on('hide', (request) => this.#isBlocked && request.refuse());
  }

  override render(): this {
    this.#cropper.render();
    return super.render();
  }

  protected override template(): TemplateResult {
    return html`<div class="modal" id="discussion-avatar-cropper">
      <header>
        <h2>${i18n.getSingular('Choose the part to show')}</h2>
        ${drawCloseButton()}
      </header>
      ${this.slot('cropper')}
    </div>`;
  }
}
