/*
 * Resends the confirmation email of a sign-up, and the same request tells whether the address is
 * confirmed by now. `submit` drops the old notice, marks the form as sending and waits for the
 * answer: status 200 passes the body on through `done`, any other status shows a refusal and
 * passes 'refused'. The template reads `#isSent`, so the notice depends on the latest answer.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { Service } from '../../../sync/api/service';
import { FormView } from '../form_view';
import type { Step, StepDone } from './step';

/** Waits until the e-mail address is confirmed. */
export class EmailConfirmation extends FormView<Record<never, never>> implements Step {
  readonly #service: Service;
  #isSent = false;

  constructor({ service }: { service: Service }) {
    super();
    this.#service = service;
    this.el.className = 'signup-step';
    this.render();
  }

  protected override template(): TemplateResult {
    return html`<form novalidate>
      <img class="letter" src=${new URL('../../../assets/art/letter.svg', import.meta.url).href} alt="" />
      <h1>${i18n.getSingular('Look into your mailbox')}</h1>
      <p>${i18n.getSingular('We have sent you an email with a link. Click it, and this page goes on by itself.')}</p>
      <div class="form-messages"></div>
      ${this.sendButton(i18n.getSingular('Send it again'), { isPrimary: false })}
      <p class="small" role="status">${this.#isSent ? i18n.getSingular('It is on its way') : ''}</p>
    </form>`;
  }

  /** Sends the email again, unless the address is confirmed already: then the answer names the next step. */
  submit(done: StepDone): void {
    this.clearMessages({ keepsPlace: true });
    // A notice from an earlier attempt must not stand beside one that is still open or fails.
    this.#isSent = false;
    this.setSending(true);
    this.#service.auth.completeSignupStep({ step: 'EMAIL_CONFIRMATION' }, (result) => {
      // The answer may come after the view is gone; then nothing is drawn and `done` isn't called.
      if (this.isRemoved) return;
      this.#isSent = result.status === 200;
      this.setSending(false);
      if (this.#isSent) {
        done(undefined, result.body ?? {});
        return;
      }
      this.showRefusal(result, { kind: 'registration', readsErrorCodes: true });
      done('refused');
    });
  }
}
