/*
 * Shows the second stage of signing in and sends the code that the person enters. One form serves
 * two kinds of code: `recovery` decides the texts, whether a new code can be asked for, and which
 * request `onSubmitForm` makes. An accepted answer leaves through the 'two-factor-auth' event; a
 * refusal is shown in the form. Asking for a new code runs independently of that, with a flag of
 * its own and a notice that a timer takes away.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { Credentials, SignInAnswer } from '../../../shared/protocol/routes';
import { focusInput } from '../../base/form/util';
import { Events } from '../../base/halvoran/events';
import { singularMarkup } from '../../base/i18n/markup';
import type { Service } from '../../sync/api/service';
import type { ApiResult } from '../../sync/service_types';
import { actionLink, type AuthOptions, AuthScreen, languagePlace, logo } from './auth_screen';
import { readSignIn } from './sign_in_record';
import { fairTree } from './tree_template';

type Factor = 'SMS' | 'APP';

/**
 * How long the notice about a new code stays, in milliseconds.
 */
const resentNoticeMs = 5000;
const failures = { kind: 'signIn', readsErrorCodes: false } as const;

/** Asks for the code of the second factor, or for one of the account's recovery codes. */
export class TwoFactorAuth extends AuthScreen<{ 'two-factor-auth': [answer: SignInAnswer] }> {
  /**
   * False asks for the verification code, true for a recovery code.
   */
  recovery = false;
  readonly #service: Service;
  readonly #factor: Factor;
  readonly #credentials: Credentials;
  /**
   * Blocks further clicks while a request for a new code is open; `isSending` covers the form
   * alone.
   */
  #isResending = false;
  #isResent = false;
  /** Ends the timer that would hide the notice. */
  #keepNotice = (): void => undefined;

  constructor({ factor, email, password, ...options }: AuthOptions & Credentials & { factor: Factor }) {
    super(options);
    this.#service = options.service;
    this.#factor = factor;
    // Worked out once from email and password, then sent along with each request of this screen:
    // both kinds of code and the resending.
    this.#credentials = options.service.credentialsOf(email, password);
  }

  protected override template(): TemplateResult {
    const { recovery } = this;
    const placeholder = recovery ? i18n.getSingular('Recovery code') : i18n.getSingular('Verification code');
    return html`<div class="signin">
      <main>
        ${logo()}
        <form novalidate @submit=${(event: SubmitEvent) => this.onSubmitForm(event)}>
          <img class="letter" src=${new URL('../../assets/art/phone-code.svg', import.meta.url).href} alt="" />
          <h1>${i18n.getSingular('Is it you?')}</h1>
          <p id="explanation">${this.#explain()}</p>
          <input
            name="code"
            class="input large code"
            placeholder=${placeholder}
            aria-label=${placeholder}
            aria-describedby="explanation"
            autocomplete="one-time-code"
            autocapitalize="none"
            spellcheck="false"
          />
          <div class="form-messages"></div>
          ${this.sendButton(i18n.getSingular('Continue'))}
          <p class="more-ways">
            ${this.#resendControl()}
            ${actionLink(recovery ? i18n.getSingular('Back') : i18n.getSingular('Enter a recovery code'), () =>
              this.onClickChangeVerificationType(),
            )}
          </p>
        </form>
        <p class="other-way">
          ${singularMarkup('Not you? {{login}}', {
            login: actionLink(i18n.getSingular('Log in'), () => Events.trigger('controller/load/view', 'login')),
          })}
        </p>
        ${languagePlace()}
      </main>
      <figure class="own-colours">${fairTree()}</figure>
    </div>`;
  }

  onClickChangeVerificationType(): void {
    this.recovery = !this.recovery;
    // Otherwise the notice could still be there when the person switches back within its five
    // seconds.
    this.#isResent = false;
    this.clearMessages();
    this.render();
    // Comes after `render`, so the focus goes into the field as it is now drawn.
    focusInput(this.el);
  }

  onSubmitForm(event: SubmitEvent): void {
    // The browser would otherwise send the form itself and leave the page.
    event.preventDefault();
    // The Enter key can submit again while the first request is still open.
    if (this.isSending) return;
    this.clearMessages({ keepsPlace: true });
    this.setSending(true);
    // Codes are often pasted with spaces around them, which are cut off here. An empty field is
    // sent as an empty string and left to the server to refuse.
    const code = this.el.querySelector('input')?.value.trim() ?? '';
    const { auth } = this.#service;
    const done = (result: ApiResult<SignInAnswer>): void => {
      if (this.isRemoved) return;
      // `readSignIn` decides whether the result is a completed sign-in; without an answer from it
      // the result is treated as a refusal.
      const answer = readSignIn(result);
      if (answer) {
        // The form stays in its sending state here, so it can't be sent twice while the listener
        // moves on.
        this.trigger('two-factor-auth', answer);
        return;
      }
      this.resetButtonState();
      this.showRefusal(result, failures, 'code');
    };
    // The two requests name the code differently: `code` for a recovery code, `token` for a
    // verification code.
    if (this.recovery) auth.twoFactorAuthRecovery({ ...this.#credentials, code }, done);
    else auth.twoFactorAuth({ ...this.#credentials, token: code }, done);
  }

  onClickResendBtn(): void {
    if (this.#isResending) return;
    this.#isResending = true;
    this.clearMessages();
    this.#service.auth.resendTwoFactorAuthCode(this.#credentials, (result) => {
      // Released before the checks below, so a refusal leaves the link usable.
      this.#isResending = false;
      if (this.isRemoved) return;
      if (result.status !== 204) {
        this.showRefusal(result, failures);
        return;
      }
      this.#isResent = true;
      this.requestRender();
      // Ends the timer of an earlier notice. With new codes at 0 and 3 seconds, the first timer
      // would otherwise hide the second notice at 5 seconds instead of 8.
      this.#keepNotice();
      this.#keepNotice = this.after(resentNoticeMs, () => {
        this.#isResent = false;
        this.requestRender();
      });
    });
  }

  resetButtonState(): void {
    this.setSending(false);
  }

  #explain(): string {
    if (this.recovery) {
      return i18n.getSingular(
        'You can enter one of your recovery codes in case you no longer have access to your device.',
      );
    }
    return this.#factor === 'SMS'
      ? i18n.getSingular(
          'We have sent an SMS message with a verification code to your mobile phone. Please enter the code below.',
        )
      : i18n.getSingular('Get your verification code from your authenticator app and enter it below.');
  }

  /** An authenticator app has a new code every half minute by itself. */
  #resendControl(): TemplateResult | typeof nothing {
    // With a recovery code there is nothing to resend either, so the link appears for SMS
    // verification codes alone.
    if (this.recovery || this.#factor === 'APP') return nothing;
    return html`<span>
      ${actionLink(i18n.getSingular('Send a new code'), () => this.onClickResendBtn())}
      <span role="status">${this.#isResent ? i18n.getSingular('It is on its way') : nothing}</span>
    </span>`;
  }
}
