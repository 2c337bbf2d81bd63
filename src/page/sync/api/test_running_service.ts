import type { HostBridge } from '../../../shared/bridge/host_bridge';
import { createDesktopConf } from '../../../shared/desktop_conf';
import { conf } from '../../base/conf';
import type { ApiResult, Done } from '../service_types';
import { DocStore } from '../storage/doc_store';
import { MemoryBridge } from '../storage/memory_bridge';
import { Service } from './service';

interface TestService {
  url: string;
  close(): void;
}

export const credentials = { email: 'ann@example.org', password: 'correct horse' };

/** For tests: the local service on a port of its own, and access to it over local stores in memory. */
export async function startRunningService(): Promise<{ service: Service; close: () => void }> {
  // The service is a program of its own: named at run time, it stays out of the page's types.
  const path = '../../../service/test_service';
  const { startTestService } = (await import(/* @vite-ignore */ path)) as {
    startTestService: () => Promise<TestService>;
  };
  const running = await startTestService();
  globalThis.hostBridge = new MemoryBridge() as unknown as HostBridge;
  conf.supportOffline = true;
  await DocStore.setup();
  const service = new Service({
    serviceConf: createDesktopConf({ serviceUrl: running.url }).services,
    sourceName: 'linux-desktop',
    sourceVersion: '1.0.0',
    agent: 'tests',
    clientId: crypto.randomUUID(),
    showAlert: () => undefined,
  });
  const close = (): void => {
    running.close();
    conf.supportOffline = false;
  };
  return { service, close };
}

export async function signUp(service: Service): Promise<void> {
  const request = { fullname: 'Ann', ...credentials };
  const { body } = await answerOf<{ authToken: string }>((done) => service.auth.signup(request, done));
  await new Promise<void>((resolve) => service.setAuthToken(body?.authToken ?? null, resolve));
}

export const answerOf = <Body>(call: (done: Done<Body>) => unknown): Promise<ApiResult<Body>> =>
  new Promise((resolve) => call(resolve));
