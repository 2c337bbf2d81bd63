import type { SignInRequest } from '../shared/bridge/values';
import type { DesktopConf, SignInProviderConf } from '../shared/desktop_conf';
import type { Platform, PlatformWindow } from './platform/platform';

/** Without a client id the sign-in answers no value. */
export interface SignInProvider extends Readonly<SignInProviderConf> {
  /** The provider leads back to this address, with the value in the named parameter. */
  readonly returnUrl: (request: SignInRequest) => string;
  readonly valueName: string;
  readonly parameters: Readonly<Record<string, string>>;
}

export type SignInProviders = Readonly<Record<SignInRequest['type'], SignInProvider>>;

export function createSignInProviders({
  services,
  signInProviders,
}: Pick<DesktopConf, 'services' | 'signInProviders'>): SignInProviders {
  return {
    facebook: {
      ...signInProviders.facebook,
      returnUrl: () => services.home.url,
      valueName: 'access_token',
      parameters: { response_type: 'token', scope: 'public_profile email' },
    },
    apple: {
      ...signInProviders.apple,
      returnUrl: ({ authUrl }) => `${authUrl}/applelogindesktopcallback`,
      valueName: 'code',
      parameters: { response_type: 'code', response_mode: 'form_post', scope: 'name email' },
    },
  };
}

/** Answers the access token or the authorisation code; nothing when the person closes the window before. */
export async function signInWithWindow(
  platform: Pick<Platform, 'createWindow'>,
  parent: PlatformWindow,
  providers: SignInProviders,
  request: SignInRequest,
): Promise<string | undefined> {
  // The page may name a kind that there isn't.
  if (!Object.hasOwn(providers, request.type)) return undefined;
  const provider = providers[request.type];
  const returnUrl = provider.returnUrl(request);
  if (provider.clientId === '' || !URL.canParse(returnUrl)) return undefined;

  const query = new URLSearchParams({
    client_id: provider.clientId,
    redirect_uri: returnUrl,
    ...provider.parameters,
  });
  const window = await platform.createWindow({
    url: 'about:blank',
    parent,
    size: { width: 800, height: 600 },
  });
  return new Promise((resolve) => {
    window.on('navigate', (url) => {
      const value = findReturnedValue(url, returnUrl, provider.valueName);
      if (value === undefined) return;
      resolve(value);
      void window.destroy();
    });
    window.on('closed', () => resolve(undefined));
    // Only now: a provider that knows the person leads back at once.
    void window.loadUrl(`${provider.authorisationUrl}?${query.toString()}`);
  });
}

/**
 * The value as it stands in the address, not decoded. Only a parameter of the expected return address counts: any other
 * page could carry a text that looks like one.
 */
export function findReturnedValue(url: string, returnUrl: string, name: string): string | undefined {
  if (!URL.canParse(url)) return undefined;
  const [address, expected] = [new URL(url), new URL(returnUrl)];
  if (address.origin !== expected.origin || address.pathname !== expected.pathname) return undefined;
  const parameters = [address.search, address.hash].flatMap((part) => part.slice(1).split('&'));
  const found = parameters.find((parameter) => parameter.startsWith(`${name}=`) && parameter.length > name.length + 1);
  return found?.slice(name.length + 1);
}
