/*
 * Shows the account form and takes it to the service by one of three ways: the filled-in form, an
 * account elsewhere, or the consent to a partner's terms. The surrounding screen calls `submit`
 * when the form is sent, and the open dialog decides whether that registers an account or accepts
 * the partner's terms. An account elsewhere bypasses `submit`: its dialog collects the consent,
 * `SocialSignIn` does the exchange, and the answer leaves as the `socialAuthSignup` event.
 * `#modal` is the state these ways share, since it also decides where error messages appear.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import type { SignInProviderId } from '../../../../shared/desktop_conf';
import type { SignInAnswer } from '../../../../shared/protocol/routes';
import { mapRegisterErrorCodesToMessages, type registerErrorCodes } from '../../../base/auth/auth';
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { singularMarkup } from '../../../base/i18n/markup';
import type { Service } from '../../../sync/api/service';
import type { ApiResult } from '../../../sync/service_types';
import { actionLink, emailInput } from '../auth_screen';
import { FormView } from '../form_view';
import { readSignIn } from '../sign_in_record';
import { socialButtons, SocialSignIn } from '../social';
import { AuthTermsModal } from './account_creation/auth_terms_modal';
import { marketingEmailsText, partnerText, termsText } from './account_creation/texts';
import type { Step, StepDone } from './step';

const authTermsModals = { MARKETING: 'MARKETING', PARTNER: 'PARTNER' } as const;
/**
 * Shared by the three ways, so that a refusal is read and worded alike in each.
 */
const failures = { kind: 'registration', readsErrorCodes: true } as const;

/** The field that each code is about. */
const fieldsOfCodes: Readonly<Record<string, string>> = {
  FULLNAME_MISSING: 'fullname',
  FULLNAME_TOO_LONG: 'fullname',
  EMAIL_MISSING: 'email',
  EMAIL_NOT_VALID: 'email',
  EMAIL_ALREADY_REGISTERED: 'email',
  PASSWORD_MISSING: 'password',
  PASSWORD_TOO_SHORT: 'password',
  PASSWORD_TOO_LONG: 'password',
  PASSWORD_MUST_CONTAIN_SPECIFIC_CHARACTERS: 'password',
};

export interface AccountCreationOptions {
  service: Service;
  /**
   * Undefined means no partner. An empty string means a partner who isn't named, and it opens the
   * partner's dialog too, so test this against undefined and not for truthiness.
   */
  zuvoPartnerId?: string | undefined;
}

/** Makes an account. For accounts that a partner has opened it asks for the consent that is still missing. */
export class AccountCreation extends FormView<{ socialAuthSignup: [answer: SignInAnswer] }> implements Step {
  readonly #service: Service;
  readonly #zuvoPartnerId: string | undefined;
  readonly #social: SocialSignIn;
  /**
   * The dialog now open, if there is one. It must be cleared together with the view, because
   * `submit` and `showError` choose their way by its kind.
   */
  #modal: { kind: keyof typeof authTermsModals; view: AuthTermsModal } | undefined;
  /** Given in the dialog before a sign-up with an account elsewhere. */
  #marketingEmails: boolean | undefined;

