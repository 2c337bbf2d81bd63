import { Dialog } from '../../../base/overlay/dialog';

/** A dialog that opens when it is drawn first. Its owner removes it at "view:closed". */
export abstract class Popup extends Dialog {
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
