import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import type { Task } from '../model/task';
import { addAllCollections } from './entity_kinds';
import { EntityManager } from './entity_manager';
import { OutboundMessageManager } from './outbound_message_manager';
import { RandomService } from './test_random_service';
import type { ApiResult, Done, ServedApi } from './service_types';
import { LocalStorage } from './storage/local_storage';
import { LocalStore } from './storage/local_store';
import { MemoryBridge } from './storage/memory_bridge';

/** Numbers that are the same for the same seed. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed * 2_654_435_761 + 1;
  return (below) => {
    state = (Math.imul(state ^ (state >>> 15), 0x2c1b3c6d) + 0x9e3779b9) >>> 0;
    return ((state ^ (state >>> 13)) >>> 0) % below;
  };
}

/** The disk of one client, with what it knows of the stream of server messages. */
interface Disk {
  bridge: MemoryBridge;
  sequenceNumber: number;
  isTorn: boolean;
}

class Client {
  readonly outbound: OutboundMessageManager;
  readonly entityManager: EntityManager;
  readonly open: (() => void)[] = [];
  #taken: number;
  #isDead = false;

  constructor(
    readonly id: string,
    private readonly service: RandomService,
    readonly disk: Disk,
    private readonly random: (below: number) => number,
  ) {
    this.#taken = disk.sequenceNumber;
    const storeOf = (name: string): LocalStore => new LocalStore(name, () => disk.bridge);
    const api: ServedApi = {
      sync: (body, done) => this.#later(done, () => this.service.sync(id, structuredClone(body.messages))),
      getEntity: ({ entityId }, done) => {
        const held = this.service.held.get(entityId);
        const key = held?.type === 'GROUP' ? 'group' : 'task';
        const body = held && { [key]: structuredClone(held.record), sequenceNumber: this.service.lastNumber };
        done((body ? { status: 200, body } : { status: 404 }) as ApiResult<never>);
        return { abort: () => undefined };
      },
      getMessages: () => ({ abort: () => undefined }),
      getTasksByIds: () => ({ abort: () => undefined }),
      getBranchesOfTasks: () => ({ abort: () => undefined }),
      status: () => undefined,
    };
    this.outbound = new OutboundMessageManager({ api, storeOf: () => storeOf('OUTBOUND_MESSAGES') });
    this.entityManager = new EntityManager({
      service: { api, google: {}, auth: {}, evernote: {}, getClientId: () => id },
      storage: new LocalStorage(),
      outboundMessageManager: this.outbound,
      storeOf,
    });
    addAllCollections(this.entityManager);
    this.entityManager.getCollection('TASK').on('change:name', (task) => {
      const entity = this.entityManager.getCollection('GROUP').get(task.get('groupId'));
      const patches = new PatchBuilder().update('name', task.get('name')).getPatches();
      if (entity) this.entityManager.updateEntity({ entity, patches, sendToServer: false });
    });
  }

  async start(): Promise<void> {
    await this.outbound.setupDatabase();
    await this.entityManager.setupDatabases();
    this.outbound.setUser({ id: 'u1' });
    if (this.disk.isTorn || this.disk.sequenceNumber === 0) await this.#loadAll();
    else {
      await this.entityManager.loadEntitiesFromDatabase();
      this.entityManager.showQueuedMessages();
    }
    this.outbound.start();
  }

  /** What the program holds in memory is gone; the disk keeps what had reached it. */
  kill(isMidWrite: boolean): void {
    this.#isDead = true;
    this.outbound.destroy();
    this.disk.isTorn = isMidWrite;
  }

