/*
 * Draws a dialog with a box for the terms, an optional box for marketing, and a button that works
 * only once the terms are ticked. The caller opens it through `modal` and hears the outcome as
 * `continue` or `close`. Continuing doesn't hide the dialog: the caller decides whether it goes or
 * stays to show progress and errors.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../../shared/i18n/current';
import { Events } from '../../../../base/halvoran/events';
import { View } from '../../../../base/halvoran/view';
import { Modal } from '../../../../base/overlay/modal';
import { setBusy } from '../../../../kit/busy';
import { drawCloseButton, isChecked } from '../../../common/dialog_parts';
import { actionLink } from '../../auth_screen';

export interface AuthTermsOptions {
  termsText: TemplateResult;
  /** Without one the person isn't asked about marketing. */
  marketingEmailsText?: TemplateResult | undefined;
  buttonText: string;
  closeable: boolean;
  showLogout: boolean;
}

/** Asks for consent before somebody goes on. */
export class AuthTermsModal extends View<{ close: []; continue: [consent: { marketingEmails: boolean }] }> {
  readonly modal: Modal;
  readonly #options: AuthTermsOptions;
  /**
   * Kept here because a tick has to redraw the button. The marketing box needs no such state and
   * is read when the person continues.
   */
  #areTermsAccepted = false;

  constructor(options: AuthTermsOptions) {
    super();
    this.#options = options;
    // A dialog that can't be closed has to ignore Escape as well as lack the close button.
    this.modal = new Modal(this.el, { isStatic: true, ignoresEscape: !options.closeable });
    // The close button only hides the modal. The caller learns of it through this event and
    // removes the view.
    this.modal.on('hidden', () => this.trigger('close'));
    this.own(() => this.modal.destroy());
  }

  protected override template(): TemplateResult {
    const { termsText, marketingEmailsText, buttonText, closeable, showLogout } = this.#options;
    return html`<div class="modal auth-terms">
      <h2>${i18n.getSingular('Before you go on')}</h2>
      ${closeable ? drawCloseButton(() => this.modal.hide()) : nothing}
      <label class="choice">
        <input
          type="checkbox"
          class="check"
          id="authTermsModalTermsCheckbox"
          @change=${(event: Event) => {
            this.#areTermsAccepted = isChecked(event);
            this.requestRender();
          }}
        />
        <span>${termsText}</span>
      </label>
      <div class="error-lines" role="alert"></div>
      ${
        marketingEmailsText
          ? html`<label class="choice">
              <input type="checkbox" class="check" id="authTermsModalMarketingEmailsCheckbox" />
              <span class="small muted">${marketingEmailsText}</span>
            </label>`
          : nothing
      }
      <button
        class="btn btn-primary large wide continue"
        ?disabled=${!this.#areTermsAccepted}
        @click=${() => this.#continue()}
      >
        ${buttonText}
      </button>
      ${
        showLogout
          ? html`<p>${actionLink(i18n.getSingular('Logout'), () => Events.trigger('auth/logout'))}</p>`
          : nothing
      }
    </div>`;
  }

  setError(text: string): void {
    const lines = this.#errorLines();
    const line = document.createElement('p');
    line.className = 'error-message text-danger';
    // Set as text, so markup in a message is shown and not interpreted.
    line.textContent = text;
    lines?.append(line);
  }

  clearErrors(): void {
    this.#errorLines()?.replaceChildren();
  }

  setBusy(isBusy: boolean): void {
    const button = this.el.querySelector<HTMLElement>('.continue');
    // This calls the imported function, not the method of the same name.
    if (button) setBusy(button, isBusy);
  }

  #errorLines(): HTMLElement | null {
    return this.el.querySelector('.error-lines');
  }

  #continue(): void {
    // Repeats the condition of the disabled button, so the event can't be sent without the
    // consent.
    if (!this.#areTermsAccepted) return;
    const box = this.el.querySelector<HTMLInputElement>('#authTermsModalMarketingEmailsCheckbox');
    // Without a marketing box the answer is false, never undefined.
    this.trigger('continue', { marketingEmails: box?.checked ?? false });
  }
}
