import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';

/** Over everything, where the program can't be used without a connection. */
export class OfflineBanner extends View {
  protected override template(): TemplateResult {
    return html`<div class="banner warning offline-banner" role="alert">
      <i class="icon-sync-offline"></i
      ><span>${i18n.getSingular('You are offline. Internet connection is required')}</span>
    </div>`;
  }
}
