import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createSafeStorage, keyFileStore, type KeyStore, systemKeyStore } from './safe_storage';

const folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
afterAll(() => rmSync(folder, { recursive: true }));

function aSystemStore(): KeyStore & { key?: Buffer } {
  return {
    read() {
      return Promise.resolve(this.key);
    },
    write(key) {
      this.key = key;
      return Promise.resolve(true);
    },
  };
}

test('a protected text is read again after a restart, and by nobody else', async () => {
  const path = join(folder, 'one.key');
  const text = 'a token with ä and 木';
  const encrypted = await createSafeStorage({ file: keyFileStore(path) }).encryptString(text);
  expect(encrypted).not.toContain('token');
  expect(await createSafeStorage({ file: keyFileStore(path) }).decryptString(encrypted)).toBe(text);
  const other = createSafeStorage({ file: keyFileStore(join(folder, 'other.key')) });
  await expect(other.decryptString(encrypted)).rejects.toThrow('protected text');
});

test('all who ask at once get the same key, also after a file was cut short', async () => {
  const path = join(folder, 'asked.key');
  const keys = await Promise.all(Array.from({ length: 8 }, () => keyFileStore(path).read()));
  expect(new Set(keys.map((key) => key?.toString('hex'))).size).toBe(1);
  writeFileSync(path, 'abc');
  expect(await keyFileStore(path).read()).toEqual(await keyFileStore(path).read());
  expect(readdirSync(folder).filter((name) => name.startsWith('asked'))).toEqual(['asked.key']);
});

test.skipIf(process.platform === 'win32')('only the user can read the key file', async () => {
  const path = join(folder, 'private.key');
  await keyFileStore(path).read();
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

test.each(['', 'file:', 'file:AAAA', 'file:AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA', 'constructor:AAAA'])(
  'the altered text %j is refused',
  async (text) => {
    const storage = createSafeStorage({ file: keyFileStore(join(folder, 'one.key')) });
    await expect(storage.decryptString(text)).rejects.toThrow('protected text');
  },
);

test('the system’s store goes first, and texts of the key file stay readable', async () => {
  const file = keyFileStore(join(folder, 'two.key'));
  const system = aSystemStore();
  const early = await createSafeStorage({ system: undefined, file }).encryptString('early');
  const storage = createSafeStorage({ system, file });
  const late = await storage.encryptString('late');
  expect(system.key).toHaveLength(32);
  expect(await Promise.all([early, late].map((text) => storage.decryptString(text)))).toEqual(['early', 'late']);
});

test('a store that keeps nothing is passed over', async () => {
  const system: KeyStore = { read: () => Promise.resolve(undefined), write: () => Promise.resolve(true) };
  const file = keyFileStore(join(folder, 'three.key'));
  const encrypted = await createSafeStorage({ system, file }).encryptString('a token');
  expect(await createSafeStorage({ system, file }).decryptString(encrypted)).toBe('a token');
});

test.skipIf(process.platform === 'win32')('Windows keeps the key also for a start from PowerShell 7', async () => {
  // Like the one that comes with Windows, it can't load the modules that the later one names.
  const shell = '#!/bin/sh\n[ -z "$PSModulePath" ] && cat\n';
  writeFileSync(join(folder, 'powershell'), shell, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env['PATH']}`);
  vi.stubEnv('PSModulePath', 'C:\\Program Files\\PowerShell\\7\\Modules');
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  const store = systemKeyStore(folder);
  platform.mockRestore();
  const key = Buffer.alloc(32, 7);
  expect(await store?.write(key)).toBe(true);
  expect(await store?.read()).toEqual(key);
  vi.unstubAllEnvs();
});
