import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostBridge } from '../../../shared/bridge/host_bridge';
import { createDesktopConf } from '../../../shared/desktop_conf';
import { projectDefaults } from '../../../shared/protocol/fields/project';
import { conf } from '../../base/conf';
import type { ApiResult, Done } from '../service_types';
import { DocStore } from '../storage/doc_store';
import { MemoryBridge } from '../storage/memory_bridge';
import { Service } from './service';

interface TestService {
  url: string;
  close(): void;
}

/** The service is a program of its own: named at run time, it stays out of the page's types. */
async function startTestService(): Promise<TestService> {
  const path = '../../../service/test_service';
  const module = (await import(path)) as { startTestService(): Promise<TestService> };
  return module.startTestService();
}

const answerOf = <Body>(call: (done: Done<Body>) => unknown): Promise<ApiResult<Body>> =>
  new Promise((resolve) => call(resolve));

let running: TestService;
let service: Service;

beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  globalThis.hostBridge = new MemoryBridge() as unknown as HostBridge;
  conf.supportOffline = true;
  await DocStore.setup();
  running = await startTestService();
  service = new Service({
    serviceConf: createDesktopConf({ serviceUrl: running.url }).services,
    sourceName: 'linux-desktop',
    sourceVersion: '1.0.0',
    agent: 'tests',
    clientId: crypto.randomUUID(),
    showAlert: () => undefined,
  });
});

afterEach(() => {
  running.close();
  conf.supportOffline = false;
  vi.restoreAllMocks();
});

const credentials = { email: 'ann@example.org', password: 'correct horse' };

async function signIn(): Promise<void> {
  const { body } = await answerOf(service.auth.signup.bind(service.auth, { fullname: 'Ann', ...credentials }));
  await new Promise<void>((resolve) => service.setAuthToken(body?.authToken ?? null, resolve));
}

it('signs up, registers, loads, sends a change and reads it back', async () => {
  await signIn();
  const { api } = service;
  const registered = await answerOf(api.register.bind(api));
  expect(registered.body?.channelId).toEqual(expect.any(String));
  const initial = await answerOf(api.init.bind(api, {}));
  expect(initial.body?.user?.email).toBe(credentials.email);

  const id = crypto.randomUUID();
  const attributes = { _id: id, ...projectDefaults(), name: 'Garden' };
  const message = {
    _id: crypto.randomUUID(),
    type: 'CREATE_ENTITY' as const,
    timestamp: new Date().toISOString(),
    clientId: service.getClientId(),
    data: { type: 'PROJECT' as const, attributes, version: 1 },
  };
  expect(await answerOf(api.sync.bind(api, { messages: [message], numberQueuedMessage: 1 }))).toMatchObject({
    status: 204,
  });
  const start = (registered.body?.sequenceNumber ?? 0) + 1;
  const { body } = await answerOf(api.getMessages.bind(api, { start }));
  expect(body?.messages?.map(({ type }) => type)).toContain('SYNC_RESULTS');
  const board = await answerOf(api.getEntity.bind(api, { entityType: 'PROJECT', entityId: id }));
  expect(board.body?.project?.name).toBe('Garden');
});

it('keeps the token for the next start, until the person signs out', async () => {
  await signIn();
  expect(await DocStore.get('authToken')).toBe(service.authToken);
  expect(await answerOf(service.auth.logout.bind(service.auth))).toMatchObject({ status: 204 });
  expect(await answerOf(service.api.getPulse.bind(service.api))).toMatchObject({ status: 401 });
  await new Promise<void>((resolve) => service.setAuthToken(null, resolve));
  expect([service.isAuthenticated(), await DocStore.get('authToken')]).toEqual([false, null]);
});

it('tells a wrong password by its code', async () => {
  await signIn();
  const request = { ...credentials, password: 'wrong' };
  const { status, body } = await answerOf(service.auth.login.bind(service.auth, request));
  expect([status, body?.error?.code]).toEqual([422, 'AUTHENTICATION_FAILED']);
});
