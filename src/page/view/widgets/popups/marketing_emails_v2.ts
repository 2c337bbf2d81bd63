/*
 * Puts a yes-or-no question and hands the answer to the API. Both buttons share one handler, which
 * tells them apart by data-value. A click locks both, marks the pressed one as busy and sends the
 * answer; the dialog closes only when the API calls back.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { setBusy } from '../../../kit/busy';
import type { API } from '../../../sync/api/api';
import { Popup } from './popup';

export interface MarketingEmailsOptions {
  entityManager: { getAPI(): Pick<API, 'updateMarketingEmailsV2'> };
}

/** Asks whether somebody wants news by e-mail. The service asks again as long as it has no answer. */
export class MarketingEmailsV2 extends Popup {
  readonly #entityManager: MarketingEmailsOptions['entityManager'];

  constructor({ entityManager }: MarketingEmailsOptions) {
    super({ isStatic: true });
    if (!entityManager) throw new Error('entityManager is required');
    this.#entityManager = entityManager;
  }

  protected override template(): TemplateResult {
    const answer = (event: Event): void => this.onClickMarketingAction(event);
    return html`<div class="modal alert notice-popup">
      <img src=${new URL('../../../assets/art/letter.svg', import.meta.url).href} alt="" />
      <h2>${i18n.getSingular('News by e-mail?')}</h2>
      <p>
        ${i18n.getSingular('Now and then we write about new features and good ways to plan. You can stop it at any time.')}
      </p>
      <div class="actions">
        <button class="btn marketing-action" data-value="no" @click=${answer}>${i18n.getSingular('No, thanks')}</button>
        <button class="btn btn-primary marketing-action" data-value="yes" @click=${answer}>
          ${i18n.getSingular('Yes, please')}
        </button>
      </div>
    </div>`;
  }

  onClickMarketingAction(event: Event): void {
    event.preventDefault();
    // currentTarget is the button that holds the listener, even when the click lands on something
    // inside it.
    const { currentTarget: button } = event;
    if (!(button instanceof HTMLElement)) return;
    // Both buttons are locked before sending, so a second click can't send another answer, perhaps
    // the opposite one.
    for (const each of this.el.querySelectorAll<HTMLElement>('.marketing-action')) each.inert = true;
    setBusy(button, true);
    // Anything but "yes" counts as no. The callback ignores the result it is given, so a failed
    // request closes the dialog too and nobody is stuck before locked buttons.
    this.#entityManager.getAPI().updateMarketingEmailsV2(button.dataset['value'] === 'yes', () => this.close());
  }
}
