/*
 * Runs the bridge script against a real PageChannels, over a real HTTP server and real WebSockets;
 * only the page's global scope is a plain object. Each test has its own server and channels, and
 * tests that open a page register their handlers before they do. Client sockets are collected in
 * `sockets`, so a test can cut one and the cleanup can end them all. A completed request often
 * serves as a signal here: once it is answered, the connection stands and the frames before it
 * have arrived.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { createDesktopConf } from '../../shared/desktop_conf';
import { DocumentTexts } from '../stores/document_texts';
import { createBridgeScript } from './bridge_script';
import { PageChannels } from './page_channels';

const origin = 'http://page.localhost';
let server: Server;
let channels: PageChannels;
const sockets: WebSocket[] = [];

beforeEach(async () => {
  server = createServer();
  // Port 0 lets the system pick a free one; `connect` and `openPage` read it back from the server.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  channels = new PageChannels({ server, origin, reportError: () => {} });
});
afterEach(async () => {
  // First, so that no page of this test connects anew into the next one.
  server.close();
  // `splice(0)` also empties the list, so `sockets[0]` in the next test is a socket of that test.
  for (const socket of sockets.splice(0)) socket.terminate();
  await channels.close();
});

/** What the browser does: the name leads to the real port, and the page's origin goes along. */
function connect(address: string, headers: Record<string, string> = {}): WebSocket {
  const { port } = server.address() as AddressInfo;
  const url = address.replace('page.localhost', `127.0.0.1:${port}`);
  const socket = new WebSocket(url, { headers: { host: 'page.localhost', origin, ...headers } });
  // A refused or aborted connection emits 'error', which Node throws when nobody listens.
  socket.on('error', () => {});
  sockets.push(socket);
  return socket;
}

/** Runs the bridge script as a page does. It connects anew for ever, so its page must end with its test. */
function openPage(): HostBridge {
  // `server` is replaced before each test. A page that connects late must look at the server it
  // was opened with.
  const served = server;
  const script = createBridgeScript({
    address: channels.address,
    desktopConf: createDesktopConf(),
    getters: {
      'get-app-version': '1.2.3',
      'get-os-data': { platform: 'linux', assetPath: '/public' },
      'get-locale': 'ko',
      'get-locales-data': {},
      'get-languages': [],
      'get-skip-user-language-check': true,
    },
  });
  // The script's `globalThis` is this object, because the function around it has a parameter of
  // that name. Timers still come from Node.
  const page: { hostBridge?: HostBridge; [name: string]: unknown } = {
    MessageChannel,
    fetch: (path: string) => fetch(`http://127.0.0.1:${(served.address() as AddressInfo).port}${path}`),
    WebSocket: function (address: string) {
      // `new` on a function that returns an object yields that object. Once the server has closed
      // it is an empty one whose callbacks never fire, which ends the page's attempts to connect.
      return served.listening ? connect(address) : {};
    },
  };
  // oxlint-disable-next-line typescript/no-implied-eval
  new Function('globalThis', script)(page);
  if (page.hostBridge === undefined) throw new Error('The script installed no bridge');
  return page.hostBridge;
}

/**
 * Turns the completion style of the bridge into a promise. A completion called without arguments
 * resolves to undefined.
 */
function ask<Result>(
  run: (done: (failure?: Error | null, result?: Result) => void) => void,
): Promise<Result | undefined> {
  return new Promise((resolve, reject) => {
    run((failure, result) => (failure ? reject(failure) : resolve(result)));
  });
}

test('getters answer at once, and frames arrive in the order sent', async () => {
  const log: string[] = [];
  channels.onCommand('log', (text) => void log.push(text));
  // `push` returns the new length, so the answer 301 proves that all 300 lines were handled before
  // the request. The lines are sent before the socket opens, so they pass through the queue of the
  // bridge as well.
  channels.onRequest('store-remove', () => log.push('request'));
  const bridge = openPage();
  expect([bridge.getLocale(), bridge.getAppVersion(), bridge.getSkipUserLanguageCheck()]).toEqual([
    'ko',
    '1.2.3',
    true,
  ]);
  for (let line = 0; line < 300; line++) bridge.log(String(line));
  expect(await ask((done) => bridge.storeRemove('TASK', {}, done))).toBe(301);
  expect(log).toEqual([...Array.from({ length: 300 }, (_value, line) => String(line)), 'request']);
});

