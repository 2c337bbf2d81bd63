import { EventEmitter } from 'node:events';
import { beforeEach, expect, test, vi } from 'vitest';
import { I18n } from '../../shared/i18n/i18n';
import type { AutoUpdater, MessageBoxOptions } from '../platform/platform';
import { getUpdateUrlForPlatform, Updates, type UpdatesOptions } from './updates';

const i18n = new I18n({ locale: 'en', localesData: {}, languages: [] });
const events = new EventEmitter();
const updater = {
  setFeedUrl: vi.fn<(url: string) => void>(),
  checkForUpdates: vi.fn<() => void>(),
  quitAndInstall: vi.fn<() => void>(),
  on: (event, listener) => void events.on(event, listener),
} satisfies AutoUpdater;
const boxes: MessageBoxOptions[] = [];
let answer = 1;

beforeEach(() => {
  vi.clearAllMocks();
  events.removeAllListeners();
  boxes.length = 0;
});

function createUpdates(options: Partial<UpdatesOptions> = {}): Updates {
  return new Updates({
    platformId: 'win32',
    version: '1.2.3',
    updater,
    serviceUrl: 'https://updates.example',
    log: { info: () => {}, error: () => {} },
    showMessageBox: async (box) => {
      boxes.push(box);
      return answer;
    },
    ...options,
  });
}

test.each([
  ['darwin', 'https://u.example', 'https://u.example/check/mac-desktop?version=1.2.3'],
  ['win32', 'https://u.example', 'https://u.example/check/windows-desktop'],
  ['linux', 'https://u.example', undefined],
  ['win32', 'http://u.example', undefined],
  ['darwin', undefined, undefined],
])('on %s the service %s is asked at %s', (platformId, serviceUrl, url) => {
  expect(getUpdateUrlForPlatform(platformId, '1.2.3', serviceUrl)).toBe(url);
});

test('without an update service nothing is checked and nothing is said', () => {
  createUpdates({ serviceUrl: undefined }).checkForUpdates({ i18n, checkType: 'manual' });
  expect(updater.checkForUpdates).not.toHaveBeenCalled();
  expect(boxes).toEqual([]);
});

test.each<[string, string, unknown[]]>([
  ['no newer version', 'update-not-available', []],
  ['a failure', 'error', [new Error('offline')]],
])('%s is told only to somebody who asked', (_outcome, event, payload) => {
  const updates = createUpdates();
  updates.checkForUpdates({ i18n });
  events.emit(event, ...payload);
  expect(boxes).toEqual([]);
  updates.checkForUpdates({ i18n, checkType: 'manual' });
  events.emit(event, ...payload);
  expect(boxes).toHaveLength(1);
  expect(boxes[0]?.message).toMatch(/latest version of Zuvo installed\.$|^It is not possible/);
});

test('somebody who asks during a check is told to wait, and then its outcome', () => {
  const updates = createUpdates();
  updates.checkForUpdates({ i18n });
  updates.checkForUpdates({ i18n, checkType: 'manual' });
  expect(updater.checkForUpdates).toHaveBeenCalledTimes(1);
  events.emit('update-not-available');
  expect(boxes.map(({ message }) => message)).toEqual([
    expect.stringContaining('still checking'),
    'You have the latest version of Zuvo installed.',
  ]);
});

test('a downloaded update is offered with its notes, and again when asked for later', async () => {
  const updates = createUpdates();
  updates.checkForUpdates({ i18n });
  events.emit('update-downloaded', { releaseName: '2.0', releaseNotes: 'One\nTwo\nThree' });
  expect(boxes[0]?.message).toContain('Zuvo (2.0) is available');
  expect(boxes[0]?.detail).toBe('\n\nRelease notes:\nOne\n\nTwo\n\nThree\n\n');
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(updater.quitAndInstall).not.toHaveBeenCalled();

  answer = 0;
  updates.checkForUpdates({ i18n, checkType: 'manual' });
  events.emit('update-not-available');
  expect(boxes[1]).toMatchObject({ message: expect.stringContaining('(Latest)'), detail: '' });
  await vi.waitFor(() => expect(updater.quitAndInstall).toHaveBeenCalledTimes(1));
});
