import { mkdtempSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { forgetOldFiles, isHeldOnWindows, profileFolderFor } from './profile';

vi.mock('node:fs/promises', { spy: true });
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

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

test.each([
  ['by a killed program’s browser, which ends', 3, false],
  ['on another machine', Infinity, true],
])('a profile on Windows is held %s', async (_where, times, isHeld) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  let asked = 0;
  // As Windows answers while somebody else writes to the file.
  vi.mocked(open).mockImplementation(() => {
    vi.advanceTimersByTime(1000);
    return Promise.reject(Object.assign(new Error('in use'), { code: ++asked > times ? 'ENOENT' : 'EBUSY' }));
  });
  expect(await isHeldOnWindows('C:\\Users\\Ann')).toBe(isHeld);
});
