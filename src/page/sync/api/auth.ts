/*
 * Starts the calls for signing in, signing up and the steps around them. Calls without special
 * arguments come from the table given to clientOf. The native logins and signups are thin public
 * methods that fix the provider and pass everything else to one of two private methods, which make
 * the call.
 */
import type { RequestOf } from '../../../shared/protocol/routes';
import type { RequestHandle } from '../service_types';
import type { CallOptions } from './common';
import { clientOf, ordinary, shownByCaller } from './operations';

/**
 * Sent as the route's `provider` parameter just as it is spelled here.
 */
type Provider = 'google' | 'facebook' | 'apple';
/**
 * Includes undefined, so the public methods can hand on a `done` that the caller left out.
 */
type DoneOf<N extends 'nativeLogin' | 'nativeSignup'> = CallOptions<N>['done'];

const operations = clientOf({
  login: shownByCaller,
  signup: shownByCaller,
  logout: ordinary,
  oneTimeAuth: ordinary,
  submitDataCollection: shownByCaller,
  acceptPartnerTerms: shownByCaller,
  completeSignupStep: shownByCaller,
  signupGetTeamInvites: shownByCaller,
  signupJoinTeam: shownByCaller,
  twoFactorAuth: shownByCaller,
  twoFactorAuthRecovery: shownByCaller,
  resendTwoFactorAuthCode: shownByCaller,
  getGooglePickerToken: ordinary,
});

/** The sign-in service. */
export class Auth extends operations {
  nativeGoogleLogin(request: RequestOf<'nativeLogin'>, done?: DoneOf<'nativeLogin'>): RequestHandle {
    return this.#login('google', request, done);
  }

  nativeFacebookLogin(request: RequestOf<'nativeLogin'>, done?: DoneOf<'nativeLogin'>): RequestHandle {
    return this.#login('facebook', request, done);
  }

  nativeAppleLogin(request: RequestOf<'nativeLogin'>, done?: DoneOf<'nativeLogin'>): RequestHandle {
    return this.#login('apple', request, done);
  }

  nativeGoogleSignup(request: RequestOf<'nativeSignup'>, done?: DoneOf<'nativeSignup'>): RequestHandle {
    return this.#signup('google', request, done);
  }

  nativeFacebookSignup(request: RequestOf<'nativeSignup'>, done?: DoneOf<'nativeSignup'>): RequestHandle {
    return this.#signup('facebook', request, done);
  }

  nativeAppleSignup(request: RequestOf<'nativeSignup'>, done?: DoneOf<'nativeSignup'>): RequestHandle {
    return this.#signup('apple', request, done);
  }

  /**
   * The provider is a parameter of the route and stays out of the request, so one route name
   * serves all three.
   */
  #login(provider: Provider, request: RequestOf<'nativeLogin'>, done: DoneOf<'nativeLogin'>): RequestHandle {
    return this.call('nativeLogin', { ...shownByCaller, params: { provider }, request, done });
  }

  /**
   * Kept apart from #login because the route name settles the types of `request` and `done`.
   */
  #signup(provider: Provider, request: RequestOf<'nativeSignup'>, done: DoneOf<'nativeSignup'>): RequestHandle {
    return this.call('nativeSignup', { ...shownByCaller, params: { provider }, request, done });
  }
}
