/*
 * Drives the desktop behaviour through clicks, key events, `window.open` and `console.log`, with
 * fakes for the host bridge, the service and the alert. The fakes write into four shared lists,
 * which are emptied before each test. `configureForDesktop` runs once for all tests, because it
 * adds listeners and replaces globals that stay in place.
 */
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { HostBridge } from '../../shared/bridge/host_bridge';
import { createDesktopConf } from '../../shared/desktop_conf';
import { Alert } from '../base/alert/alert';
import { conf } from '../base/conf';
import type { Service } from '../sync/api/service';
import type { Done } from '../sync/service_types';
import { configureForDesktop } from './desktop_behaviour';

const opened: string[] = [];
/**
 * Internal paths, alert texts and the developer tools share this list, so a test also sees that
 * nothing else was shown.
 */
const shown: string[] = [];
const logged: string[] = [];
const asked: unknown[] = [];
/**
 * Given for each call until a test replaces it to play a failure.
 */
let answer: { status: number; body?: Record<string, unknown> };

beforeAll(() => {
  // A second address under which content counts as the program's own: `/app` is cut off, so
  // `/app/folders/8` is shown as `/folders/8`.
  conf.shareHostname = 'http://127.0.0.1:4100/app';
  Object.assign(conf.services, createDesktopConf({ serviceUrl: 'https://zuvo.example' }).services);
  const bridge: Partial<HostBridge> = {
    openExternalUrl: (url) => void opened.push(url),
    toggleDevTools: () => void shown.push('developer tools'),
    log: (text) => void logged.push(text),
  };
  // Must stand before `configureForDesktop`, which may toggle the developer tools at once;
  // `beforeEach` then clears that entry.
  globalThis.hostBridge = bridge as HostBridge;
  vi.spyOn(Alert, 'warn').mockImplementation((text) => void shown.push(String(text)));
  // Serves both methods: the last argument is the callback, the one before it the request, which
  // is undefined for `oneTimeAuth`. It answers in the same turn, so a test can check right after
  // the click.
  const call = (...given: unknown[]): void => {
    asked.push(given.at(-2));
    (given.at(-1) as Done)(answer);
  };
  const service = {
    auth: { oneTimeAuth: call },
    api: { getDownloadLocation: call },
    account: { getUrl: () => conf.services.account.url },
  };
  configureForDesktop({ service: service as unknown as Service, navigate: (path) => void shown.push(path) });
});
beforeEach(() => {
  for (const list of [opened, shown, logged, asked]) list.length = 0;
  // One body serves both calls. The space in the token shows whether it is escaped.
  answer = { status: 200, body: { authToken: 'a b', url: 'https://files.example/1' } };
  document.body.replaceChildren();
});

/**
 * With a `selector`, the click starts at an element inside the link and bubbles up from there.
 */
function click(link: string, selector = 'a'): void {
  document.body.innerHTML = link;
  document.querySelector<HTMLElement>(selector)?.click();
}
/**
 * Has no `href`: its class and its `data-` values are all that the handler goes by.
 */
const attachment = `<a role="link" target="_blank" class="task-attachment-download-link" data-id="f1" data-task-id="t1">
  <b>Plan</b><i class="delete-attachment">x</i></a>`;

it('shows content of the program inside, and everything else in the browser', () => {
  click('<a target="_blank" href="https://zuvo.example/app/mindmaps/7">Map</a>');
  click('<a target="_blank" href="http://127.0.0.1:4100/app/folders/8">Folder</a>');
  window.open('http://127.0.0.1:4100/app/tasks/9');
  click('<a target="_blank" href="https://elsewhere.example/">Elsewhere</a>');
  window.open('https://popup.example/');
  expect([shown, opened]).toEqual([
    ['/mindmaps/7', '/folders/8', '/tasks/9'],
    ['https://elsewhere.example/', 'https://popup.example/'],
  ]);
});

// The second click gets status 0, so `opened` still holds one address and the alert appears
// instead.
it('signs in to the account site once, and says so when it can not', () => {
  const link = '<a target="_blank" href="https://zuvo.example/account/billing">Account</a>';
  click(link);
  answer = { status: 0 };
  click(link);
  expect(opened).toEqual(['https://zuvo.example/account/auth-one-time?token=a%20b&continue=%2Fbilling']);
  expect(shown).toEqual(['Unable to open link. Please check you are online.']);
});

it('opens the file behind an attachment, but not from its delete control', () => {
  click(attachment, 'i');
  expect(asked).toEqual([]);
  click(attachment, 'b');
  expect(asked).toEqual([{ entityType: 'TASK', entityId: 't1', attachmentId: 'f1' }]);
  expect(opened).toEqual(['https://files.example/1']);
});

// An object that contains itself makes `JSON.stringify` throw, so the second line arrives as plain
// text.
it('mirrors a line with all its values, also one that has no JSON form', () => {
  const ring: Record<string, unknown> = {};
  ring['self'] = ring;
  console.log('one', { two: 2 });
  console.log(ring);
  expect(logged).toEqual(['{"0":"one","1":{"two":2}}', '{"0":"[object Object]"}']);
});

it('opens the developer tools by a key', () => {
  dispatchEvent(new KeyboardEvent('keydown', { key: 'F12' }));
  expect(shown).toEqual(['developer tools']);
});
