import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';

export interface InactiveOwnerBannerProps {
  /** The board on screen; none on the home screen, where the notice is about any of the boards. */
  currentBoard?: { getName(): string } | undefined;
  conf: { readonly services: { readonly account: { readonly url: string } } };
}

/** One line about boards whose owner's account is inactive, with the way to the account site. */
export class InactiveOwnerBanner extends ViewComponent<InactiveOwnerBannerProps> {
  constructor() {
    super();
    this.el.className = 'banner warning inactive-owner-banner';
  }

  protected override template(): TemplateResult {
    const { currentBoard, conf } = this.props;
    const text = currentBoard
      ? i18n.getSingular('The owner of this board has an inactive account.')
      : i18n.getSingular('Some of your boards belong to an inactive account.');
    return html`<i class="icon-warning"></i><span>${text}</span> ${
        conf.services.account.url
          ? html`<a class="btn small" href=${conf.services.account.url} target="_blank" rel="noopener"
              >${i18n.getSingular('Manage accounts')}</a
            >`
          : nothing
      }`;
  }
}
