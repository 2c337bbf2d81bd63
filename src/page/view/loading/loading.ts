import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { drawSpinner } from '../common/states';

const patienceMs = 3000;

/** Turns in the place of what is still being loaded. */
export class Loading extends View {
  #isLate = false;

  /** A new board that waits for its contents says so after a while: offline that can take long. */
  constructor({ isFilling = false } = {}) {
    super();
    if (isFilling) {
      this.after(patienceMs, () => {
        this.#isLate = true;
        this.render();
      });
    }
    this.el.className = 'content-loading loading';
    this.el.role = 'status';
  }

  protected override template(): TemplateResult {
    return html`${drawSpinner()}${
      this.#isLate
        ? html`<p class="muted">
            ${i18n.getSingular('Its contents have not been copied yet. If you are offline, they come once you are back online.')}
          </p>`
        : nothing
    }`;
  }
}
