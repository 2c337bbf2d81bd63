import { conf } from '../conf';
import { Events } from '../halvoran/events';
import { signInWithGoogle } from './google';

export {
  authenticateErrorCodes,
  mapAuthenticateErrorCodesToMessages,
  mapAuthenticateErrorCodeToMessage,
  mapRegisterErrorCodesToMessages,
  mapRegisterErrorCodeToMessage,
  registerErrorCodes,
} from './error_messages';

/** Either an error, or the value that the sign-in service takes as `access_token`. */
export type AuthenticationDone = (error: string | undefined, token?: string) => void;

let pending: AbortController | undefined;

/** Whoever asked has gone: what the provider still answers reaches nobody. */
export function abandonAuthentication(): void {
  pending?.abort();
  pending = undefined;
}

/** One sign-in is under way at a time: a new start takes the place of the one before. */
function beginAuthentication(): AbortSignal {
  abandonAuthentication();
  pending = new AbortController();
  return pending.signal;
}

/** Goes on in the system's browser; the outcome comes as the bus event "google-oauth:finished". */
export function doGoogleAuthentication(): void {
  const signal = beginAuthentication();
  void signInWithGoogle(signal).then((outcome) => {
    if (signal.aborted || !outcome) return;
    Events.trigger('google-oauth:finished', outcome.error, outcome.accessToken);
  });
}

export const doFacebookAuthentication = (done: AuthenticationDone): void => authenticateInWindow('facebook', done);
export const doAppleAuthentication = (done: AuthenticationDone): void => authenticateInWindow('apple', done);

function authenticateInWindow(type: 'facebook' | 'apple', done: AuthenticationDone): void {
  const signal = beginAuthentication();
  hostBridge.doSocialAuthentication({ type, authUrl: conf.services.auth.url }, (value) => {
    if (signal.aborted) return;
    if (value) done(undefined, value);
    else done('No value came back');
  });
}
