import { spawnSync } from 'node:child_process';
import { chmodSync, cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findChromium, readChromiumVersion } from './chromium.js';

let root = '';
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'zuvo-'));
  vi.stubEnv('CHROMIUM', undefined);
  vi.stubEnv('PATH', ['usr/bin', 'snap/bin'].map((folder) => join(root, folder)).join(delimiter));
  add('snap/bin/chromium');
  // Ubuntu's package of that name.
  add('usr/bin/chromium-browser', `#!/bin/sh\n\nexec ${join(root, 'snap/bin/chromium')} "$@"\n`);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(root, { recursive: true });
});

function add(path: string, text = 'a browser'): void {
  const file = join(root, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  chmodSync(file, 0o755);
}

test.skipIf(process.platform === 'win32')('the browser of a snap is taken only where there is no other', () => {
  expect(findChromium()).toBe(join(root, 'snap/bin/chromium'));
  add('usr/bin/google-chrome');
  expect(findChromium()).toBe(join(root, 'usr/bin/google-chrome'));
  vi.stubEnv('CHROMIUM', join(root, 'usr/bin/chromium-browser'));
  expect(findChromium()).toBe(join(root, 'snap/bin/chromium'));
});

test.skipIf(process.platform === 'win32')('a start takes what is new enough, whatever else has such a name', () => {
  for (const folder of ['home/bin/chromium/locales', 'node_modules'])
    mkdirSync(join(root, folder), { recursive: true });
  add('usr/bin/google-chrome', '#!/bin/sh\necho Google Chrome 120.0.6099.109');
  add('usr/bin/microsoft-edge', '#!/bin/sh\necho Microsoft Edge 143.0.3650.66');
  cpSync(import.meta.dirname, join(root, 'tools'), { recursive: true });
  add('package.json', '{"type":"module"}');
  const start = "import('./tools/setup.js').then(({ setUp }) => { setUp(); console.log(process.env.CHROMIUM); })";
  const PATH = [join(root, 'home/bin'), process.env['PATH']].join(delimiter);
  for (const _ of ['first', 'second']) {
    const { stdout } = spawnSync(process.execPath, ['-e', start], { cwd: root, env: { PATH }, encoding: 'utf8' });
    expect(stdout).toBe(`${join(root, 'usr/bin/microsoft-edge')}\n`);
  }
});

test('a start says when its folder has a name that can’t be built in', () => {
  const folder = join(root, 'C# and more');
  cpSync(import.meta.dirname, join(folder, 'tools'), { recursive: true });
  const { status, stderr } = spawnSync(process.execPath, ['tools/start.js'], { cwd: folder, encoding: 'utf8' });
  expect([status, stderr.split('\n')]).toEqual([1, [expect.stringContaining('Please move this folder'), '']]);
});

test('on Windows the folders beside a browser tell its version, also after an update', () => {
  for (const name of ['99.0.4844.51', '143.0.7499.40', 'SetupMetrics']) add(`Application/${name}/file`);
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  expect(readChromiumVersion(join(root, 'Application/chrome.exe'))).toBe(143);
  platform.mockRestore();
});
