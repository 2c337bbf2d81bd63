/*
 * Asks for one to five stars and leads on to one of two pages, depending on the number. The first
 * drawing opens the popup and records the view. A click on a star records the number, opens the
 * page through the host and closes the popup, so there is no way to correct a choice.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { sendWebEvent } from '../../../../base/tracking/web_analytics';
import { siteAddress } from '../../../common/site_links';
import { Popup } from '../popup';

const STARS = [1, 2, 3, 4, 5];
/**
 * The lowest number that leads to the review page: 3 stars go to "provide-feedback", 4 go to
 * "leave-review".
 */
const fewestToReview = 4;

/** Asks for stars. Who gives few can say what is wrong, who gives many can tell others. */
export class RateZuvoStarsPopup extends Popup {
  static readonly STARS = STARS;

  constructor() {
    super({ isStatic: true });
  }

  protected override onOpen(): void {
    sendWebEvent('Marketing', 'Rate Zuvo (Stars) - Viewed', 'Stars');
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert notice-popup rating">
      <button class="btn btn-quiet btn-icon small close close-button" title=${i18n.getSingular('Close')}>
        <i class="icon-close"></i>
      </button>
      <img src=${new URL('../../../../assets/art/frog.svg', import.meta.url).href} alt="" />
      <h2>${i18n.getSingular('How do you like Zuvo?')}</h2>
      <p>${i18n.getSingular('One star for “no”, five for “very much”.')}</p>
      <div class="stars-wrapper">
        ${STARS.map(
          (star) =>
            html`<button
              data-star=${star}
              aria-label=${i18n.getPlural('1 star', '{{count}} stars', { count: star })}
              @click=${() => this.onClickStar(star)}
            >
              <i class="icon-star"></i><i class="icon-favourite"></i>
            </button>`,
        )}
      </div>
    </div>`;
  }

  onClickStar(star: number): void {
    sendWebEvent('Marketing', 'Rate Zuvo (Stars) - Clicked Star', String(star));
    const page = star < fewestToReview ? 'provide-feedback' : 'leave-review';
    const origin = 'utm_source=zuvo-app&utm_medium=pop-up&utm_campaign=star-rating';
    // The number travels in the address as well, so 4 stars end in "utm_content=4-star-review".
    hostBridge.openExternalUrl(siteAddress(`/${page}/?${origin}&utm_content=${star}-star-review`));
    this.close();
  }
}