  constructor({ service, zuvoPartnerId }: AccountCreationOptions) {
    super();
    this.#service = service;
    this.#zuvoPartnerId = zuvoPartnerId;
    const { auth } = service;
    this.#social = new SocialSignIn({
      host: this,
      texts: socialTexts(),
      send: (provider, accessToken, done) => {
        // Read when the token arrives and not when this object is built: the dialog sets it just
        // before the exchange starts.
        const marketingEmails = this.#marketingEmails;
        // The marketing choice is left out while it is undefined, but a plain false is sent.
        const request = {
          access_token: accessToken,
          language: i18n.locale,
          ...(marketingEmails !== undefined && { marketingEmails }),
        };
        if (provider === 'google') return auth.nativeGoogleSignup(request, done);
        if (provider === 'facebook') return auth.nativeFacebookSignup(request, done);
        return auth.nativeAppleSignup(request, done);
      },
      onSignedIn: (answer) => this.trigger('socialAuthSignup', answer),
      onRefused: (result) => this.displayError(result, failures),
    });
    this.el.className = 'signup-step';
    // The form has to be drawn before the partner's dialog opens, because that dialog sends the
    // form by looking it up in this element.
    this.render();
    if (zuvoPartnerId !== undefined) this.showAuthTermsModal(authTermsModals.PARTNER);
  }

  protected override template(): TemplateResult {
    const field = (name: string, label: string, others: TemplateResult): TemplateResult =>
      html`<div class="field form-group"><label for=${name}>${label}</label>${others}</div>`;
    // Undefined where no marketing is offered. The box is then not drawn, and `#register` reads
    // the missing box as false.
    const offers = marketingEmailsText();
    return html`<form novalidate>
        <h1>${i18n.getSingular('Create your account')}</h1>
        ${field(
          'fullname',
          i18n.getSingular('Full name'),
          html`<input id="fullname" name="fullname" class="input large" autocomplete="name" />`,
        )}
        ${field('email', i18n.getSingular('Email address'), emailInput())}
        ${field(
          'password',
          i18n.getSingular('Password'),
          html`<input
              id="password"
              name="password"
              type="password"
              class="input large"
              autocomplete="new-password"
              aria-describedby="password-hint"
            /><span id="password-hint" class="beside-label hint"
              >${i18n.getSingular('{{count}} characters or more', {
                count: conf.fieldValidation.PASSWORD_MIN_LENGTH,
              })}</span
            >`,
        )}
        <div class="consent">
          <label class="choice form-group">
            <input type="checkbox" class="check" name="terms" /><span>${termsText()}</span>
          </label>
          ${
            offers
              ? html`<label class="choice">
                  <input type="checkbox" class="check" name="marketingEmails" />
                  <span class="small muted">${offers}</span>
                </label>`
              : nothing
          }
        </div>
        <div class="form-messages"></div>
        ${this.sendButton(i18n.getSingular('Create account'))}
        ${socialButtons({ use: 'signup', caption: i18n.getSingular('or sign up with') }, (provider) =>
          this.showAuthTermsModal(authTermsModals.MARKETING, provider),
        )}
      </form>
      ${
        this.#service.isAuthenticated()
          ? nothing
          : html`<p class="other-way">
              ${singularMarkup('Have an account? {{login}}', {
                login: actionLink(
                  i18n.getSingular('Log in'),
                  () => Events.trigger('controller/load/view', 'login'),
                  'login-link',
                ),
              })}
            </p>`
      }`;
  }

  /**
   * The screen that owns the form calls this and ignores further submits until `done` is called,
   * so each outcome has to call it unless the view is gone.
   */
  submit(done: StepDone): void {
    if (this.#modal?.kind === 'PARTNER') this.#acceptPartnerTerms(done);
    else this.#register(done);
  }

  /** The partner's dialog covers the form: it tells by itself. */
  override showError(message: string): void {
    if (this.#modal?.kind === 'PARTNER') this.#modal.view.setError(message);
    else super.showError(message);
  }

  /**
   * The partner's dialog can't be closed and offers a logout instead. The other one can be closed,
   * and it carries the provider whose button was pressed, to be started after the consent.
   */
  showAuthTermsModal(kind: keyof typeof authTermsModals, provider?: SignInProviderId): void {
    const isPartner = kind === 'PARTNER';
    const view = new AuthTermsModal({
      termsText: isPartner ? partnerText(this.#zuvoPartnerId) : termsText(),
      marketingEmailsText: isPartner ? undefined : marketingEmailsText(),
      buttonText: isPartner ? i18n.getSingular('Continue') : i18n.getSingular('Continue to sign up'),
      closeable: !isPartner,
      showLogout: isPartner,
    });
    this.replaceView('auth-terms-modal', view);
    this.#modal = { kind, view };
    // The handler names its own view, so a late close of a replaced dialog can't take away its
    // successor.
    view.on('close', () => this.#closeModal(view));
    view.on('continue', ({ marketingEmails }) => {
      if (isPartner && this.#service.isAuthenticated()) {
        // `requestSubmit` fires a submit event, which `form.submit()` would not. The surrounding
        // screen hears it and calls `submit`, which finds the partner's dialog still open and
        // sends the consent. Closing the dialog first would register a new account instead.
        this.el.querySelector('form')?.requestSubmit();
        return;
      }
      this.#closeModal(view);
      // Without a provider there is nothing to start: the dialog just gives way to the form
      // beneath it.
      if (!provider) return;
      // Has to be set before the start, since `send` reads it once the token is there.
      this.#marketingEmails = marketingEmails;
      this.clearMessages();
      this.#social.start(provider);
    });
    view.render();
    view.modal.show();
  }

  #closeModal(view: AuthTermsModal): void {
    // Does nothing for a dialog that is no longer the current one, or that was closed before.
    if (this.#modal?.view !== view) return;
    this.#modal = undefined;
    this.removeView('auth-terms-modal');
  }

  #acceptPartnerTerms(done: StepDone): void {
    const view = this.#modal?.view;
    view?.clearErrors();
    view?.setBusy(true);
    // The dialog stays open while the service is asked, so a refusal can be shown in it and the
    // button can be used again.
    this.#service.auth.acceptPartnerTerms(({ status, body, ...result }) => {
      if (this.isRemoved) return;
      view?.setBusy(false);
      if (status === 200) {
        // An empty object stands in for a missing body, since the next step reads properties from
        // this value.
        done(undefined, body ?? {});
        return;
      }
      this.showRefusal({ status, body: body ?? null, ...result }, failures);
      done('refused');
    });
  }

  #register(done: StepDone): void {
    const { auth } = this.#service;
    const find = (name: string): HTMLInputElement | null => this.el.querySelector(`input[name="${name}"]`);
    const read = (name: string): string => find(name)?.value ?? '';
    // Sent as typed. `findFaults` trims the name and the address for its checks only.
    const values = { fullname: read('fullname'), email: read('email'), password: read('password') };
    const faults = findFaults(values);
    this.clearMessages({ keepsPlace: !faults.length });
    if (faults.length) {
      // Local faults go through the same codes as those of the service, so both get the same
      // messages and mark the same fields.
      for (const message of mapRegisterErrorCodesToMessages(faults)) this.showError(message ?? '');
      this.#markFields(faults);
      done('invalid');
      return;
    }
    // Looked at only after the other fields pass, so the request to agree doesn't appear beside
    // their messages.
    if (!find('terms')?.checked) {
      this.showError(i18n.getSingular('Please agree to the terms first.'));
      this.#markField('terms')?.focus();
      done('invalid');
      return;
    }
    this.setSending(true);
    const request = { ...values, language: i18n.locale, marketingEmails: find('marketingEmails')?.checked ?? false };
    auth.signup(request, (result) => {
      if (this.isRemoved) return;
      const answer = readSignIn(result);
      if (answer) {
        // The sending state is left on after a success, because the screen now hands over. Only a
        // refusal makes the form ready again.
        done(undefined, answer);
        return;
      }
      this.setSending(false);
      this.showRefusal(result, failures);
      this.#markFields(codesOf(result));
      done('refused');
    });
  }

  /** The first one gets the focus. */
  #markFields(codes: readonly string[]): void {
    // Several codes can point to one field, and unknown codes point to none. For example, '',
    // 'EMAIL_NOT_VALID' and 'EMAIL_ALREADY_REGISTERED' give undefined and 'email': the filter
    // below drops the first, and the address is marked once. The focus follows the order of the
    // codes.
    const names = new Set(codes.map((code) => fieldsOfCodes[code]));
    const fields = [...names]
      .map((name) => name && this.#markField(name))
      .filter((field) => field instanceof HTMLElement);
    fields[0]?.focus();
  }

  #markField(name: string): HTMLElement | undefined {
    const field = this.el.querySelector<HTMLElement>(`input[name="${name}"]`) ?? undefined;
    if (field) this.setFormFieldError(field);
    return field;
  }
}

