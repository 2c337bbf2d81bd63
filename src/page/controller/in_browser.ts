import { version } from '../../../package.json';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { createDesktopConf, fileWorkerPath, localServiceOrigin } from '../../shared/desktop_conf';
import { isRecord } from '../../shared/json';
import { rendererTokenName } from '../../shared/protocol/renderer';
import { routes } from '../../shared/protocol/routes';
import { findContent } from '../base/router/routes';
import { nextTurn } from '../sync/slices';
import { DocStore } from '../sync/storage/doc_store';
import { MemoryBridge } from '../sync/storage/memory_bridge';
import { keepGuestToken, readGuestToken } from './guest_token';

/*
 * The page in an ordinary browser, to which the service has handed it. No main process stands behind it: the stores lie in
 * memory, and the rest of the page runs as in the program's window.
 */

const longestWorkerWaitMs = 3000;

export function standInForHost(): void {
  // Taken now: the page leads `open` to the bridge.
  const open = window.open.bind(window);
  const stores = new MemoryBridge();
  const { storeLoad, storeRead, storeFind, storeFindOne, storeUpdate, storeInsert, storeRemove } = stores;
  const nothing = (): void => undefined;
  const bridge: HostBridge = {
    storeLoad,
    storeRead,
    storeFind,
    storeFindOne,
    storeUpdate,
    storeInsert,
    storeRemove,
    // They end with the tab.
    storeCopyAside: (done) => done(null, ''),
    protectText: (text, done) => done(null, text),
    unprotectText: (text, done) => done(null, text),
    getAppVersion: () => version,
    getOsData: () => ({ platform: 'web', assetPath: '' }),
    getLocale: () => 'en',
    getLocalesData: () => ({}),
    getLanguages: () => [{ locale: 'en', label: 'English' }],
    getSkipUserLanguageCheck: () => true,
    openExternalUrl: (url) => {
      const isOwn = url.startsWith(`${localServiceOrigin}/`);
      open(isOwn ? location.origin + url.slice(localServiceOrigin.length) : url, '_blank', 'noopener');
    },
    doSocialAuthentication: (_request, done) => done(),
    showWindow: () => window.focus(),
    log: nothing,
    keepWindow: nothing,
    toggleDevTools: nothing,
    updateBadge: nothing,
    setLocale: nothing,
    showJitsiMeetingWindow: nothing,
    closeJitsiMeetingWindow: nothing,
    handleDeepLink: nothing,
    handleJitsiMeetingWindowClosed: nothing,
    handleServiceUpgrade: nothing,
  };
  globalThis.hostBridge = bridge;
  globalThis.desktopConf = createDesktopConf({ serviceUrl: location.origin });
  fillGaps();
}

/** Safari lacks these. */
function fillGaps(): void {
  const standIns = {
    // The page draws and answers in between.
    requestIdleCallback: (run: IdleRequestCallback) =>
      setTimeout(() => {
        const end = performance.now() + 50;
        run({ didTimeout: false, timeRemaining: () => Math.max(0, end - performance.now()) });
      }, 20),
    cancelIdleCallback: clearTimeout,
    scheduler: { postTask: (run: () => void) => nextTurn().then(run) },
  };
  for (const [name, standIn] of Object.entries(standIns)) {
    if (!(name in globalThis)) Reflect.set(globalThis, name, standIn);
  }
}

/**
 * Signs in as a guest where the address names a board or something on one, or as the service's renderer.
 * Answers false when the board is not public.
 */
export async function enterByAddress(): Promise<boolean> {
  const rendererToken: unknown = Reflect.get(globalThis, rendererTokenName);
  if (typeof rendererToken === 'string') return signIn(rendererToken);
  const entityId = findLinked();
  const [authToken] = await Promise.all([entityId && visit(entityId), reachFiles()]);
  if (!authToken) return !entityId;
  keepGuestToken(authToken);
  return signIn(authToken);
}

async function signIn(authToken: string): Promise<true> {
  await DocStore.setup();
  await DocStore.set('authToken', { token: authToken });
  return true;
}

/** A guest who has left for the sign-up comes back to the board as they came to it first. Set before the router listens. */
export function reopenLinks(isSignedIn: () => boolean): void {
  addEventListener('popstate', (event) => {
    if (isSignedIn() || !findLinked()) return;
    event.stopImmediatePropagation();
    location.reload();
  });
}

/** What the address leads to, when it is a board or something on one. */
function findLinked(): string | undefined {
  const { options = {} } = findContent(location.pathname.slice(1)) ?? {};
  return linkedIds.map((name) => options[name]).find(Boolean);
}

const linkedIds = ['projectId', 'paperId', 'projectBoardId', 'taskId', 'paperItemId', 'projectBoardItemId'] as const;

async function visit(entityId: string): Promise<string | undefined> {
  const response = await fetch(desktopConf.services.auth.url + routes.visitPublicBoard.path, {
    method: 'POST',
    headers: { 'X-Auth-Token': readGuestToken() ?? '' },
    body: JSON.stringify({ entityId }),
  });
  if (response.status === 404 || response.status === 422) return undefined;
  const body: unknown = await response.json();
  if (isRecord(body) && typeof body['authToken'] === 'string') return body['authToken'];
  throw new Error(`The visit was answered with ${response.status}`);
}

/** A browser that runs no such worker shows the board without its uploaded pictures. */
async function reachFiles(): Promise<void> {
  const workers = navigator.serviceWorker as ServiceWorkerContainer | undefined;
  if (!workers || workers.controller) return;
  await new Promise((resolve) => {
    setTimeout(resolve, longestWorkerWaitMs);
    workers.addEventListener('controllerchange', resolve);
    // After a forced reload the worker is there, but has to be asked to take the page.
    workers.register(fileWorkerPath).then(({ active }) => active?.postMessage('claim', []), resolve);
  });
}
