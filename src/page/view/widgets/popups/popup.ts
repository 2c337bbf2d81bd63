import { Dialog, type DialogResult } from '../../../base/overlay/dialog';

/** A dialog that opens when it is drawn first. Its owner removes it at "view:closed". */
export abstract class Popup<R extends DialogResult = DialogResult> extends Dialog<R> {
  #isOpened = false;

  /** Records that somebody sees it. */
  protected onOpen(): void {}

  override render(): this {
    super.render();
    if (this.#isOpened) return this;
    this.#isOpened = true;
    this.onOpen();
    this.modal.show();
    return this;
  }
}