function codesOf({ body }: ApiResult): readonly string[] {
  // Gathers the three places where an error can carry codes. Missing ones become empty, and an
  // empty code matches no field.
  const { code = '', validationErrors = [], errorCodes = [] } = body?.error ?? {};
  return [code, ...validationErrors, ...errorCodes];
}

function findFaults({ fullname, email, password }: { fullname: string; email: string; password: string }): string[] {
  const { FULLNAME_MAX_LENGTH, PASSWORD_MIN_LENGTH, PASSWORD_MAX_LENGTH } = conf.fieldValidation;
  // The order is that of the fields in the form, so the focus lands on the topmost fault. An empty
  // password counts as missing but not as too short as well. Passwords aren't trimmed: with a
  // minimum of 8, seven spaces would be too short, not missing.
  const faults: [code: keyof typeof registerErrorCodes, isFault: boolean][] = [
    ['FULLNAME_MISSING', !fullname.trim()],
    ['FULLNAME_TOO_LONG', fullname.trim().length > FULLNAME_MAX_LENGTH],
    ['EMAIL_MISSING', !email.trim()],
    ['PASSWORD_MISSING', !password],
    ['PASSWORD_TOO_SHORT', password !== '' && password.length < PASSWORD_MIN_LENGTH],
    ['PASSWORD_TOO_LONG', password.length > PASSWORD_MAX_LENGTH],
  ];
  return faults.filter(([, isFault]) => isFault).map(([code]) => code);
}

/**
 * A function and not a constant, so the texts are looked up when a view is built and not when the
 * module loads.
 */
const socialTexts = (): ConstructorParameters<typeof SocialSignIn>[0]['texts'] => ({
  google: {
    problem: i18n.getSingular('Problem signing up using Google.'),
    offline: i18n.getSingular('Unable to signup with Google. Please check you are online.'),
  },
  facebook: {
    problem: i18n.getSingular('Problem signing up using Facebook.'),
    offline: i18n.getSingular('Unable to signup with Facebook. Please check you are online.'),
  },
  apple: {
    problem: i18n.getSingular('Problem signing up using Apple.'),
    offline: i18n.getSingular('Unable to signup with Apple. Please check you are online.'),
  },
});
