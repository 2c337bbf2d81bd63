/*
 * Shows the login form and turns an attempt into one of three results: a `login` event with the
 * answer, the screen for the second factor, or a refusal shown in the form. The form goes through
 * `onSubmitForm` to the service, the other accounts through `SocialSignIn`; both ways end in the
 * same event and the same `showRefusal`. The sending state kept by the base class locks the form
 * while a password request runs, and only a refusal unlocks it from here.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import { singularMarkup } from '../../base/i18n/markup';
import type { Service } from '../../sync/api/service';
import { actionLink, type AuthOptions, AuthScreen, emailInput, languagePlace, logo } from './auth_screen';
import { readSignIn } from './sign_in_record';
import { socialButtons, SocialSignIn } from './social';
import { fairTree } from './tree_template';

/**
 * Shared by both ways in. The kind `signIn` also makes `displayError` name `LOGIN` as the source
 * when an account still has to be activated.
 */
const failures = { kind: 'signIn', readsErrorCodes: true } as const;

/** Signs in with e-mail address and password, or with an account elsewhere. */
export class Login extends AuthScreen<{ login: [answer: SignInAnswer] }> {
  readonly #service: Service;
  readonly #social: SocialSignIn;

  constructor(options: AuthOptions) {
    super(options);
    const { auth } = options.service;
    this.#service = options.service;
    this.#social = new SocialSignIn({
      host: this,
      texts: socialTexts(),
      // Whatever is neither Google nor Facebook goes to Apple's route, so a further provider needs
      // its own line above the last.
      send: (provider, accessToken, done) => {
        const request = { access_token: accessToken };
        if (provider === 'google') return auth.nativeGoogleLogin(request, done);
        if (provider === 'facebook') return auth.nativeFacebookLogin(request, done);
        return auth.nativeAppleLogin(request, done);
      },
      onSignedIn: (answer) => this.trigger('login', answer),
      // No field is named here, unlike for a password, so the focus stays where it is.
      onRefused: (result) => this.showRefusal(result, failures),
    });
  }

  /**
   * The fields have no bound value, so the rendering that `setSending` asks for leaves what was
   * typed. `#read` finds them by `name`, and `novalidate` lets an empty form reach `onSubmitForm`,
   * which has its own message for it.
   */
  protected override template(): TemplateResult {
    return html`<div class="signin">
      <main>
        ${logo()}
        <form novalidate @submit=${(event: SubmitEvent) => this.onSubmitForm(event)}>
          <h1>${i18n.getSingular('Good to see you')}</h1>
          <div class="field form-group">
            <label for="email">${i18n.getSingular('Email address')}</label>
            ${emailInput()}
          </div>
          <div class="field form-group">
            <label for="password">${i18n.getSingular('Password')}</label>
            <input id="password" name="password" type="password" class="input large" autocomplete="current-password" />
            <span class="beside-label">
              ${actionLink(i18n.getSingular('Forgotten?'), () => this.#openForgottenPassword())}
            </span>
          </div>
          <div class="form-messages"></div>
          ${this.sendButton(i18n.getSingular('Login'))}
          ${socialButtons({ use: 'login', caption: i18n.getSingular('or') }, (provider) => {
            this.clearMessages();
            this.#social.start(provider);
          })}
        </form>
        <p class="other-way">
          ${singularMarkup('New here? {{signup}}', {
            signup: actionLink(i18n.getSingular('Create an account'), () =>
              Events.trigger('controller/load/view', 'signup'),
            ),
          })}
        </p>
        ${languagePlace()}
      </main>
      <figure class="own-colours">${fairTree()}</figure>
    </div>`;
  }

  /** The address and the password are sent as they were typed. */
  onSubmitForm(event: SubmitEvent): void {
    // Otherwise the browser would send the form itself and load a new page.
    event.preventDefault();
    // The button is only marked `aria-disabled`, so a click or the Enter key still submits while a
    // request runs.
    if (this.isSending) return;
    const email = this.#read('email');
    const password = this.#read('password');
    if (!email || !password) {
      this.clearMessages();
      this.showError(i18n.getSingular('Please enter your email and password'));
      return;
    }
    this.clearMessages({ keepsPlace: true });
    this.setSending(true);
    this.#service.auth.login(this.#service.credentialsOf(email, password), (result) => {
      // The answer may come after the screen was left; it must then neither sign in nor change the
      // view.
      if (this.isRemoved) return;
      const { status, body } = result;
      // The button stays as it is until the next screen comes.
      if (status === 200 && body?.twoFactorAuthFactor) {
        // This case has to come before `readSignIn`, which finds nothing in an answer without a
        // key and would let it pass for a refusal. The next screen gets the address and password
        // along.
        const options = { factor: body.twoFactorAuthFactor, email, password };
        Events.trigger('controller/load/view', 'two-factor-auth', options);
        return;
      }
      const answer = readSignIn(result);
      if (answer) {
        this.trigger('login', answer);
        return;
      }
      // Unlocked first, so that another try is possible. After a 422 the password is focused and
      // selected; after a 503 or without a connection there is only the message.
      this.resetLoginState();
      this.showRefusal(result, failures, 'password');
    });
  }

  /**
   * After a success nothing in this class calls it: the form stays locked until the screen goes or
   * its owner calls this.
   */
  resetLoginState(): void {
    this.setSending(false);
  }

  /**
   * A field that isn't there reads like one left empty.
   */
  #read(name: string): string {
    return this.el.querySelector<HTMLInputElement>(`input[name="${name}"]`)?.value ?? '';
  }

  #openForgottenPassword(): void {
    hostBridge.openExternalUrl(`${this.#service.auth.getUrl()}/forgotten-password`);
  }
}

/**
 * Called for each new screen, so the texts are looked up then and not once on loading. It may
 * stand below the class because the constructor runs only after the whole module has been
 * evaluated.
 */
const socialTexts = (): ConstructorParameters<typeof SocialSignIn>[0]['texts'] => ({
  google: {
    problem: i18n.getSingular('Problem logging in with Google.'),
    offline: i18n.getSingular('Unable to login with Google. Please check you are online.'),
  },
  facebook: {
    problem: i18n.getSingular('Problem logging in with Facebook.'),
    offline: i18n.getSingular('Unable to login with Facebook. Please check you are online.'),
  },
  apple: {
    problem: i18n.getSingular('Problem logging in with Apple.'),
    offline: i18n.getSingular('Unable to login with Apple. Please check you are online.'),
  },
});
