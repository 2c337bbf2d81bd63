import type { SignInAnswer } from '../../shared/protocol/routes';
import { Events } from '../base/halvoran/events';
import { ActivationRequired } from '../view/auth/activation_required';
import type { AuthOptions } from '../view/auth/auth_screen';
import { Login } from '../view/auth/login';
import { Signup } from '../view/auth/signup';
import { TwoFactorAuth } from '../view/auth/two_factor_auth';
import type { Controller } from './controller';

export type SignupOptions = Partial<Omit<SignInAnswer, 'authToken'>>;
export interface TwoFactorOptions {
  factor: 'SMS' | 'APP';
  email: string;
  password: string;
}

/** Shows the sign-in screens and goes on with what they end in. */
export class AuthScreens {
  constructor(private readonly controller: Controller) {}

  async showLogin(): Promise<void> {
    const { controller } = this;
    if (controller.service.isAuthenticated()) await controller.leave();
    Events.trigger('router/navigate', 'login');
    const view = new Login(this.#options());
    view.on('login', (answer) => void this.#goOn(answer, ''));
    this.#show(view);
  }

  /** Quitting this screen leads back to the first one. */
  async showTwoFactorAuth({ factor, email, password }: Partial<TwoFactorOptions>): Promise<void> {
    const { controller } = this;
    if (controller.service.isAuthenticated()) {
      await controller.leave();
      Events.trigger('controller/load/view', '');
      return;
    }
    // A page that is loaded anew at this address has forgotten whom it was asking.
    if (!factor || !email || !password) return this.showLogin();
    const view = new TwoFactorAuth({ ...this.#options(), factor, email, password });
    view.on('two-factor-auth', (answer) => void this.#goOn(answer, ''));
    this.#show(view);
  }

  async showSignup(options: SignupOptions = {}): Promise<void> {
    const { controller } = this;
    const { user } = controller.entityManager ?? {};
    if (controller.service.isAuthenticated() && !options.nextStep) {
      // Opened at this address: the start finds out whether the sign-up is still under way.
      if (!user) {
        Events.trigger('router/navigate', '', { trigger: true });
        return;
      }
      if (!user.get('signupStep')) await controller.leave();
    }
    const view = new Signup({ ...this.#options(), ...options });
    view.on('signup', (answer) => void this.#goOn(answer, 'welcome'));
    this.#show(view);
  }

  showActivationRequired({ source }: { source: 'LOGIN' | 'SIGNUP' }): void {
    const { el } = this.#options();
    el.className = 'activation-required';
    this.#show(new ActivationRequired({ el, source }));
  }

  async #goOn({ authToken, ...signup }: SignInAnswer, fragment: string): Promise<void> {
    const { service, storage } = this.controller;
    await new Promise<void>((resolve) => service.setAuthToken(authToken, resolve));
    storage.set('authenticated', true);
    if (signup.nextStep) Events.trigger('controller/load/view', 'signup', { ...signup });
    else Events.trigger('router/navigate', fragment, { trigger: true });
  }

  #options(): AuthOptions {
    const { service, entityManager } = this.controller;
    const el = document.createElement('div');
    el.id = 'auth';
    return { el, service, entityManager };
  }

  #show(view: { el: HTMLElement; render(): unknown; remove(): void }): void {
    const { controller } = this;
    // Another screen may have been asked for while this one had to sign out first.
    controller.viewAuth?.remove();
    controller.viewAuth = view;
    controller.showSplash(false);
    document.querySelector('#app')?.append(view.el);
    view.render();
  }
}
