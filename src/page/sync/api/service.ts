import type { Credentials } from '../../../shared/protocol/routes';
import { conf, type Conf } from '../../base/conf';
import { runAfter } from '../run_after';
import type { SyncService } from '../service_types';
import { DocStore } from '../storage/doc_store';
import { Account } from './account';
import { API } from './api';
import { Auth } from './auth';
import type { CommonOptions, ServiceIdentity } from './common';
import { Evernote } from './evernote';
import { Google } from './google';
import { Webapp } from './webapp';

type Role = 'api' | 'auth' | 'google' | 'evernote' | 'webapp' | 'account';

export interface ServiceOptions extends Pick<CommonOptions, 'sourceName' | 'sourceVersion' | 'agent' | 'storage'> {
  serviceConf: Pick<Conf['services'], Role>;
  clientId: string;
  showAlert: ServiceIdentity['showAlert'];
  formerSignIn?: string | undefined;
}

/** Who this client is to the service, and one client object for each of the service's roles, made on first use. */
export class Service implements ServiceIdentity, SyncService<API, Google, Auth, Evernote> {
  readonly showAlert: ServiceIdentity['showAlert'];
  readonly #options: ServiceOptions;
  #clientId: string;
  #authToken: string | null = null;
  #formerSignIn: string | undefined;
  #api: API | undefined;
  #auth: Auth | undefined;
  #google: Google | undefined;
  #evernote: Evernote | undefined;
  #webapp: Webapp | undefined;
  #account: Account | undefined;

  constructor(options: ServiceOptions) {
    this.#options = options;
    this.#clientId = options.clientId;
    this.#formerSignIn = options.formerSignIn;
    this.showAlert = options.showAlert;
  }

  get api(): API {
    return (this.#api ??= new API(this.#optionsOf('api')));
  }

  get auth(): Auth {
    return (this.#auth ??= new Auth(this.#optionsOf('auth')));
  }

  get google(): Google {
    return (this.#google ??= new Google(this.#optionsOf('google')));
  }

  get evernote(): Evernote {
    return (this.#evernote ??= new Evernote(this.#optionsOf('evernote')));
  }

  get webapp(): Webapp {
    return (this.#webapp ??= new Webapp(this.#optionsOf('webapp')));
  }

  get account(): Account {
    return (this.#account ??= new Account(this.#optionsOf('account')));
  }

  /** None while nobody is signed in. */
  get authToken(): string | null {
    return this.#authToken;
  }

  isAuthenticated(): boolean {
    return Boolean(this.#authToken);
  }

  /** Bound, so that it can be handed on as a plain function. */
  readonly getClientId = (): string => this.#clientId;

  updateClientId(clientId: string): void {
    this.#clientId = clientId;
  }

  /** Counts for the next request on; `done` runs once the token is kept for the next start. Null signs out. */
  setAuthToken(authToken: string | null, done?: () => void): void {
    const former = this.#authToken;
    this.#authToken = authToken;
    if (conf.supportOffline) {
      const { signInAddress: service } = conf;
      if (former && !authToken) void this.#noteFormer(former);
      void runAfter(DocStore.set('authToken', authToken ? { token: authToken, service } : null), () => done?.());
      return;
    }
    this.#options.storage?.remove('auth-token');
    done?.();
  }

  /** What a person signs in with here. Whoever was signed in before needn't wait for strangers who guess at passwords. */
  credentialsOf(email: string, password: string): Credentials {
    return { email, password, ...(this.#formerSignIn && { formerSignIn: this.#formerSignIn }) };
  }

  /** The sign-in can't be made from its hash: nothing of it stays that would open anything. */
  async #noteFormer(authToken: string): Promise<void> {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(authToken));
    const hash = Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
    this.#formerSignIn = hash;
    await DocStore.set('formerSignIn', { hash, service: conf.signInAddress });
  }

  #optionsOf(role: Role): CommonOptions {
    const { serviceConf, sourceName, sourceVersion, agent, storage } = this.#options;
    return { url: serviceConf[role].url, sourceName, sourceVersion, agent, storage, service: this };
  }
}
