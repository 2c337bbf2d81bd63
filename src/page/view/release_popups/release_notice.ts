import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { siteAddress } from '../common/site_links';
import { Popup } from '../widgets/popups/popup';

interface Notice {
  title: string;
  text: string;
  button: string;
  /** The page of the web site that the button opens. */
  path: string;
}

/** Tells once about changed terms. Only its own buttons close it. */
export abstract class ReleaseNotice extends Popup {
  constructor(entityManager: unknown) {
    super({ isStatic: true });
    if (!entityManager) throw new Error('entityManager is required');
  }

  protected abstract notice(): Notice;

  protected override template(): TemplateResult {
    const { title, text, button } = this.notice();
    return html`<div class="modal alert notice-popup">
      <button class="btn btn-quiet btn-icon small close" title=${i18n.getSingular('Close')}>
        <i class="icon-close"></i>
      </button>
      <img src=${new URL('../../assets/art/policy.svg', import.meta.url).href} alt="" />
      <h2>${title}</h2>
      <p>${text}</p>
      <div class="actions">
        <button class="btn btn-primary" @click=${() => this.onClickActionLink()}>${button}</button>
      </div>
    </div>`;
  }

  onClickActionLink(): void {
    hostBridge.openExternalUrl(siteAddress(this.notice().path));
    this.close();
  }
}
