/*
 * Runs one signed-in client without screens: it prepares the store and the service, starts a
 * session, makes edits on request and reports what is held or still waiting. start() leads into
 * the private run step, which repeats itself after a pause until a session becomes ready;
 * signInAgain() ends that session and returns to the same step with the same service. These paths
 * share the current session and the ready flag, and edit() and waiting() look at both. start() has
 * to come first, because without a session the other calls find nothing to work on.
 */
import { createDesktopConf } from '../../shared/desktop_conf';
import type { EntityKind } from '../../shared/protocol/kinds';
import { conf, configureDesktop } from '../base/conf';
import { makeEntity } from '../collection/entity_classes';
import { Service } from '../sync/api/service';
import { DocStore } from '../sync/storage/doc_store';
import { LocalStorage } from '../sync/storage/local_storage';
import { MemoryBridge } from '../sync/storage/memory_bridge';
import { Session, type SessionWindow } from '../controller/session';
import { signOutLocally, writesEnded } from '../controller/sign_out';
import { startSession } from '../controller/start';
import { Edits } from './edits';
import type { Engine, HeldRecord, SimulatedClient } from './machine';

const retryByHandMs = 4000;

/** Does what the page's root and the controller do around a signed-in run, for a person who always goes on. */
class Client implements SimulatedClient {
  readonly #storage = new LocalStorage();
  readonly #edits: Edits;
  #session: Session | undefined;
  #isReady = false;

  constructor(random: () => number) {
    this.#edits = new Edits(random);
  }

  async start(token: string): Promise<void> {
    configureDesktop(createDesktopConf({ serviceUrl: 'http://service' }), { platform: 'linux', assetPath: '' });
    await DocStore.setup();
    const stored = await DocStore.get('authToken');
    // The id is made once and then read back from the store, so a later start on the same store
    // goes on under the same client id.
    let clientId = await DocStore.get('clientId');
    if (!clientId) {
      clientId = crypto.randomUUID();
      await DocStore.set('clientId', clientId);
    }
    const service = new Service({
      serviceConf: conf.services,
      clientId,
      sourceName: conf.source.name,
      sourceVersion: conf.source.version,
      agent: 'simulation',
      storage: this.#storage,
      showAlert: () => undefined,
    });
    // A token already in the store wins over the one passed in. The callback is wrapped in a
    // promise so that the run begins only after setAuthToken has called back.
    await new Promise<void>((resolve) => service.setAuthToken(stored?.token ?? token, resolve));
    await this.#run(service, token);
  }

  edit(): string | undefined {
    const { entityManager } = this.#session ?? {};
    return this.#isReady && entityManager ? this.#edits.make(entityManager) : undefined;
  }

  emptyCategory(): string[] {
    const { entityManager } = this.#session ?? {};
    return this.#isReady && entityManager ? this.#edits.emptyCategory(entityManager) : [];
  }

  held(): HeldRecord[] {
    const { entityManager } = this.#session ?? {};
    // The copy of the attributes is shallow: a caller may replace fields of a record, but nested
    // values are still shared with the model.
    return (entityManager?.getCollectionKeys() ?? []).flatMap((kind) =>
      (entityManager?.getCollection(kind).models ?? []).map(({ attributes }) => ({ kind, record: { ...attributes } })),
    );
  }

  waiting(): string[] {
    const session = this.#session;
    if (!session || !this.#isReady) return ['the start'];
    const { outboundMessageManager, inboundMessageManager, recovery } = session;
    // Empty only when both queues are empty, recovery is idle and no local write is in progress.
    // An inbound message with sequence number 12, for example, is listed as "message 12".
    return [
      ...outboundMessageManager.messageQueue.map(({ _id, type, sent }) => `${type} ${_id} ${sent ? 'sent' : 'unsent'}`),
      ...inboundMessageManager.messageQueue.map(({ sequenceNumber }) => `message ${sequenceNumber}`),
      ...(recovery.state === 'idle' ? [] : [`recovery: ${recovery.state}`]),
      ...(DocStore.getDbUpdatesInProgress(() => undefined) > 0 ? ['local writes'] : []),
    ];
  }

  loadedBoards(): ReturnType<SimulatedClient['loadedBoards']> {
    const idsOf = (kind: 'PROJECT' | 'PAPER' | 'PROJECT_BOARD'): string[] =>
      (this.#session?.entityManager.getCollection(kind).models ?? [])
        .filter(({ loaded }) => loaded)
        .map(({ id }) => id);
    return { projectIds: idsOf('PROJECT'), paperIds: idsOf('PAPER'), projectBoardIds: idsOf('PROJECT_BOARD') };
  }

  async signInAgain(token: string): Promise<void> {
    const session = this.#session;
    if (!session || !this.#isReady) return;
    // Lowered before the first await, so that edit() makes nothing and waiting() answers "the
    // start" until the new run is ready. Unsent messages are kept here, unlike in the sign-out
    // that a failed start leads to.
    this.#isReady = false;
    session.end();
    await this.#signOut(session, token, true);
    await this.#run(session.service, token);
  }

  async close(): Promise<void> {
    this.#session?.end();
    await writesEnded();
  }

  async #run(service: Service, token: string): Promise<void> {
    // Writes of an earlier run are waited for before a new session is built on the same storage.
    await writesEnded();
    const session = new Session({ service, storage: this.#storage, window: this.#window() });
    // Set before the start is awaited, because contentOnScreen() reads this field; edits stay off
    // until the ready flag is raised.
    this.#session = session;
    const result = await startSession(session);
    if (result === 'ready') {
      this.#isReady = true;
      return;
    }
    // An ended session is not used again: each attempt builds a new one. "signOut" first signs out
    // locally and sets the token anew, "unreachable" only waits, and any other result is thrown to
    // the caller.
    session.end();
    if (result === 'signOut') {
      await this.#signOut(session, token, false);
    } else if (result !== 'unreachable') throw new Error(`The start ended with ${result}`);
    await new Promise((resolve) => setTimeout(resolve, retryByHandMs));
    await this.#run(service, token);
  }

  async #signOut(session: Session, token: string, keepsUnsentMessages: boolean): Promise<void> {
    const { service } = session;
    await signOutLocally({ service, session, keepsUnsentMessages });
    await new Promise<void>((resolve) => service.setAuthToken(token, resolve));
  }

  #window(): SessionWindow {
    return {
      updateSyncIndicator: () => undefined,
      // The session is looked up when the question comes, not when this object is built. During
      // the first run the field is still undefined while the Session is being constructed, and the
      // answer is then an empty request.
      contentOnScreen: () => (this.#session ? this.#edits.contentOnScreen(this.#session.entityManager) : {}),
      reloadEnded: () => undefined,
      editsRefused: () => undefined,
      setAside: () => {
        throw new Error('The service is taken for one that was put back');
      },
      unsentLost: () => undefined,
      recordsMissing: () => undefined,
      clientTooOld: () => {
        throw new Error('The service takes this client for too old');
      },
    };
  }
}

export const engine: Engine = {
  createClient: (random) => new Client(random),
  createDisk: (later, failureOf) => new MemoryBridge({ later, failureOf }),
  // The record is copied first, so that the entity is not built on the caller's own object.
  shownAs: (kind, record) => ({ ...makeEntity(kind as EntityKind, { ...record }).attributes }),
};
