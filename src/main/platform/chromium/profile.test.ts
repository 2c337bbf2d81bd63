import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { profileFolderFor } from './profile';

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
