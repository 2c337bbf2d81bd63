import type { DialogResult } from '../../base/overlay/dialog';
import type { ModalOptions } from '../../base/overlay/modal';
import { Popup } from '../widgets/popups/popup';

export interface FadeOption {
  /** False for a dialog that takes the place of another. */
  showFade?: boolean | undefined;
}

/** A dialog that may be one step of several: the screen behind stays dimmed from one to the next. */
export abstract class BoardDialog<R extends DialogResult = DialogResult> extends Popup<R> {
  constructor({ showFade }: FadeOption, options?: ModalOptions) {
    super(options);
    this.el.classList.toggle('at-once', showFade === false);
  }

  /** Closes it for the one that follows. */
  protected handOver(result: R): void {
    this.el.classList.add('at-once');
    this.close(result);
  }
}
