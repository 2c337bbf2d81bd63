/*
 * Keeps one notice and draws it as a strip with its text, an optional link and a button that only
 * reports the dismissal: whoever listens decides whether to take the notice away, by setting
 * another or none.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Banner as BannerRecord } from '../../../shared/protocol/routes';
import { View } from '../../base/halvoran/view';
import { drawHtml } from '../../base/text/draw_html';
import { sanitizeHtml } from '../../base/text/sanitize';
import { isOpenableAddress } from '../../base/text/web_address';

/** One notice of the service, in a strip over the sheet. */
export class Banner extends View<{ 'event:dismiss': [] }> {
  #banner: BannerRecord | undefined;

  setBanner(banner: BannerRecord | undefined): void {
    // Stored before the drawing, because `template` reads it from here. Setting undefined empties
    // the strip.
    this.#banner = banner;
    this.render();
  }

  getBanner(): BannerRecord | undefined {
    return this.#banner;
  }

  protected override template(): TemplateResult | typeof nothing {
    if (!this.#banner) return nothing;
    // The main text may hold markup, so it goes through `sanitizeHtml` before `drawHtml`. The
    // action text is put in as plain text, and its link appears only for an address that
    // `isOpenableAddress` accepts.
    const { mainText, actionText, actionUrl } = this.#banner;
    return html`<div class="banner" role="status">
      <i class="icon-info"></i><span>${drawHtml(sanitizeHtml(mainText))}</span>
      ${
        actionUrl && isOpenableAddress(actionUrl)
          ? html`<a class="btn small" href=${actionUrl} target="_blank" rel="noopener noreferrer">${actionText}</a>`
          : nothing
      }
      <button
        type="button"
        class="btn btn-quiet btn-icon small dismiss-button"
        title=${i18n.getSingular('Dismiss')}
        @click=${() => this.trigger('event:dismiss')}
      >
        <i class="icon-close"></i>
      </button>
    </div>`;
  }
}
