import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';

/** Asks to confirm the e-mail address before going on. */
export class ActivationRequired extends View {
  constructor({ el }: { el: HTMLElement; source: 'LOGIN' | 'SIGNUP' }) {
    super(el);
  }

  protected override template(): TemplateResult {
    return html`<p>${i18n.getSingular('Please confirm your email address.')}</p>`;
  }
}
