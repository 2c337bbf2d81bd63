import { Dialog } from '../../base/overlay/dialog';
import type { ModalOptions } from '../../base/overlay/modal';

/** A dialog for visitors of a public board. It shows itself when it is drawn first, over a darker screen. */
export abstract class PublicDialog extends Dialog<{ success: boolean }> {
  #isShown = false;

  constructor(options: ModalOptions = {}) {
    super(options);
    this.modal.on('hidden', () => document.body.classList.remove('dark-modal-backdrop'));
  }

  override render(): this {
    super.render();
    if (this.#isShown) return this;
    this.#isShown = true;
    document.body.classList.add('dark-modal-backdrop');
    this.modal.show();
    return this;
  }
}
