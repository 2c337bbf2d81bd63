import type { EntityKind } from '../../shared/protocol/kinds';
import type { ClientMessageRecord } from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import { createDesktopConf } from '../../shared/desktop_conf';
import { answerOf } from '../sync/api/test_running_service';
import { Service } from '../sync/api/service';
import type { RefusedEdit } from '../sync/entity_manager';
import { Message } from '../sync/message';
import { LocalStorage } from '../sync/storage/local_storage';
import { Session, type SessionWindow } from './session';

/** A signed-in run over the stores of the page's bridge, in a window that only counts its reloads. */
export function createSession(service: Service): {
  session: Session;
  reloads: () => number;
  /** How often the local data was copied aside. */
  copies: () => number;
  /** How often the person was told that some data can't be shown at present. */
  missing: () => number;
  refused: readonly RefusedEdit[];
} {
  let ended = 0;
  let copies = 0;
  let missing = 0;
  const refused: RefusedEdit[] = [];
  const window: SessionWindow = {
    updateSyncIndicator: () => undefined,
    contentOnScreen: () => ({}),
    reloadEnded: () => {
      ended++;
    },
    editsRefused: (edits) => void refused.push(...edits),
    setAside: () => Promise.resolve(Boolean(++copies)),
    unsentLost: () => undefined,
    recordsMissing: () => {
      missing++;
    },
    clientTooOld: () => undefined,
  };
  return {
    session: new Session({ service, storage: new LocalStorage(), window }),
    reloads: () => ended,
    copies: () => copies,
    missing: () => missing,
    refused,
  };
}

/** Another client of the same person, which keeps nothing. */
export class OtherClient {
  readonly #service: Service;

  constructor({ api, authToken }: Service) {
    const serviceUrl = api.getUrl().replace(/\/api$/, '');
    this.#service = new Service({
      serviceConf: createDesktopConf({ serviceUrl }).services,
      sourceName: 'linux-desktop',
      sourceVersion: '1.0.0',
      agent: 'tests',
      clientId: crypto.randomUUID(),
      showAlert: () => undefined,
    });
    // Only in memory: the store belongs to the client under test.
    Object.defineProperty(this.#service, 'authToken', { value: authToken });
  }

  async register(): Promise<void> {
    const { api } = this.#service;
    await answerOf(api.register.bind(api));
  }

  async create(type: EntityKind, given: object): Promise<string> {
    const [_id, createdAt] = [crypto.randomUUID(), new Date().toISOString()];
    const attributes = { _id, createdAt, version: 1, deleted: false, ...given };
    await this.#send(Message.BuildCreateEntityMessage(this.#service.getClientId(), type, attributes));
    return _id;
  }

  async update(type: EntityKind, id: string, patches: Patch[]): Promise<void> {
    await this.#send(Message.BuildUpdateEntityMessage(this.#service.getClientId(), type, id, patches));
  }

  async #send(message: ClientMessageRecord): Promise<void> {
    const { api } = this.#service;
    const { status } = await answerOf(api.sync.bind(api, { messages: [message], numberQueuedMessage: 1 }));
    if (status !== 204) throw new Error(`sync: ${status}`);
  }
}
