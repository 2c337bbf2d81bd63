/*
 * Asks for a review on one of three services and records how the person reacts. The service, fixed
 * when the popup is made, decides the label, the address of the link and the names under which
 * events are recorded. Viewing, cancelling and following the link all go through #record(), and
 * the latter two close the popup afterwards.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { track } from '../../../../base/tracking/tracking';
import { sendWebEvent } from '../../../../base/tracking/web_analytics';
import { siteAddress } from '../../../common/site_links';
import { Popup } from '../popup';

export const serviceLabels = { google: 'Google', facebook: 'Facebook', capterra: 'Capterra' } as const;
/**
 * Derived from the labels, so a service added there must also get a path below before the code
 * compiles.
 */
export type ReviewService = keyof typeof serviceLabels;

const reviewPaths: Readonly<Record<ReviewService, string>> = {
  google: '/jump/social/google/reviews',
  facebook: '/jump/social/facebook/reviews',
  capterra: '/jump/social/capterra',
};

export interface RateServiceOptions {
  service?: ReviewService | undefined;
  /** A click beside it doesn't close it. */
  static?: boolean | undefined;
}

/** Asks somebody who has been here for a while to write a review. */
export class RateZuvoServicePopup extends Popup {
  readonly service: ReviewService;

  /**
   * Without options it asks for Google, and a click beside it closes it.
   */
  constructor({ service = 'google', static: isStatic = false }: RateServiceOptions = {}) {
    super({ isStatic });
    this.service = service;
  }

  /**
   * Reports one step to both kinds of tracking. For capterra, viewing becomes "Rate Zuvo
   * (Capterra) - Viewed" with the label for the web, and "rate halvoran (capterra) [viewed]" with
   * the key for the product.
   */
  #record(webAction: string, productAction: string): void {
    const label = serviceLabels[this.service];
    sendWebEvent('Marketing', `Rate Zuvo (${label}) - ${webAction}`, label);
    track(`rate halvoran (${this.service}) [${productAction}]`);
  }

  protected override onOpen(): void {
    this.#record('Viewed', 'viewed');
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert notice-popup rating">
      <img src=${new URL('../../../../assets/art/frog.svg', import.meta.url).href} alt="" />
      <h2>${i18n.getSingular('Do you like Zuvo?')}</h2>
      <p>
        ${i18n.getSingular('A few words on {{service}} help others to find it.', { service: serviceLabels[this.service] })}
      </p>
      <div class="actions">
        <button class="btn cancel" @click=${() => this.onClickCancel()}>${i18n.getSingular('Not now')}</button>
        <a
          class="btn btn-primary rate-zuvo"
          href=${siteAddress(reviewPaths[this.service])}
          target="_blank"
          rel="noopener"
          @click=${() => this.onClickRateZuvo()}
          >${i18n.getSingular('Write a review')}</a
        >
      </div>
    </div>`;
  }

  /** The link itself leads to the review. */
  onClickRateZuvo(): void {
    // The click isn't prevented, so the browser follows the link in a new tab while this one
    // records and closes.
    this.#record('Clicked Rate', 'clicked rate');
    this.close();
  }

  onClickCancel(): void {
    this.#record('Clicked Cancel', 'clicked cancel');
    this.close();
  }
}
