/** Settings of the build, and of this start where the command line sets them. */
export interface DesktopConf {
  /** Developer aids are on in every environment but `production`. */
  env: string;
  services: DesktopServices;
  /** Whose sign-ins may be used: the service at this address, as the start names it. That of the program itself has one, whatever its port. */
  signInAddress: string;
  signInProviders: Record<SignInProviderId, SignInProviderConf> & { google: { tokenUrl: string } };
  /** An empty key turns the live channel off. */
  pubnub: { subscribeKey: string };
  googleAnalytics: boolean;
  achievementsHostname: string;
  shareHostname: string;
  supportEmail: string;
  /** An empty key or address means that the outside service is not used. */
  mixpanelToken: string;
  userVoiceJsApiKey: string;
  editorSpellingUrl: string;
  editorImageProxyUrl: string;
  editorHyperlinkingUrl: string;
  verboseLogging: boolean;
}

export interface ServiceAddress {
  url: string;
}

export type SignInProviderId = 'google' | 'facebook' | 'apple';

/** How this product is known to a provider of accounts. Without a client id nobody can sign in with it. */
export interface SignInProviderConf {
  clientId: string;
  authorisationUrl: string;
}

export interface DesktopServices {
  auth: ServiceAddress;
  api: ServiceAddress;
  webapp: ServiceAddress;
  google: ServiceAddress;
  evernote: ServiceAddress;
  account: ServiceAddress;
  /** The live channel has a host name of its own, so that its connection never waits behind uploads. */
  realtime: ServiceAddress;
  home: ServiceAddress;
  /** Without an entry the program never looks for updates. */
  updates?: ServiceAddress;
}

/** The names under which the page reaches a service on this machine, whatever its port. */
export const localServiceOrigin = 'http://service.halvoran.localhost';
export const localRealtimeOrigin = 'http://live.halvoran.localhost';
/** The script by which other browsers find the files of that service. */
export const fileWorkerPath = '/file_worker.js';

export interface StartSettings {
  env?: string;
  /** The service's address; the service on this machine when not given. */
  serviceUrl?: string;
  /** The address that was given for the service, where the page knows it by another. */
  signInAddress?: string | undefined;
  /** Where other browsers find the service, if not at its address. */
  publicUrl?: string;
}

export function createDesktopConf(settings: StartSettings = {}): DesktopConf {
  const service = trimSlash(settings.serviceUrl ?? localServiceOrigin);
  const realtime = trimSlash(settings.serviceUrl ?? localRealtimeOrigin);
  const site = `${settings.publicUrl ?? service}/app`;
  return {
    env: settings.env ?? 'production',
    services: {
      auth: { url: `${service}/auth` },
      api: { url: `${service}/api` },
      webapp: { url: `${service}/app` },
      google: { url: `${service}/google` },
      evernote: { url: `${service}/evernote` },
      account: { url: `${service}/account` },
      realtime: { url: `${realtime}/realtime` },
      home: { url: '' },
    },
    signInAddress: trimSlash(settings.signInAddress ?? service),
    signInProviders: {
      google: {
        clientId: '',
        authorisationUrl: 'https://accounts.google.com/o/oauth2/auth',
        tokenUrl: 'https://www.googleapis.com/oauth2/v4/token',
      },
      facebook: { clientId: '', authorisationUrl: 'https://www.facebook.com/dialog/oauth' },
      apple: { clientId: '', authorisationUrl: 'https://appleid.apple.com/auth/authorize' },
    },
    pubnub: { subscribeKey: 'sub-6a0e8c1e-52c3-4b1f-9d3a-0f5b7e2c9d41' },
    googleAnalytics: true,
    achievementsHostname: site,
    shareHostname: site,
    supportEmail: 'support@zuvo.example',
    mixpanelToken: '',
    userVoiceJsApiKey: '',
    editorSpellingUrl: '',
    editorImageProxyUrl: '',
    editorHyperlinkingUrl: '',
    verboseLogging: false,
  };
}

function trimSlash(url: string): string {
  return url.replace(/(?<!\/)\/+$/, '');
}
