/*
 * A local HTTP server plays the social providers and the service, so that sign-in runs through
 * real windows of a headless Chromium. `beforeAll` has the server listening before the providers
 * are made, because its port is part of their addresses, and then opens the window that every
 * sign-in is given. A sign-in loads the provider's address, follows the server's redirects and
 * takes its answer from the address where it ends. The server notes the requests in `asked`, which
 * the first test compares in order.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ChromiumPlatform } from '../src/main/platform/chromium/chromium_platform';
import type { PlatformWindow } from '../src/main/platform/platform';
import { createSignInProviders, signInWithWindow, type SignInProviders } from '../src/main/sign_in_window';
import { createDesktopConf } from '../src/shared/desktop_conf';
import { build } from '../tools/build.js';
import { findChromium } from '../tools/chromium.js';
import { createFolder, removeFolder } from './program';

const userDataFolder = createFolder();
const asked: URL[] = [];

/** Plays the providers and the service: `/dialog` leads back with a token, `/authorize` posts a code. */
const site = createServer((request, response) => {
  const url = new URL(request.url ?? '/', 'http://127.0.0.1');
  const returnUrl = url.searchParams.get('redirect_uri');
  // Only a request with a `redirect_uri` counts as one to a provider. The pages that a sign-in
  // returns to carry none, so `asked` gets one entry for each sign-in.
  if (returnUrl) asked.push(url);
  response.setHeader('Content-Type', 'text/html');
  if (url.pathname === '/dialog')
    response.writeHead(302, { Location: `${returnUrl}#access_token=a%2Fb&expires_in=60` });
  if (url.pathname === '/authorize') {
    response.write(`<form method="post" action="${returnUrl}"></form><script>document.forms[0].submit()</script>`);
  }
  // The form of `/authorize` arrives here as a POST to the return address. The browser follows the
  // 302 with a GET, so the code ends up in the query of that same path and this branch does not
  // run twice.
  if (request.method === 'POST') response.writeHead(302, { Location: `${url.pathname}?code=c1&state=` });
  response.end();
});

let platform: ChromiumPlatform;
let window: PlatformWindow;
let origin = '';
let providers: SignInProviders;

beforeAll(async () => {
  await build(['page', 'shell']);
  site.listen(0, '127.0.0.1');
  await once(site, 'listening');
  const address = site.address();
  // Port 0 lets the system choose, so the number exists only once the server listens.
  origin = `http://127.0.0.1:${typeof address === 'object' && address ? address.port : 0}`;
  const conf = createDesktopConf();
  providers = createSignInProviders({
    services: { ...conf.services, home: { url: `${origin}/home` } },
    signInProviders: {
      ...conf.signInProviders,
      facebook: { clientId: 'f1', authorisationUrl: `${origin}/dialog` },
      apple: { clientId: 'a1', authorisationUrl: `${origin}/authorize` },
    },
  });
  platform = await ChromiumPlatform.create({
    name: 'Zuvo',
    version: '1.0.0',
    appFolder: join(import.meta.dirname, '..'),
    userDataFolder,
    executable: findChromium() ?? 'chromium',
    pageOrigin: 'http://halvoran.localhost',
    serviceOrigins: [],
    isHeadless: true,
    devtoolsPort: undefined,
  });
  window = await platform.createWindow({ url: 'http://halvoran.localhost/index.html', preload: () => '' });
});

afterAll(async () => {
  await platform.end();
  site.close();
  removeFolder(userDataFolder);
});

test('the window answers what the provider leads back with, as it stands in the address', async () => {
  const authUrl = `${origin}/auth`;
  // The token stays encoded: `a%2Fb` and not `a/b`.
  expect(await signInWithWindow(platform, window, providers, { type: 'facebook', authUrl })).toBe('a%2Fb');
  expect(await signInWithWindow(platform, window, providers, { type: 'apple', authUrl })).toBe('c1');
  expect(asked.map((url) => url.search)).toEqual([
    `?client_id=f1&redirect_uri=${encodeURIComponent(`${origin}/home`)}&response_type=token&scope=public_profile+email`,
    `?client_id=a1&redirect_uri=${encodeURIComponent(`${authUrl}/applelogindesktopcallback`)}&response_type=code&response_mode=form_post&scope=name+email`,
  ]);
});

test('a window that the person closes answers nothing', async () => {
  // `/nothing` matches no branch of the server and gets an empty page, so only closing the window
  // can end this sign-in.
  const waiting = { ...providers, facebook: { ...providers.facebook, authorisationUrl: `${origin}/nothing` } };
  let opened: PlatformWindow | undefined;
  // Not awaited yet, since it settles only after the window is gone. The wrapped `createWindow`
  // hands the test the window that the sign-in opens.
  const answer = signInWithWindow(
    { createWindow: async (options) => (opened = await platform.createWindow(options)) },
    window,
    waiting,
    { type: 'facebook', authUrl: origin },
  );
  // Asked while its first page is just coming, a window may stay.
  while (!opened?.isDestroyed) {
    await opened?.close();
    await wait(50);
  }
  expect(await answer).toBeUndefined();
});
