import { i18n } from '../../../shared/i18n/current';
import { AuthForm, emailField, passwordField } from './auth_form';

/** Makes an account and signs in with it. */
export class Signup extends AuthForm {
  protected readonly title = i18n.getSingular('Sign up');
  protected readonly fields = [
    { name: 'fullname', label: i18n.getSingular('Full name'), type: 'text', autocomplete: 'name' } as const,
    emailField(),
    passwordField('new-password'),
  ];
  protected override readonly otherWay = { label: i18n.getSingular('I have an account'), contentId: 'login' };

  protected send({ fullname = '', email = '', password = '' }: Readonly<Record<string, string>>): void {
    this.service.auth.signup({ fullname, email, password }, (result) => {
      if (this.isRemoved) return;
      const answer = this.takeAnswer(result);
      if (answer) this.trigger('signup', answer);
    });
  }
}
