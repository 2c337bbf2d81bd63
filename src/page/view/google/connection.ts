/*
 * Draws what a chooser shows before its content is there, and the dialog around it. The owner
 * keeps the Waiting state and passes in a function that asks the service again. Both ways out of a
 * dead end, coming back after consent and trying again, run that function.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { View } from '../../base/halvoran/view';
import { isOpenableAddress } from '../../base/text/web_address';
import { drawCloseButton } from '../common/dialog_parts';
import { drawRetry } from '../common/states';

/** What stands in a chooser until the service has handed over what was asked for. */
export type Waiting = { kind: 'loading' } | { kind: 'connect'; authorizeUrl: string } | { kind: 'failed' };

/**
 * A missing address and one that can't be opened both end as a failure, so a state made here
 * offers the button only with an address that passed the check.
 */
export const waitingAfter = (authorizeUrl: string | undefined): Waiting =>
  authorizeUrl && isOpenableAddress(authorizeUrl) ? { kind: 'connect', authorizeUrl } : { kind: 'failed' };

/** Consent is given in the system's browser, which can't be watched: coming back to this window asks again. */
function connect(host: Pick<View, 'listenToDom'>, authorizeUrl: string, ask: () => void): void {
  window.open(authorizeUrl, '_blank', 'noopener');
  // Listening once keeps later changes of focus from asking again. If consent is still missing by
  // then, the next answer brings the button back.
  host.listenToDom(window, 'focus', ask, { once: true });
}

export function drawWaiting(host: Pick<View, 'listenToDom'>, waiting: Waiting, ask: () => void): TemplateResult {
  switch (waiting.kind) {
    case 'loading':
      return html`<div class="empty loading" role="status">
        <span class="spinner"></span>${i18n.getSingular('Loading...')}
      </div>`;
    case 'connect':
      return html`<div class="empty auth-required">
        <span class="sign"><i class="icon-cloud"></i></span>
        <p>${i18n.getSingular('Connect your Google account in the browser, then come back here.')}</p>
        <button
          type="button"
          class="btn btn-primary connect-to-google"
          @click=${() => connect(host, waiting.authorizeUrl, ask)}
        >
          ${i18n.getSingular('Connect to Google')}
        </button>
      </div>`;
    case 'failed':
      return drawFailure(i18n.getSingular('There was a problem connecting to Google.'), ask);
  }
}

/**
 * The caller brings the sentence, so nothing here is tied to Google. The alert role lets screen
 * readers announce it when it appears.
 */
export const drawFailure = (sentence: string, again: () => void): TemplateResult =>
  html`<div class="empty failed" role="alert">
    <span class="sign danger"><i class="icon-warning"></i></span>
    <p>${sentence}</p>
    ${drawRetry(again)}
  </div>`;

/** The dialog around a chooser. */
export const drawChooser = (title: string, content: unknown): TemplateResult =>
  html`<div class="modal cloud-chooser">
    <header>
      <h2>${title}</h2>
      ${drawCloseButton()}
    </header>
    <div class="body">${content}</div>
  </div>`;
