/*
 * Shows an invitation with a button that leads to the sign-up view. The darker backdrop comes from
 * the base class, and the way to the other view is a global event, so this dialog needs no router
 * or options of its own.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { PublicDialog } from './public_dialog';

/** Invites an anonymous visitor to sign up. */
export class PublicUserSignup extends PublicDialog {
  constructor() {
    super({ isStatic: true });
  }

  protected override template(): TemplateResult {
    return html`<div class="modal alert notice-popup">
      <button class="btn btn-quiet btn-icon small close" title=${i18n.getSingular('Close')}>
        <i class="icon-close"></i>
      </button>
      <img src=${new URL('../../assets/art/frog.svg', import.meta.url).href} alt="" />
      <h2>${i18n.getSingular('Make boards of your own')}</h2>
      <p>${i18n.getSingular('With an account you can plan, draw and share like the people whose board this is.')}</p>
      <div class="actions">
        <button class="btn btn-primary" @click=${() => this.#signUp()}>${i18n.getSingular('Create an account')}</button>
      </div>
    </div>`;
  }

  #signUp(): void {
    // Closes first, so the dialog does not stay over the view that is loaded next.
    this.close();
    Events.trigger('controller/load/view', 'signup');
  }
}
