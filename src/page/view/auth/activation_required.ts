import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { singularMarkup } from '../../base/i18n/markup';
import { actionLink, type AuthOptions, AuthScreen, languagePlace } from './auth_screen';

export interface ActivationOptions extends Pick<AuthOptions, 'el' | 'entityManager'> {
  source?: 'LOGIN' | 'SIGNUP';
}

/** Says that the e-mail address has to be confirmed first. */
export class ActivationRequired extends AuthScreen<Record<never, never>> {
  readonly #source: ActivationOptions['source'];

  constructor({ source, ...options }: ActivationOptions) {
    super(options);
    this.#source = source;
  }

  protected override template(): TemplateResult {
    const heading =
      this.#source === 'SIGNUP'
        ? i18n.getSingular('Your account has been created')
        : i18n.getSingular('Confirm your email address');
    return html`<div class="signin narrow">
      <main>
        ${languagePlace()}
        <div class="notice" role="alert">
          <img src=${new URL('../../assets/art/mark.svg', import.meta.url).href} alt="" />
          <h1>${heading}</h1>
          <p>
            ${i18n.getSingular('You need to confirm your email address before you can log in.')}<br />
            ${i18n.getSingular('Please click the link in the email that has just been sent to you.')}
          </p>
          <p>
            ${singularMarkup('Go to {{login}}', {
              login: actionLink(i18n.getSingular('Log in'), () => this.onClickLoginLink()),
            })}
          </p>
        </div>
      </main>
    </div>`;
  }

  onClickLoginLink(): void {
    Events.trigger('controller/load/view', 'login');
  }
}
