import { onTestFinished, vi } from 'vitest';
import { updatePatches } from '../shared/derive/change';
import { boardPermissions, defaultPermissions, taskPermissions } from '../shared/derive/permissions';
import { createDesktopConf } from '../shared/desktop_conf';
import type { HostBridge } from '../shared/bridge/host_bridge';
import type { EntityKind } from '../shared/protocol/kinds';
import type { ClientMessageRecord, ServerMessageRecord } from '../shared/protocol/message';
import type { Capability } from '../shared/protocol/routes';
import { takeAbilities } from './base/abilities';
import { openLasting } from './base/cache/lasting';
import { configureDesktop } from './base/conf';
import type { SubView } from './base/halvoran/view';
import type { AnyEntity, ModelOf } from './collection/entities';
import { createSession } from './controller/test_session';
import type { User } from './model/user';
import './styles';
import { Service } from './sync/api/service';
import type { EntityManager } from './sync/entity_manager';
import { DocStore } from './sync/storage/doc_store';
import { LocalStore } from './sync/storage/local_store';
import { MemoryBridge } from './sync/storage/memory_bridge';
import { App } from './view/app/app';
import { parts as realParts } from './view/app/parts';

type Given<K extends EntityKind> = Partial<ModelOf<K>['attributes']>;
type BoardKind = 'PROJECT' | 'PAPER' | 'PROJECT_BOARD';
type Role = ModelOf<'PROJECT'>['attributes']['members'][number]['permissionGroup'];
type Told = Exclude<ServerMessageRecord, { type: 'SYNC_RESULTS' }>;

/** A call that waits for the test to answer it. */
export interface ServiceCall {
  method: string;
  url: URL;
  body: unknown;
  /** Status 0 stands for no connection. */
  answer(status: number, body?: unknown): void;
}

const serviceUrl = 'http://service.test';
const longAgo = '2024-05-01T00:00:00.000Z';

/** A signed-in page for one test of a screen: the real entity manager with its rules, undo and queue. The test plays the service. */
export class TestScreen {
  readonly user: User;
  /** Fills the window; views are shown in it. */
  readonly el = document.createElement('div');
  #position = 0;
  #sequenceNumber = 0;

  constructor(
    readonly entityManager: EntityManager<Service>,
    /** The calls to the service that have no answer yet, the oldest first. */
    readonly calls: readonly ServiceCall[],
    user: Given<'USER'>,
  ) {
    this.user = this.aUser('Ann', { defaultPermissions: defaultPermissions(), ...user });
    entityManager.user = this.user;
    entityManager.getOutboundMessageManager().setUser(this.user);
    this.el.style.cssText = 'position: fixed; inset: 0; display: grid; grid-template: 100% / 100%';
    document.body.append(this.el);
    onTestFinished(() => this.el.remove());
  }

  /** The messages that the edits so far have made. */
  get sent(): readonly ClientMessageRecord[] {
    return this.entityManager.getOutboundMessageManager().messageQueue;
  }

  /** Draws a view in the window until the test ends. */
  show<V extends SubView>(view: V): V {
    this.el.append(view.el);
    onTestFinished(() => view.remove());
    view.render();
    return view;
  }

  /** The whole shell, for what goes through it; `renderContent` shows a screen. */
  showShell(parts = realParts): App {
    const el = Object.assign(document.createElement('div'), { id: 'app-content' });
    return this.show(new App({ el, entityManager: this.entityManager, isOnline: true, parts }));
  }

  /** The oldest open call whose path has this in it, once it has been made. */
  call(partOfPath: string): Promise<ServiceCall> {
    return vi.waitUntil(() => this.calls.find(({ url }) => url.pathname.includes(partOfPath)));
  }

  // What was there before

  put<K extends EntityKind>(kind: K, given: Given<K>): ModelOf<K> {
    return this.#tell(kind, { createdAt: longAgo, ...given });
  }

  /** "Ben" has the id "ben". */
  aUser(fullname: string, given: Given<'USER'> = {}): User {
    const _id = fullname.toLowerCase();
    return this.put('USER', { _id, fullname, email: `${_id}@example.org`, ...given });
  }

  /** Loaded in full, with the rights of the person's role; `members` names the others. */
  aBoard<K extends BoardKind>(
    kind: K,
    given: Given<K> = {},
    { role = 'ADMIN', members: others = [] }: { role?: Role; members?: readonly User[] } = {},
  ): ModelOf<K> {
    const { user } = this;
    const members = [user, ...others].map(({ id }) => {
      const permissionGroup = id === user.id ? role : 'DEFAULT';
      return { _id: `member-${id}`, userId: id, permissionGroup, addedBy: user.id, addedAt: longAgo };
    });
    const createdBy = role === 'ADMIN' ? user.id : 'somebody-else';
    const record = { name: 'Garden', type: 'NORMAL', createdBy, members, createdAt: longAgo, ...given };
    const board = this.#tell(kind, { permissions: boardPermissions(kind, record, user.id), ...record });
    return Object.assign(board, { loaded: true });
  }

