import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';

/** Turns in the place of what is still being loaded. */
export class Loading extends View {
  constructor() {
    super();
    this.el.className = 'content-loading loading';
    this.el.role = 'status';
  }

  protected override template(): TemplateResult {
    return html`<span class="spinner" role="img" aria-label=${i18n.getSingular('Loading...')}></span>`;
  }
}
