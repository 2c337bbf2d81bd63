import { View } from '../halvoran/view';
import { Modal, type ModalOptions } from './modal';

export type DialogResult = Readonly<Record<string, unknown>>;

/**
 * A view that is a modal dialog. Its template is one `.modal` box; `openDialog` puts it on the screen. "view:closed" comes once it
 * has gone, with what was given to `close`.
 */
export abstract class Dialog<R extends DialogResult = DialogResult> extends View<{ 'view:closing': [] }> {
  readonly modal: Modal;
  #result: R | undefined;

  constructor(options: ModalOptions = {}) {
    super();
    this.modal = new Modal(this.el, options);
    this.modal.on('hiding', () => this.trigger('view:closing'));
    this.modal.on('hidden', () => this.trigger('view:closed', this.#result));
    this.own(() => this.modal.destroy());
    // A close button needs no listener of its own.
    this.listenToDom(this.el, 'click', ({ target }) => {
      if (target instanceof Element && target.closest('.close, .close-button')) this.close();
    });
  }

  get result(): R | undefined {
    return this.#result;
  }

  /** Answers false when a listener keeps it open. While it fades away, its first result stays. */
  close(result?: R): boolean {
    if (!this.modal.isOpen) return this.modal.hide();
    const former = this.#result;
    this.#result = result;
    const isClosing = this.modal.hide();
    if (!isClosing) this.#result = former;
    return isClosing;
  }
}

/** Draws and shows a dialog, which outlives its opener; answers what it was closed with, once it has gone and is removed. */
export function openDialog<R extends DialogResult>(dialog: Dialog<R>): Promise<R | undefined> {
  return new Promise((resolve) => {
    dialog.modal.on('hidden', () => {
      dialog.remove();
      resolve(dialog.result);
    });
    dialog.render();
    dialog.modal.show();
  });
}