  async takeMessages(count: number): Promise<void> {
    for (const message of this.service.log.slice(this.#taken, this.#taken + count)) {
      await this.#take(structuredClone(message));
      if (this.#isDead) return;
      this.#taken = message.sequenceNumber;
    }
    await this.entityManager.whenWritten();
    if (!this.#isDead) this.disk.sequenceNumber = this.#taken;
  }

  async #take(message: ServerMessageRecord): Promise<void> {
    if (message.type === 'SYNC_RESULTS') {
      this.entityManager.finishMessages(message.data.results);
      return;
    }
    const outcome = this.entityManager.applyServerMessage(message);
    if (outcome.kind === 'gap') throw new Error(`Lost a version of ${outcome.id} at ${message.sequenceNumber}`);
    if (outcome.kind === 'missing' || outcome.kind === 'reload') {
      await this.entityManager.reloadEntity(outcome.type, outcome.id);
    }
  }

  async #loadAll(): Promise<void> {
    const results = this.service.log.filter((message) => message.type === 'SYNC_RESULTS');
    const held = structuredClone([...this.service.held.values()]).filter(({ record }) => record['deleted'] !== true);
    const recordsOf = (type: EntityKind): object[] =>
      held.filter((one) => one.type === type).map(({ record }) => record);
    this.#taken = this.service.lastNumber;
    await this.entityManager.emptyEntityDatabases();
    this.entityManager.updateEntities({ data: { tasks: recordsOf('TASK'), groups: recordsOf('GROUP') } });
    this.entityManager.showQueuedMessages();
    this.entityManager.finishMessages(results.flatMap(({ data }) => ('results' in data ? data.results : [])));
    this.outbound.sendUnansweredAgain();
    await this.entityManager.whenWritten();
    this.disk.isTorn = false;
    this.disk.sequenceNumber = this.#taken;
  }

  edit(): void {
    const { entityManager, random } = this;
    const tasks = entityManager.getCollection('TASK').models;
    const task = tasks[random(tasks.length || 1)];
    const pick = random(10);
    if (!task || pick === 0) {
      const _id = `${this.id}-${this.service.lastNumber}-${this.outbound.messageQueue.length}-${random(1e6)}`;
      entityManager.addEntity({ entityType: 'TASK', attributes: { _id, name: 'new', groupId: `g${random(2)}` } });
      return;
    }
    entityManager.updateEntity({ entity: task, patches: this.#randomPatches(task, pick) });
  }

  #randomPatches(task: Task, pick: number): ReturnType<PatchBuilder['getPatches']> {
    const { random } = this;
    const patches = new PatchBuilder();
    const subtask = { _id: `x${random(6)}`, name: `${random(100)}` };
    if (pick === 1) patches.update('deleted', true);
    else if (pick < 5) patches.update('name', `${this.id} ${random(1000)}`);
    else if (pick === 5) patches.add('tags', `tag${random(4)}`);
    else if (pick === 6) patches.removeByValue('tags', `tag${random(4)}`);
    else if (pick === 7 && !JSON.stringify(task.attributes).includes(subtask._id)) {
      const made = {
        addedBy: this.id,
        addedAt: '2026-01-01T00:00:00.000Z',
        status: 'NOT_STARTED',
        listPosition: 1,
      } as const;
      patches.add('subtasks', { ...subtask, ...made });
    } else if (pick === 8) patches.removeByObject('subtasks', { _id: subtask._id });
    else
      patches
        .updateByObject('subtasks', { _id: subtask._id }, 'name', subtask.name)
        .update('completedBy', subtask.name);
    return patches.getPatches();
  }

  /** A request is lost, or its answer is, or neither. */
  #later(done: Done, arrive: () => void): { abort: () => void } {
    let isOpen = true;
    const finish = (status: number): void => {
      if (isOpen) done({ status });
      isOpen = false;
    };
    this.open.push(() => {
      const fate = this.random(6);
      if (fate > 0) arrive();
      finish(fate > 1 ? 204 : 0);
    });
    return { abort: () => finish(0) };
  }
}

async function play(seed: number, steps: number): Promise<void> {
  const random = randomFrom(seed);
  const service = new RandomService(({ _id }) => _id.charCodeAt(0) % 11 === 0);
  for (const _id of ['g0', 'g1']) service.held.set(_id, { type: 'GROUP', record: { _id, version: 1, name: '' } });
  const newDisk = (): Disk => ({ bridge: new MemoryBridge(), sequenceNumber: 0, isTorn: false });
  const disks = [newDisk(), newDisk()];
  const clients: Client[] = [];
  const startClient = async (index: number): Promise<void> => {
    const disk = disks[index];
    if (!disk) return;
    const client = new Client(`c${index}`, service, disk, random);
    clients[index] = client;
    await client.start();
  };
  await startClient(0);
  await startClient(1);

  const requests: (() => void)[] = [];
  const collect = (): void => {
    for (const { open } of clients) requests.push(...open.splice(0));
  };
  for (let step = 0; step < steps; step++) {
    const index = random(2);
    const client = clients[index];
    if (!client) continue;
    const pick = random(12);
    if (pick < 6) client.edit();
    else if (pick < 9) await client.takeMessages(random(6));
    else if (pick < 11) {
      collect();
      requests.splice(random(requests.length || 1), 1)[0]?.();
      await vi.advanceTimersByTimeAsync(random(5000));
    } else if (random(4) === 0) {
      const isMidWrite = random(2) === 0;
      if (!isMidWrite) await client.entityManager.whenWritten();
      client.kill(isMidWrite);
      await startClient(index);
    }
  }

  for (let round = 0; round < 100; round++) {
    collect();
    for (const request of requests.splice(0)) request();
    await vi.advanceTimersByTimeAsync(61_000);
    for (const client of clients) await client.takeMessages(Infinity);
  }
  const truth = [...service.held.values()]
    .filter(({ record }) => record['deleted'] !== true)
    .map(({ record }) => record);
  for (const client of clients) {
    const held = (['GROUP', 'TASK'] as const).flatMap((kind) =>
      client.entityManager.getCollection(kind).models.map(({ attributes }) => ({ ...attributes })),
    );
    expect(client.outbound.messageQueue).toEqual([]);
    expect(essence(held)).toEqual(essence(truth));
    const tasks = client.disk.bridge.documents('TASK').map((stored) => Object.assign(taskDefaults(), stored));
    expect(essence([...client.disk.bridge.documents('GROUP'), ...tasks])).toEqual(essence(truth));
    client.outbound.destroy();
  }
}

const essence = (records: readonly object[]): unknown[] =>
  records
    .map((record) => {
      const {
        _id,
        version,
        name,
        tags = [],
        subtasks = [],
        completedBy = null,
      }: Record<string, unknown> = { ...record };
      return { _id, version, name, tags, subtasks, completedBy };
    })
    .toSorted((a, b) => (String(a._id) < String(b._id) ? -1 : 1));

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.useFakeTimers();
  // The marks of writes are one for a page; here they are of no account.
  const marks = new MemoryBridge();
  marks.databases.set('STORE', new Map());
  globalThis.hostBridge = marks as unknown as HostBridge;
});
afterEach(() => {
  vi.useRealTimers();
});

declare const process: { env: Record<string, string | undefined> };

it('ends with the same entities everywhere, whatever is lost, late, refused, doubled or killed', async () => {
  const first = Number(process.env['SEED'] ?? 1);
  for (let seed = first; seed < first + Number(process.env['RUNS'] ?? 60); seed++) {
    await expect(play(seed, 80), `run ${seed}`).resolves.toBeUndefined();
  }
}, 600_000);
