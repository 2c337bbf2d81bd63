import type {
  Language,
  MeetingRequest,
  OsData,
  SignInRequest,
  StoreDocument,
  StoreLoss,
  StorePart,
  StoreUpdateOptions,
  UpgradeState,
} from './values';
import type { Catalogue } from '../i18n/catalogue';

/** What the page may ask while it starts. Answered at once, from values that the bridge script carries. */
export interface Getters {
  'get-app-version': string;
  'get-os-data': OsData;
  'get-locale': string;
  'get-locales-data': Record<string, Catalogue>;
  'get-languages': Language[];
  /** False when the process starts, true once a language switch has reloaded the page. */
  'get-skip-user-language-check': boolean;
}

/** Page to main process, without an answer. */
export interface Commands {
  log: [text: string];
  'show-window': [];
  /** While kept, a window that refuses to close neither hides nor ends by itself: it has something to ask. */
  'keep-window': [isKept: boolean];
  'toggle-dev-tools': [];
  'open-external-url': [url: string];
  'update-badge': [total: number, isBouncing: boolean];
  'show-jitsi-meeting-window': [request: MeetingRequest];
  'close-jitsi-meeting-window': [];
  'set-locale': [locale: string];
}

/** Page to main process, answered once: with a failure, or with the result. */
export interface Requests {
  /** The result tells once of a loss. */
  'store-load': { payload: [name: string]; result: StoreLoss | undefined };
  /** All documents, part by part: a page with tens of thousands needn't wait for them. */
  'store-read': { payload: [name: string]; result: StorePart[] };
  'store-find': { payload: [name: string, query: object]; result: StoreDocument[] };
  'store-find-one': { payload: [name: string, query: object]; result: StoreDocument | undefined };
  'store-update': {
    payload: [name: string, query: object, update: object, options: StoreUpdateOptions];
    result: undefined;
  };
  'store-insert': { payload: [name: string, documents: object | readonly object[]]; result: StoreDocument[] };
  /** The result is the number of removed documents. */
  'store-remove': { payload: [name: string, query: object]; result: number };
  /** Copies all stores into a folder of their own, and answers its path. Fails as a whole: nothing may be removed then. */
  'store-copy-aside': { payload: []; result: string };
  /** Encrypts a secret, for example the sign-in token, with the key store of the operating system. */
  'protect-text': { payload: [text: string]; result: string };
  /** No result: the text was protected by another user or on another machine, or was changed. */
  'unprotect-text': { payload: [protectedText: string]; result: string | undefined };
  /** The access token or authorisation code; none when the person closed the window or the provider is unknown. */
  'do-social-authentication': { payload: [request: SignInRequest]; result: string | undefined };
}

/** Main process to page. */
export interface Notifications {
  'handle-deep-link': [url: string];
  'jitsi-meeting-window-closed': [videoMeetingId: string];
  /** Told only when it takes more than a few seconds, and then again and again. */
  'service-upgrade': [state: UpgradeState];
}

/** The operation of `hostBridge` for each channel. */
export const getterChannels = {
  getAppVersion: 'get-app-version',
  getOsData: 'get-os-data',
  getLocale: 'get-locale',
  getLocalesData: 'get-locales-data',
  getLanguages: 'get-languages',
  getSkipUserLanguageCheck: 'get-skip-user-language-check',
} as const satisfies Record<string, keyof Getters>;

export const commandChannels = {
  log: 'log',
  showWindow: 'show-window',
  keepWindow: 'keep-window',
  toggleDevTools: 'toggle-dev-tools',
  openExternalUrl: 'open-external-url',
  updateBadge: 'update-badge',
  showJitsiMeetingWindow: 'show-jitsi-meeting-window',
  closeJitsiMeetingWindow: 'close-jitsi-meeting-window',
  setLocale: 'set-locale',
} as const satisfies Record<string, keyof Commands>;

export const requestChannels = {
  storeLoad: 'store-load',
  storeRead: 'store-read',
  storeFind: 'store-find',
  storeFindOne: 'store-find-one',
  storeUpdate: 'store-update',
  storeInsert: 'store-insert',
  storeRemove: 'store-remove',
  storeCopyAside: 'store-copy-aside',
  protectText: 'protect-text',
  unprotectText: 'unprotect-text',
  doSocialAuthentication: 'do-social-authentication',
} as const satisfies Record<string, keyof Requests>;

export const notificationChannels = {
  handleDeepLink: 'handle-deep-link',
  handleJitsiMeetingWindowClosed: 'jitsi-meeting-window-closed',
  handleServiceUpgrade: 'service-upgrade',
} as const satisfies Record<string, keyof Notifications>;
