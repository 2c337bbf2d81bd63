/*
 * Sign-outs are tried here at awkward moments: during a start, under an open question, and with a
 * copy that fails. Each test gets a new controller on a real Service, LocalStorage and DocStore
 * over a bridge in memory, with a token already set; only registering is answered by a mock. A
 * test sets off the start or the sign-out without awaiting it, changes something meanwhile, and
 * then looks at what is left.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { createDesktopConf } from '../../shared/desktop_conf';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import type { API } from '../sync/api/api';
import { Service } from '../sync/api/service';
import { DocStore } from '../sync/storage/doc_store';
import { LocalStorage } from '../sync/storage/local_storage';
import { MemoryBridge } from '../sync/storage/memory_bridge';
import { Controller } from './controller';

let controller: Controller;
let registerStatus: number;
/**
 * Answers in a microtask, so the caller holds its handle before the callback runs. The status is
 * read only then, which lets a test change it late.
 */
const register = vi.fn<API['register']>((done) => {
  queueMicrotask(() => done?.({ status: registerStatus }));
  return { abort: () => undefined };
});

beforeEach(async () => {
  registerStatus = 0;
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  const bridge = Object.assign(new MemoryBridge(), { updateBadge: () => undefined });
  vi.stubGlobal('hostBridge', bridge as unknown as HostBridge);
  Object.assign(conf, { supportOffline: true, localAuth: true });
  document.body.innerHTML = '<div id="splash"></div><div id="app"></div>';
  await DocStore.setup();
  const storage = new LocalStorage();
  const service = new Service({
    serviceConf: createDesktopConf({ serviceUrl: 'http://127.0.0.1:9' }).services,
    sourceName: 'linux-desktop',
    sourceVersion: '1.0.0',
    agent: 'tests',
    clientId: crypto.randomUUID(),
    storage,
    showAlert: () => undefined,
  });
  // The controller is made only after the token has been taken over, so each test begins signed
  // in.
  await new Promise<void>((resolve) => service.setAuthToken('token', resolve));
  vi.spyOn(service.api, 'register').mockImplementation(register);
  controller = new Controller({ service, authUrl: 'http://127.0.0.1:9', storage });
});
afterEach(() => {
  controller.reset();
  document.body.replaceChildren();
  vi.unstubAllGlobals();
  // The register mock is shared by the whole module: its calls must be forgotten, or a test would
  // count those of the one before.
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

const signOut = (): Promise<void> => controller.logout({ force: true, logoutAtServer: false });
/** Time in which a start that went on would show. */
async function expectOnlySignIn(): Promise<void> {
  await vi.waitFor(() => expect(document.querySelector('#auth')).not.toBeNull());
  await new Promise((resolve) => setTimeout(resolve, 100));
  // A start shows the splash and sets the session before its first wait, so one that still hangs
  // there would be noticed.
  expect(document.querySelector<HTMLElement>('#splash')?.hidden).toBe(true);
  expect(controller.session).toBeUndefined();
}

it('gives up a start that waits for local writes when the person is signed out', async () => {
  DocStore.setDbUpdateInProgress();
  void controller.showApp();
  // Not awaited yet: the start and the sign-out must both be under way when the writes are
  // reported as ended.
  const left = signOut();
  DocStore.unsetDbUpdateInProgress();
  await left;
  await expectOnlySignIn();
  expect(register).not.toHaveBeenCalled();
});

it('does not start again from a question that is older than the sign-out', async () => {
  await DocStore.set('channelId', 'c1');
  await DocStore.set('sequenceNumber', 1);
  // The mock never calls back, so the question stays open until the test answers it.
  const ask = vi.spyOn(Alert, 'custom').mockReturnValue(undefined);
  void controller.showApp();
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  await signOut();
  registerStatus = 401;
  // The second argument is the callback of the question, and true means "Try again".
  ask.mock.lastCall?.[1]?.(true);
  await expectOnlySignIn();
});

it('empties nothing here before a copy was made, should that fail at first', async () => {
  // The first call fails and later ones succeed, so the sign-out can end only by a second try.
  const storeCopyAside = vi
    .fn<HostBridge['storeCopyAside']>((done) => done(null, 'copy'))
    .mockImplementationOnce((done) => done(new Error('The disk is full')));
  Object.assign(hostBridge, { storeCopyAside });
  const tell = vi.spyOn(Alert, 'custom').mockReturnValue(undefined);
  const left = controller.logout({ force: true, logoutAtServer: false, keepsCopy: true });
  await vi.waitFor(() => expect(tell).toHaveBeenCalled());
  // While the failure is being told, the token must still be in the store.
  expect(await DocStore.get('authToken')).toMatchObject({ token: 'token' });
  tell.mock.lastCall?.[1]?.(true);
  await left;
  expect(storeCopyAside).toHaveBeenCalledTimes(2);
});
