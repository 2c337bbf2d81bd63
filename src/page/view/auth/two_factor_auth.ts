import { i18n } from '../../../shared/i18n/current';
import type { Credentials } from '../../../shared/protocol/routes';
import { AuthForm, type AuthOptions } from './auth_form';

/** Asks for the code of the second factor. */
export class TwoFactorAuth extends AuthForm {
  protected readonly title = i18n.getSingular('Continue');
  protected readonly fields = [
    { name: 'token', label: i18n.getSingular('Code'), type: 'text', autocomplete: 'one-time-code' } as const,
  ];
  readonly #credentials: Credentials;

  constructor({ email, password, ...options }: AuthOptions & Credentials & { factor: 'SMS' | 'APP' }) {
    super(options);
    this.#credentials = { email, password };
  }

  protected send({ token = '' }: Readonly<Record<string, string>>): void {
    this.service.auth.twoFactorAuth({ ...this.#credentials, token }, (result) => {
      if (this.isRemoved) return;
      const answer = this.takeAnswer(result);
      if (answer) this.trigger('two-factor-auth', answer);
    });
  }
}
