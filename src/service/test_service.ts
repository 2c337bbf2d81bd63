/*
 * Runs the service inside the test's own process and talks to it by HTTP, as a client would.
 * `startTestService` joins core, storage and server and hands out what a test may watch or move,
 * such as the log lines and the clock. `signUp` returns a client that has its token, its place in
 * the log and its user id. That client sends its changes through `sync` and learns from `news` how
 * they fared, so `number` moves on with each change whose result is waited for.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { taskDefaults } from '../shared/protocol/fields/task';
import { projectDefaults } from '../shared/protocol/fields/project';
import type { EntityKind } from '../shared/protocol/kinds';
import type { ClientMessageData, ClientMessageType, ServerMessageRecord } from '../shared/protocol/message';
import type { Patch } from '../shared/protocol/patch';
import { Core } from './core/core';
import type { BoardKind } from './core/entity';
import { MemoryStorage } from './core/test_memory_storage';
import type { Storage } from './core/storage';
import { createService, type Service } from './http/server';

/** A running service and people who use it, for tests and measurements. */
export interface TestService {
  core: Core;
  service: Service;
  url: string;
  /** The folder of uploaded files. */
  uploads: string;
  logged: string[];
  /** How far the service's clock is ahead. */
  clock: { aheadMs: number };
  signUp(name: string): Promise<TestClient>;
  close(): void;
}

export type Json = Record<string, unknown>;
export interface Reply {
  status: number;
  body: Json;
}

/** How long this process has worked, which holds both sides. A busy machine keeps both waiting, and that is no fault of theirs. */
export function workedMs(): number {
  // The usage comes in microseconds: 1,200,000 for the user and 300,000 for the system make 1500
  // ms.
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}

export const origin = 'http://halvoran.localhost';
export const address = 'https://boards.example.org';

