import { mkdtempSync, rmSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { forgetOldFiles, profileFolderFor } from './profile';

test('the profile of each data folder lies where the browser may write', () => {
  const data = [join(homedir(), '.config/Zuvo'), '/data/zuvo'];
  expect(data.map((folder) => profileFolderFor('/usr/bin/chromium', folder))).toEqual(
    data.map((folder) => join(folder, 'Browser')),
  );
  const [first = '', second = ''] = data.map((folder) => profileFolderFor('/snap/bin/chromium', folder));
  expect(first).not.toBe(second);
  for (const folder of [first, second]) {
    expect(folder.startsWith(join(homedir(), 'snap/chromium/common/'))).toBe(true);
  }
});

test('what the browser has kept from earlier versions is forgotten once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const forget = vi.fn(() => Promise.resolve());
  for (let starts = 0; starts < 2; starts++) await forgetOldFiles(folder, forget);
  expect(forget).toHaveBeenCalledOnce();
});
