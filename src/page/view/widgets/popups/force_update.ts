/*
 * Asks the person to move on to a newer version, with signing out as the other way on. The first
 * drawing opens the dialog and records the view. "Update now" does no more than close it, because
 * what follows is the business of whoever opened it.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { drawAnimation } from '../../../base/animation_data/animation_data';
import { Events } from '../../../base/halvoran/events';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { Popup } from './popup';

/** This version is too old for the service. Its opener loads the page anew once it has closed. */
export class ForceUpdatePopup extends Popup {
  constructor({ entityManager }: { entityManager: unknown }) {
    super({ focus: '.update-halvoran' });
    if (!entityManager) throw new Error('entityManager is required');
  }

  protected override onOpen(): void {
    sendWebEvent('Marketing', 'Force update - Viewed', 'Force update');
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert notice-popup">
      <div class="animation">${drawAnimation('forceUpdate')}</div>
      <h2>${i18n.getSingular('Time for a quick update')}</h2>
      <p>
        ${i18n.getSingular('A newer version of Zuvo is ready. It takes a moment, and everything stays where it is.')}
      </p>
      <div class="actions">
        <button class="btn logout" @click=${() => this.onClickLogout()}>${i18n.getSingular('Logout')}</button>
        <button class="btn btn-primary update-halvoran" @click=${() => this.close()}>
          ${i18n.getSingular('Update now')}
        </button>
      </div>
    </div>`;
  }

  /**
   * Leaves the dialog open and only sends the event, so the signing out depends on a listener for
   * "auth/logout". Closing here would look to the opener just like "Update now".
   */
  onClickLogout(): void {
    Events.trigger('auth/logout');
  }
}
