import type { HostBridge } from '../../../shared/bridge/host_bridge';
import { isRecord } from '../../../shared/json';
import { LocalStore, type StoreBridge } from './local_store';

/** Everything that is kept across restarts, by key. A key never written gives no value; null is a value. */
export interface StoredValues {
  authToken: SignIn | null;
  /** The last one that ended here, by its hash. */
  formerSignIn: { hash: string; service: string };
  clientId: string;
  locale: string;
  channelId: string;
  sequenceNumber: number;
  /** The last message taken, as long as its number is `sequenceNumber`: by it the service shows that it is still the same. */
  lastMessage: LastMessage;
  authUserId: string;
  /** The signed-in person as of the last start: nothing can be shown without them, should the file of people be lost. */
  authUser: Readonly<Record<string, unknown>>;
  undismissedNotificationCount: number;
  lastSuccessfulInitVersion: string;
  /** True from the first local write of a run until the last has ended: still true at a start, the stores are torn. */
  dbUpdateInProgress: boolean;
  /** What the local stores hold can't be trusted until everything has been loaded from the service once. */
  fullLoadNeeded: boolean;
  /** The number of the newest answer that stored entities come from; they may be ahead of `sequenceNumber`. */
  newestAnswer: number;
  loadedProjectIds: string[] | null;
  loadedProjectBoardIds: string[] | null;
  loadedPaperIds: string[] | null;
  loadedDiscussionDates: Record<string, string> | null;
  discussionIdsWithLoadedTasks: string[] | null;
  /** What had been opened here by the last load of everything, by kind. That may have been cut off, and empties all marks. */
  openedBefore: Partial<Record<string, string[]>>;
}
/** What one service has given is a secret of that service: it is handed to no other. */
export interface SignIn {
  token: string;
  /** `conf.signInAddress` of that start. None in records of earlier versions. */
  service?: string | undefined;
}
export interface LastMessage {
  number: number;
  id: string;
}
type Key = keyof StoredValues;

type Bridge = StoreBridge & Pick<HostBridge, 'protectText' | 'unprotectText'>;

/** The page's key/value store, and the count of local writes in progress that a close waits for. */
export class KeyValueStore {
  readonly #store: LocalStore;
  #writesInProgress = 0;
  #isSafeToExit = true;
  #waiters: (() => void)[] = [];
  #mark: Promise<void> = Promise.resolve();
  /** The newest `set` of the token: protecting takes time, and an older one must not overtake it. */
  #tokenTurn = 0;

  constructor(private readonly bridge: () => Bridge = () => hostBridge) {
    this.#store = new LocalStore('STORE', bridge);
  }

  /** Rejects when the store can't be opened; then nothing may be written and nobody counts as signed out. */
  async setup(): Promise<void> {
    await this.#store.load();
    console.log('Store: loaded DB STORE');
  }

  /** Rejects when the store can't be read, which is not the same as a missing value. */
  async get<K extends Key>(key: K): Promise<StoredValues[K] | undefined> {
    const value = (await this.#store.findOne({ key }))?.['value'];
    // Only `set` writes these documents, with the type of the key.
    return (key === 'authToken' ? await this.#unprotected(value) : value) as StoredValues[K] | undefined;
  }

  /** Never rejects: a failed write is logged, and nothing that waits for it may hang. */
  async set<K extends Key>(key: K, value: StoredValues[K]): Promise<void> {
    console.log('DocStore:set', key);
    try {
      if (key === 'authToken') await this.#setSignIn(value as SignIn | null);
      else await this.#store.put({ key }, { key, value });
    } catch (error) {
      console.error('Unable to update in DocStore', key, error);
    }
  }

  /** Removes everything but the mark of interrupted writes, which a sign-out must not hide. */
  async clear(): Promise<void> {
    console.log('DOCSTORE: clear DB');
    this.#tokenTurn++;
    try {
      const numRemoved = await this.#store.remove({ key: { $ne: 'dbUpdateInProgress' } });
      console.log('DOCSTORE: DB cleaned', { numRemoved });
    } catch (error) {
      console.error('Unable to clear DocStore', error);
    }
  }

  /** Counts one more local write; each call needs its `unsetDbUpdateInProgress`. */
  setDbUpdateInProgress(): void {
    if (this.#writesInProgress++ > 0) return;
    this.#isSafeToExit = false;
    this.#mark = this.set('dbUpdateInProgress', true);
  }

  unsetDbUpdateInProgress(): void {
    if (--this.#writesInProgress > 0) return;
    void this.set('dbUpdateInProgress', false).then(() => this.#onRecorded());
  }

  /** Once the mark stands on disk: what it covers may be written from then on. */
  whenMarked(): Promise<void> {
    return this.#mark;
  }

  /** The number of local writes in progress. The waiter runs when all have ended and that is recorded, if it isn't now. */
  getDbUpdatesInProgress(waiter: () => void): number {
    if (!this.#isSafeToExit || this.#writesInProgress > 0) this.#waiters.push(waiter);
    return this.#writesInProgress;
  }

  #onRecorded(): void {
    if (this.#writesInProgress > 0) return;
    this.#isSafeToExit = true;
    const waiters = this.#waiters;
    this.#waiters = [];
    for (const waiter of waiters) waiter();
  }

  async #setSignIn(signIn: SignIn | null): Promise<void> {
    const turn = ++this.#tokenTurn;
    const value = signIn && { protectedText: await this.#protected(signIn.token), service: signIn.service };
    if (turn === this.#tokenTurn) await this.#store.put({ key: 'authToken' }, { key: 'authToken', value });
  }

  #protected(text: string): Promise<string> {
    return new Promise((resolve, reject) => {
      this.bridge().protectText(text, (failure, result) => {
        if (failure || result === undefined) reject(failure ?? new Error('The text was not protected'));
        else resolve(result);
      });
    });
  }

  /** Stored by an earlier version, a token may stand as plain text; the next `set` protects it. */
  async #unprotected(value: unknown): Promise<SignIn | null | undefined> {
    if (typeof value === 'string') return { token: value };
    const { protectedText: text, service } = isRecord(value) ? value : {};
    if (typeof text !== 'string') return value === undefined ? undefined : null;
    const token = await new Promise<string | undefined>((resolve, reject) => {
      this.bridge().unprotectText(text, (failure, result) => (failure ? reject(failure) : resolve(result)));
    });
    return token ? { token, ...(typeof service === 'string' && { service }) } : null;
  }
}

/** There is one store, and one count of writes, for the whole page. */
export const DocStore = new KeyValueStore();
