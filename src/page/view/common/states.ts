import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';

/** For a wait without words beside it. */
export const drawSpinner = (className = ''): TemplateResult =>
  html`<span class="spinner ${className}" role="img" aria-label=${i18n.getSingular('Loading...')}></span>`;

export const drawRetry = (retry: () => unknown, className = 'btn'): TemplateResult =>
  html`<button type="button" class="retry ${className}" @click=${() => retry()}>
    ${i18n.getSingular('Try again')}
  </button>`;

/** Stands in the place of what could not be loaded. */
export const drawLoadFailure = (sentence: string, retry: () => unknown, className = ''): TemplateResult =>
  html`<div class="empty ${className}" role="alert">
    <p>${sentence}</p>
    ${drawRetry(retry)}
  </div>`;
