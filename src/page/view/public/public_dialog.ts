import type { ModalOptions } from '../../base/overlay/modal';
import { Popup } from '../widgets/popups/popup';

/** A dialog for visitors of a public board, over a darker screen. */
export abstract class PublicDialog extends Popup<{ success: boolean }> {
  constructor(options: ModalOptions = {}) {
    super(options);
    this.modal.on('hidden', () => document.body.classList.remove('dark-modal-backdrop'));
  }

  protected override onOpen(): void {
    document.body.classList.add('dark-modal-backdrop');
  }
}
