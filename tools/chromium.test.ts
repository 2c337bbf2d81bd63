/*
 * Checks which browser is chosen, with small executable files in a temporary folder standing for
 * the installed ones. The environment is replaced before each test and restored after it.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findChromium } from './chromium.js';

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

/**
 * The file must be executable, or the search passes over it.
 */
function add(path: string, text = 'a browser'): void {
  const file = join(root, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  chmodSync(file, 0o755);
}

// A snap is known by `/snap/bin/` in its path, which Windows would write with backslashes.
test.skipIf(process.platform === 'win32')('the browser of a snap is taken only where there is no other', () => {
  expect(findChromium()).toBe(join(root, 'snap/bin/chromium'));
  add('usr/bin/google-chrome');
  expect(findChromium()).toBe(join(root, 'usr/bin/google-chrome'));
  // A script named outright is followed to the snap too, even with another browser there.
  vi.stubEnv('CHROMIUM', join(root, 'usr/bin/chromium-browser'));
  expect(findChromium()).toBe(join(root, 'snap/bin/chromium'));
});
