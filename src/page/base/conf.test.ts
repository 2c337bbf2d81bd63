/*
 * Checks what configureDesktop leaves in the shared conf object. Both calls work on that same
 * object, so the second starts from the values of the first.
 */
import { expect, test } from 'vitest';
import { createDesktopConf } from '../../shared/desktop_conf';
import { conf, configureDesktop } from './conf';

test('the start lays its settings over the defaults, record by record', () => {
  const desktopConf = createDesktopConf({ env: 'test', serviceUrl: 'https://zuvo.example/' });
  configureDesktop(desktopConf, { platform: 'win32', assetPath: 'C:\\Zuvo\\public' });
  expect(conf).toMatchObject({
    env: 'test',
    runEnv: 'desktop',
    supportOffline: true,
    assetPath: 'C:/Zuvo/public',
    platform: 'windows-desktop',
    source: { name: 'windows-desktop', version: '3.80.0' },
    sync: { showSyncUI: true, pollingFrequency: 300_000 },
    services: { api: { url: 'https://zuvo.example/api' }, announcements: { url: '' } },
  });
  // This platform has no entry in sourceNames, so its own name is kept.
  configureDesktop(desktopConf, { platform: 'freebsd', assetPath: '' });
  expect(conf.platform).toBe('freebsd');
});
