/*
 * Tells when the service goes down and for how long. The constructor refuses incomplete facts, so
 * the template draws both without a fallback. The two close buttons have no click handler of their
 * own; the inherited dialog reacts to their close-button class, which therefore has to stay on
 * them.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import { Popup } from './popup';

export interface MaintenanceNoticeOptions {
  entityManager: unknown;
  /** The instant at which the service goes down. */
  maintenanceDate: string;
  /** How long it stays away, in words. */
  maintenanceTimeframe: string;
}

export class MaintenanceNoticePopup extends Popup {
  readonly #options: MaintenanceNoticeOptions;

  constructor(options: MaintenanceNoticeOptions) {
    super({ isStatic: true, focus: '.btn-primary' });
    // The test is for truth, not for presence, so an empty maintenanceTimeframe is refused just
    // like an absent one.
    for (const name of ['entityManager', 'maintenanceDate', 'maintenanceTimeframe'] as const) {
      if (!options[name]) throw new Error(`${name} is required`);
    }
    this.#options = options;
  }

  protected override onOpen(): void {
    sendWebEvent('Marketing', 'Maintenance Notice Popup - Viewed', 'Maintenance Notice');
  }

  protected override template(): TemplateResult {
    // Only the beginning is formatted here. The timeframe is drawn as it was given, without
    // passing through i18n, so it has to arrive ready to read.
    const { maintenanceDate, maintenanceTimeframe } = this.#options;
    return html`<div class="modal alert notice-popup">
      <button class="btn btn-quiet btn-icon small close close-button" title=${i18n.getSingular('Close')}>
        <i class="icon-close"></i>
      </button>
      <span class="sign"><i class="icon-clock"></i></span>
      <h2>${i18n.getSingular('Zuvo takes a short break')}</h2>
      <p>${i18n.getSingular('We look after our service. You can go on working; your changes are sent afterwards.')}</p>
      <dl class="notice-facts">
        <dt>${i18n.getSingular('Begins')}</dt>
        <dd>${i18n.formatDate(maintenanceDate, 'dddd Do MMMM HH:mm')}</dd>
        <dt>${i18n.getSingular('Lasts')}</dt>
        <dd>${maintenanceTimeframe}</dd>
      </dl>
      <div class="actions">
        <button class="btn btn-primary close-button">${i18n.getSingular('Got it')}</button>
      </div>
    </div>`;
  }
}