export async function startTestService(
  storage: Storage = new MemoryStorage(),
  signupSteps: string[] = [],
  browser?: string,
  /** How long a batch takes would depend on the machine: it is applied in one piece. */
  shareMs = Infinity,
): Promise<TestService> {
  const logged: string[] = [];
  // A folder of its own for each service, so that several can run side by side; `close` removes
  // it.
  const uploads = mkdtempSync(join(tmpdir(), 'uploads-'));
  // One object, shared by `now` and the caller: adding to `aheadMs` moves the core's time at once.
  // The timestamps that TestClient puts on messages come from the real clock and don't move with
  // it.
  const clock = { aheadMs: 0 };
  const core = new Core(storage, {
    now: () => new Date(Date.now() + clock.aheadMs).toISOString(),
    newId: () => randomUUID(),
    report: (text, error) => logged.push(`${text} ${error instanceof Error ? (error.stack ?? '') : ''}`),
  });
  const settings = { origin, address, signupSteps, uploads, browser };
  const service = createService({
    core,
    settings,
    log: (line) => logged.push(line),
    writeClientLog: () => undefined,
    shareMs,
  });
  // Port 0 lets the system pick a free port, which can be read once the server listens.
  await new Promise<void>((resolve) => service.server.listen(0, '127.0.0.1', resolve));
  const { port } = service.server.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}`;
  return {
    core,
    service,
    url,
    uploads,
    logged,
    clock,
    // The order matters: the token has to be there before `register` and `init`, which send it
    // along. The address is made from the name, and `invite` builds it in the same way, so the
    // name is enough to find the person again.
    signUp: async (name) => {
      const credentials = { email: `${name}@example.org`, password: 'correct horse' };
      const client = new TestClient(url);
      const { status, body } = await client.post('/auth/signup', { fullname: name, ...credentials });
      if (status !== 200) throw new Error(`signup: ${status} ${JSON.stringify(body)}`);
      client.token = String(body['authToken']);
      await client.register();
      client.userId = String(((await client.init())['user'] as Json)['_id']);
      return client;
    },
    close: () => {
      service.close();
      rmSync(uploads, { recursive: true, force: true });
    },
  };
}

/** One client of one person, which keeps nothing but where it stands in the log. */
export class TestClient {
  token = '';
  userId = '';
  channelId = '';
  /**
   * Sequence number of the last message read; `news` starts one after it.
   */
  number = 0;
  clientId: string = randomUUID();
  readonly url: string;

  constructor(url: string) {
    this.url = url;
  }

  /**
   * Takes the place in the log from the answer, so `news` brings what follows that number.
   */
  async register(): Promise<void> {
    const { body } = await this.post('/api/v2/register', {});
    this.channelId = String(body['channelId']);
    this.number = Number(body['sequenceNumber']);
  }

  /** A second window of the same person. */
  async another(): Promise<TestClient> {
    // Shares the token and the user, but has its own client id, channel and place in the log, so
    // reading here takes no news from the first window.
    const client = new TestClient(this.url);
    client.token = this.token;
    client.userId = this.userId;
    await client.register();
    return client;
  }

  async get(path: string): Promise<Reply> {
    return this.#request(path, { method: 'GET' });
  }

  async post(path: string, body: unknown): Promise<Reply> {
    return this.#request(path, { method: 'POST', body: JSON.stringify(body) });
  }

  /**
   * Leaves the status to the caller and turns an empty body into {}; a body that isn't JSON
   * throws.
   */
  async #request(path: string, init: RequestInit): Promise<Reply> {
    const headers = { 'X-Client-Id': this.clientId, ...(this.token && { 'X-Auth-Token': this.token }) };
    const response = await fetch(this.url + path, { ...init, headers });
    const text = await response.text();
    return { status: response.status, body: text ? (JSON.parse(text) as Json) : {} };
  }

  async init(request: Json = {}): Promise<Json> {
    return (await this.post('/api/v2/init', request)).body;
  }

  async entity(word: string, id: string): Promise<Reply> {
    return this.get(`/api/v2/${word}/${id}`);
  }

  message<T extends ClientMessageType>(type: T, data: ClientMessageData[T]): Json {
    return { _id: randomUUID(), type, timestamp: new Date().toISOString(), clientId: this.clientId, data };
  }

  /**
   * Answers the status of the whole batch. How each message fared comes later, as SYNC_RESULTS
   * among the news.
   */
  async sync(...messages: Json[]): Promise<number> {
    return (await this.post('/api/v2/sync', { messages, numberQueuedMessage: messages.length })).status;
  }

  /** Sends one message and answers its result. */
  async send<T extends ClientMessageType>(type: T, data: ClientMessageData[T]): Promise<Json> {
    const message = this.message(type, data);
    const status = await this.sync(message);
    if (status !== 204) throw new Error(`sync: ${status}`);
    // Reads all news to find the result, and so uses up whatever else had come. A test that wants
    // to see those messages has to read them with another client, or send with `sync`.
    const results = (await this.news()).flatMap((news) => (news.type === 'SYNC_RESULTS' ? news.data.results : []));
    const result = results.find(({ messageId }) => messageId === message['_id']);
    if (!result) throw new Error('no result');
    // A refusal is returned and not thrown: callers look at the `status` in it.
    return { ...result };
  }

  async create(type: EntityKind, attributes: Json): Promise<string> {
    const common = {
      version: 1,
      createdAt: new Date().toISOString(),
      deleted: false,
      deletedBy: null,
      deletedAt: null,
    };
    // An id among the attributes is kept, so that tests can choose ids and name them again later.
    const _id = typeof attributes['_id'] === 'string' ? attributes['_id'] : randomUUID();
    const result = await this.send('CREATE_ENTITY', {
      type,
      attributes: { ...common, ...attributes, _id },
      version: 1,
    });
    if (result['status'] !== 200) throw new Error(`create ${type}: ${JSON.stringify(result)}`);
    return _id;
  }

  createBoard = (name: string): Promise<string> => this.create('PROJECT', { ...projectDefaults(), name });
  /**
   * The given attributes come last and so win over the defaults, here as in `createBranch`.
   */
  createTask = (attributes: Json): Promise<string> =>
    this.create('TASK', { ...taskDefaults(), projectListPosition: 0, urgencyListPosition: 0, ...attributes });

  createMap = (name: string): Promise<string> => this.create('PAPER', { name, visibility: 'PRIVATE' });
  createBranch = (attributes: Json): Promise<string> =>
    this.create('PAPER_ITEM', { type: 'node', text: 'Branch', importance: 1, ...attributes });

  /** Makes somebody a member of the board, by their address. */
  async invite(kind: BoardKind, id: string, name: string, permissionGroup = 'DEFAULT'): Promise<void> {
    const members = [{ _id: randomUUID(), email: `${name}@example.org`, permissionGroup }];
    const result = await (kind === 'PROJECT'
      ? this.send('ADD_PROJECT_MEMBERS', { projectId: id, members })
      : kind === 'PAPER'
        ? this.send('ADD_PAPER_MEMBERS', { paperId: id, members })
        : this.send('ADD_PROJECT_BOARD_MEMBERS', { projectBoardId: id, members }));
    if (result['status'] !== 200) throw new Error(`invite: ${JSON.stringify(result)}`);
  }

  /**
   * Unlike `create` and `invite`, this doesn't throw when the change is refused; the result tells
   * it.
   */
  update(type: EntityKind, id: string, ...patches: Patch[]): Promise<Json> {
    return this.send('UPDATE_ENTITY', { type, id, patches });
  }

  /** The server messages that came since the last call. */
  async news(): Promise<ServerMessageRecord[]> {
    // `start` is inclusive: after message 7, the next call asks from 8.
    const { status, body } = await this.get(`/api/v2/messages?start=${this.number + 1}`);
    if (status !== 200) throw new Error(`messages: ${status}`);
    const messages = body['messages'] as ServerMessageRecord[];
    // Without messages the number stays. It has to move before the next page is asked for, or the
    // same page would be requested again.
    this.number = messages.at(-1)?.sequenceNumber ?? this.number;
    return body['more'] ? [...messages, ...(await this.news())] : messages;
  }
}

// What any client may send, right or wrong: no type holds it.
export const set = (attribute: string, value: unknown): Patch => ({ op: 'UPDATE', path: `/${attribute}`, value });
/**
 * The last part of the path names the extra property `_p0`, which holds how to add: by pushing,
 * and with `matchObject` if one is given.
 */
export const add = (attribute: string, value: unknown, matchObject?: Json): Patch => ({
  op: 'ADD',
  path: `/${attribute}/_p0`,
  value,
  _p0: { push: true, ...(matchObject && { matchObject }) },
});
/**
 * Anything but an array becomes an empty list, so a missing attribute can be walked through like
 * any other.
 */
export const list = (value: unknown): Json[] => (Array.isArray(value) ? (value as Json[]) : []);