test('a failure reaches the page, and a wrong payload never reaches the handler', async () => {
  const remove = vi.fn<() => number>(() => {
    throw new Error('The disk is full');
  });
  channels.onRequest('store-remove', remove);
  const bridge = openPage();
  await expect(ask((done) => bridge.storeRemove('TASK', {}, done))).rejects.toThrow('The disk is full');
  // A number that the compiler takes for a string: it gets past the types and has to be caught by
  // the check at run time.
  const noName: string = JSON.parse('7');
  await expect(ask((done) => bridge.storeRemove(noName, {}, done))).rejects.toThrow('Wrong payload on store-remove');
  expect(remove).toHaveBeenCalledTimes(1);
});

test('a long list arrives whole, also when it is empty', async () => {
  // Two parts are announced as a list and fetched over HTTP, while no parts at all are answered as
  // `[]` within the frame.
  const parts = ['[{"_id":"a"},{"_id":"b"}]', '[{"_id":"ü"}]'].map((part) => Buffer.from(part));
  const answers = [new DocumentTexts(parts), new DocumentTexts([])];
  channels.onRequest('store-find', () => answers.shift() ?? []);
  const bridge = openPage();
  const find = () => ask((done) => bridge.storeFind('TASK', {}, done));
  expect(await find()).toEqual([{ _id: 'a' }, { _id: 'b' }, { _id: 'ü' }]);
  expect(await find()).toEqual([]);
});

test('a notification waits for its listener, and is dropped without a page', async () => {
  channels.send('handle-deep-link', 'lost');
  channels.onRequest('store-load', () => undefined);
  const bridge = openPage();
  await ask((done) => bridge.storeLoad('TASK', done));
  channels.send('handle-deep-link', 'com.zuvo://kept');
  // This answer follows the notification on the same socket, so the notification is already
  // waiting in the page when the listener is set.
  await ask((done) => bridge.storeLoad('TASK', done));
  const links: string[] = [];
  bridge.handleDeepLink((url) => links.push(url));
  expect(links).toEqual(['com.zuvo://kept']);
});

test('a lost connection fails what was waiting, and the next question is answered again', async () => {
  let handled: (() => void) | undefined;
  // Without this wait the socket could be cut before the request had reached its handler, which
  // then never answers.
  const isHandled = new Promise<void>((resolve) => (handled = resolve));
  channels.onRequest('store-remove', () => {
    handled?.();
    return new Promise<number>(() => {});
  });
  channels.onRequest('store-load', () => undefined);
  const bridge = openPage();
  const removal = ask((done) => bridge.storeRemove('TASK', {}, done));
  await isHandled;
  sockets[0]?.terminate();
  await expect(removal).rejects.toThrow('was lost');
  // Asked while the socket is closed: the frame waits until the bridge has connected again, 500 ms
  // after the loss.
  await ask((done) => bridge.storeLoad('TASK', done));
});

test('what a page sent before its reload is handled before the frames of the next one', async () => {
  const log: string[] = [];
  channels.onCommand('log', (text) => void log.push(text));
  channels.onRequest('store-load', () => undefined);
  const former = openPage();
  await ask((done) => former.storeLoad('TASK', done));
  // Ten million characters, so that much is likely still on its way when the next page connects.
  // The log must then hold these 200 lines and, after them, 'next'.
  for (let line = 0; line < 200; line++) former.log('x'.repeat(50_000));
  const next = openPage();
  next.log('next');
  await ask((done) => next.storeLoad('TASK', done));
  expect(log).toHaveLength(201);
  expect(log.at(-1)).toBe('next');
});

// Each case is wrong in one point only and right in the others, so each of the three conditions is
// tested by itself.
test.each([
  ['a wrong secret', (address: string) => connect(address.slice(0, -1))],
  ['a foreign page', (address: string) => connect(address, { origin: 'http://evil.localhost' })],
  ['another host name', (address: string) => connect(address, { host: 'evil.example' })],
])('%s is refused', async (_case, open) => {
  const status = await new Promise((resolve) => {
    const socket = open(channels.address);
    socket.on('unexpected-response', (_request, response) => resolve(response.statusCode));
    // A connection that opens by mistake fails the comparison below at once and doesn't leave the
    // test hanging.
    socket.on('open', () => resolve('open'));
  });
  expect(status).toBe(403);
});