  /** Behind those that were made before. */
  aGroup(project: ModelOf<'PROJECT'>, given: Given<'GROUP'> = {}): ModelOf<'GROUP'> {
    return this.put('GROUP', { name: 'Shelves', projectId: project.id, listPosition: this.#nextPosition(), ...given });
  }

  aTask(given: Given<'TASK'> = {}): ModelOf<'TASK'> {
    const { id } = this.user;
    const record = { name: 'Buy wood', createdBy: id, projectListPosition: this.#nextPosition(), ...given };
    return this.put('TASK', { permissions: taskPermissions(given.assigned ?? [], id), ...record });
  }

  aMap(given: Given<'PAPER'> = {}, role: Role = 'ADMIN'): { paper: ModelOf<'PAPER'>; idea: ModelOf<'PAPER_ITEM'> } {
    const paper = this.aBoard('PAPER', given, { role });
    const item = { paperId: paper.id, text: paper.getName(), createdBy: this.user.id, relative: { x: 0, y: 0 } };
    return { paper, idea: this.put('PAPER_ITEM', { type: 'mainidea', ...item }) };
  }

  aBranch(parent: ModelOf<'PAPER_ITEM'>, text: string, given: Given<'PAPER_ITEM'> = {}): ModelOf<'PAPER_ITEM'> {
    const listPosition = this.#nextPosition();
    const place = { paperId: parent.get('paperId'), parentId: parent.id, listPosition, relative: { x: 200, y: 0 } };
    return this.put('PAPER_ITEM', { type: 'node', text, createdBy: this.user.id, ...place, ...given });
  }

  // What others do meanwhile

  /** Replaces attributes as a message of the service does; `{ deleted: true }` deletes. */
  changeElsewhere<M extends AnyEntity>(entity: M, changes: Partial<M['attributes']>): void {
    const patches = updatePatches(changes);
    const version = entity.attributes.version + 1;
    this.#apply('UPDATE_ENTITY', { type: entity.getEntityType(), id: entity.id, patches, version });
  }

  #tell<K extends EntityKind>(type: K, given: object): ModelOf<K> {
    const attributes = { _id: crypto.randomUUID(), version: 1, ...given };
    this.#apply('CREATE_ENTITY', { type, attributes, version: 1 });
    const entity = this.entityManager.getCollection(type).get(attributes._id) as ModelOf<K> | undefined;
    if (!entity) throw new Error(`The ${type} was not taken`);
    return entity;
  }

  #apply(type: Told['type'], data: object): void {
    const message = {
      _id: crypto.randomUUID(),
      type,
      timestamp: longAgo,
      sequenceNumber: ++this.#sequenceNumber,
      data,
    };
    this.entityManager.applyServerMessage(message as Told);
  }

  #nextPosition(): number {
    return (this.#position += 1000);
  }
}

export interface ScreenOptions {
  /** Of the signed-in person, Ann. */
  user?: Given<'USER'>;
  /** What the service can do; nothing when not given. */
  abilities?: Capability[];
}

/** To be called inside a test: all that it makes ends with that test. */
export async function startScreen({ user = {}, abilities = [] }: ScreenOptions = {}): Promise<TestScreen> {
  localStorage.clear();
  takeAbilities({ capabilities: abilities });
  // Of the bridge only the stores are at work.
  globalThis.hostBridge = Object.assign(new MemoryBridge(), { log() {}, updateBadge() {} }) as unknown as HostBridge;
  const desktopConf = createDesktopConf({ serviceUrl });
  configureDesktop(desktopConf, { platform: 'linux', assetPath: '' });
  const calls = holdCalls();
  const identity = { sourceName: 'linux-desktop', sourceVersion: '1.0.0', agent: 'tests', clientId: 'client-1' };
  const service = new Service({ ...identity, serviceConf: desktopConf.services, showAlert: () => undefined });
  await Promise.all([DocStore.setup(), openLasting(new LocalStore('LASTING'))]);
  await new Promise<void>((resolve) => service.setAuthToken('token', resolve));
  const { session } = createSession(service);
  await session.outboundMessageManager.setupDatabase();
  await session.entityManager.setupDatabases();
  onTestFinished(() => session.end());
  return new TestScreen(session.entityManager, calls, user);
}

/** Before a test begins to wait for what the screen shows: a busy machine is slow to bring new code to the browser. */
export const loadScreen = async (typeId: string): Promise<void> => {
  await realParts.contentTypes[typeId]?.screen.code?.load();
};

/** Messages are accepted without a result; every other call to the service waits. */
function holdCalls(): ServiceCall[] {
  const calls: ServiceCall[] = [];
  const realFetch = globalThis.fetch;
  globalThis.fetch = (input, init = {}) => {
    if (typeof input !== 'string' || !input.startsWith(serviceUrl)) return realFetch(input, init);
    const url = new URL(input);
    if (url.pathname.endsWith('/sync')) return Promise.resolve(new Response(null, { status: 204 }));
    return new Promise((resolve, reject) => {
      const answer = (status: number, body?: unknown): void => {
        if (calls.includes(call)) calls.splice(calls.indexOf(call), 1);
        if (status) resolve(new Response(body === undefined ? null : JSON.stringify(body), { status }));
        else reject(new TypeError('Failed to fetch'));
      };
      const body: unknown = typeof init.body === 'string' ? JSON.parse(init.body) : init.body;
      const call = { method: init.method ?? 'GET', url, body, answer };
      calls.push(call);
      init.signal?.addEventListener('abort', () => answer(0));
    });
  };
  onTestFinished(() => void (globalThis.fetch = realFetch));
  return calls;
}
