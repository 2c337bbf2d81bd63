/*
 * Draws the buttons for using an account elsewhere and carries a press through two stages. The
 * provider first hands back an access token or an error, and the token then goes to the service
 * through the caller's `send`. The caller also supplies the texts and the callbacks for success
 * and refusal, so nothing here depends on which form it serves. One request is remembered at a
 * time, and its end is tied to the end of the host view.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { SignInProviderId } from '../../../shared/desktop_conf';
import type { SignInAnswer } from '../../../shared/protocol/routes';
import {
  abandonAuthentication,
  doAppleAuthentication,
  doFacebookAuthentication,
  doGoogleAuthentication,
} from '../../base/auth/auth';
import { hasAbility } from '../../base/abilities';
import { conf } from '../../base/conf';
import { Events } from '../../base/halvoran/events';
import type { ApiResult, Done, RequestHandle } from '../../sync/service_types';
import { readSignIn } from './sign_in_record';

const labels = { google: 'Google', facebook: 'Facebook', apple: 'Apple' } as const;
const pictures: Record<SignInProviderId, string> = {
  google: new URL('../../assets/art/google.svg', import.meta.url).href,
  facebook: new URL('../../assets/art/facebook.svg', import.meta.url).href,
  apple: new URL('../../assets/art/apple.svg', import.meta.url).href,
};

/** A button for each provider that this product is known to. */
export function socialButtons(
  { use, caption }: { use: 'login' | 'signup'; caption: string },
  press: (provider: SignInProviderId) => void,
): TemplateResult | typeof nothing {
  // A provider without a client id in the configuration is left out. The order of this list is the
  // order on screen.
  const offered = (['google', 'facebook', 'apple'] as const).filter((id) => conf.signInProviders[id].clientId);
  if (!offered.length || !hasAbility('SOCIAL_SIGN_IN')) return nothing;
  return html`<p class="or"><span>${caption}</span></p>
    <div class="social">
      ${offered.map(
        (provider) =>
          html`<button
            type="button"
            class="btn large"
            id="${use}-${provider}-link"
            data-auth=${provider}
            @click=${() => press(provider)}
          >
            <img src=${pictures[provider]} alt="" />${labels[provider]}
          </button>`,
      )}
    </div>`;
}

/** The form in which the buttons stand. */
interface Host {
  readonly isRemoved: boolean;
  listenTo(
    source: typeof Events,
    event: 'google-oauth:finished',
    run: (error?: string, token?: string) => void,
  ): unknown;
  own(end: () => void): unknown;
  showError(message: string): void;
}

export interface SocialOptions {
  host: Host;
  texts: Record<SignInProviderId, { problem: string; offline: string }>;
  send: (provider: SignInProviderId, accessToken: string, done: Done<SignInAnswer>) => RequestHandle;
  onSignedIn: (answer: SignInAnswer) => void;
  onRefused: (result: ApiResult) => void;
}

/** Signs in or up with an account elsewhere: the provider is asked first, then the service. */
export class SocialSignIn {
  readonly #options: SocialOptions;
  #request: RequestHandle | undefined;

  constructor(options: SocialOptions) {
    this.#options = options;
    const { host } = options;
    // Google reports through an event and not through a callback, which is why `start` passes it
    // none. The listener has to exist before the exchange begins.
    host.listenTo(Events, 'google-oauth:finished', (error, token) => this.#askService('google', error, token));
    host.own(() => {
      abandonAuthentication();
      this.#request?.abort();
    });
  }

  start(provider: SignInProviderId): void {
    // A new press drops the request of the former one. Without this, two answers could both reach
    // `onSignedIn`.
    this.#request?.abort();
    if (provider === 'google') doGoogleAuthentication();
    else if (provider === 'facebook') doFacebookAuthentication((...outcome) => this.#askService(provider, ...outcome));
    else doAppleAuthentication((...outcome) => this.#askService(provider, ...outcome));
  }

  #askService(provider: SignInProviderId, error: string | undefined, accessToken = ''): void {
    const { host, texts, send, onSignedIn, onRefused } = this.#options;
    // The provider's failure ends the attempt here, before the service is asked. A missing token
    // without an error still goes on, as an empty string.
    if (error) {
      host.showError(texts[provider].problem);
      return;
    }
    this.#request = send(provider, accessToken, (result) => {
      if (host.isRemoved || result.aborted) return;
      const answer = readSignIn(result);
      // A sign-in record decides first, whatever the status. Status 0 gets the offline text, and
      // other results go to the caller whole.
      if (answer) onSignedIn(answer);
      else if (result.status === 0) host.showError(texts[provider].offline);
      else onRefused(result);
    });
  }
}
