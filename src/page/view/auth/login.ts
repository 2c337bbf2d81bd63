import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { AuthForm, emailField, passwordField } from './auth_form';

/** Signs in with e-mail and password. */
export class Login extends AuthForm {
  protected readonly title = i18n.getSingular('Log in');
  protected readonly fields = [emailField(), passwordField('current-password')];
  protected override readonly otherWay = { label: i18n.getSingular('Create an account'), contentId: 'signup' };

  protected send({ email = '', password = '' }: Readonly<Record<string, string>>): void {
    this.service.auth.login({ email, password }, (result) => {
      if (this.isRemoved) return;
      const factor = result.body?.twoFactorAuthFactor;
      if (factor) {
        Events.trigger('controller/load/view', 'two-factor-auth', { factor, email, password });
        return;
      }
      const answer = this.takeAnswer(result);
      if (answer) this.trigger('login', answer);
    });
  }
}
