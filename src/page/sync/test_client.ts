import type { HostBridge } from '../../shared/bridge/host_bridge';
import type { SyncRequest } from '../../shared/protocol/routes';
import { addAllCollections } from './entity_kinds';
import { EntityManager } from './entity_manager';
import { OutboundMessageManager } from './outbound_message_manager';
import type { ApiResult, Done, ServedApi, SyncService } from './service_types';
import { DocStore } from './storage/doc_store';
import { LocalStorage } from './storage/local_storage';
import type { MemoryBridge } from './storage/memory_bridge';

/** A service client whose answers a test gives by hand. */
export class FakeApi implements ServedApi {
  readonly posted: { body: SyncRequest; done: Done }[] = [];
  readonly asked: { path: string; done: Done<never> }[] = [];

  sync(body: SyncRequest, done: Done): { abort: () => void } {
    this.posted.push({ body, done });
    return { abort: () => done({ status: 0, textStatus: 'abort', aborted: true }) };
  }

  status(done: Done<{ status: string }>): void {
    done({ status: 200, body: { status: 'AVAILABLE' } });
  }

  getMessages({ start, end }: { start: number; end?: number }, done: Done<never>): { abort: () => void } {
    return this.#ask(`messages/${start}-${end ?? ''}`, done);
  }

  getEntity(
    { entityType, entityId }: { entityType: string; entityId: string },
    done: Done<never>,
  ): { abort: () => void } {
    return this.#ask(`${entityType}/${entityId}`, done);
  }

  getTasksByIds(ids: string[], done: Done<never>): { abort: () => void } {
    return this.#ask(`tasks/${ids.join()}`, done);
  }

  getBranchesOfTasks(ids: string[], done: Done<never>): { abort: () => void } {
    return this.#ask(`branches/${ids.join()}`, done);
  }

  /** Answers the oldest open question. */
  answer(result: ApiResult<Record<string, unknown>>): void {
    this.asked.shift()?.done(result as ApiResult<never>);
  }

  #ask(path: string, done: Done<never>): { abort: () => void } {
    this.asked.push({ path, done });
    return { abort: () => done({ status: 0, textStatus: 'abort', aborted: true }) };
  }
}

export interface TestClient {
  api: FakeApi;
  outbound: OutboundMessageManager;
  entityManager: EntityManager;
}

/** One signed-in client over the stores of `bridge`, which a later client can start from again. */
export async function startTestClient(bridge: MemoryBridge, userId = 'u1'): Promise<TestClient> {
  // Tests use only the part of the bridge that reaches the stores.
  globalThis.hostBridge = bridge as unknown as HostBridge;
  const api = new FakeApi();
  const service: SyncService = { api, google: {}, auth: {}, evernote: {}, getClientId: () => 'client-1' };
  const outbound = new OutboundMessageManager({ api });
  const entityManager = new EntityManager({ service, storage: new LocalStorage(), outboundMessageManager: outbound });
  addAllCollections(entityManager);
  await DocStore.setup();
  await outbound.setupDatabase();
  await entityManager.setupDatabases();
  outbound.setUser({ id: userId });
  return { api, outbound, entityManager };
}
