import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import { spawn } from 'node:child_process';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readKeyFile } from './key_file';
import type { SafeStorage } from './platform';

/** Where the key lies. `undefined`: this store has none yet, or there is no such store. */
export interface KeyStore {
  read(): Promise<Buffer | undefined>;
  /** False: it could not be kept here. */
  write(key: Buffer): Promise<boolean>;
}

/** Protects texts with a key of the first store that can keep one. A text names the store whose key protects it. */
export function createSafeStorage(stores: Record<string, KeyStore | undefined>): SafeStorage {
  const keys = new Map<string, Buffer>();

  async function findKey(name: string): Promise<Buffer | undefined> {
    const store = Object.hasOwn(stores, name) ? stores[name] : undefined;
    const known = keys.get(name) ?? (await store?.read());
    if (known) keys.set(name, known);
    return known;
  }

  async function chooseKey(): Promise<[name: string, key: Buffer]> {
    for (const [name, store] of Object.entries(stores)) {
      if (!store) continue;
      const known = await findKey(name);
      if (known) return [name, known];
      // A store that is locked may say yes, and keep nothing.
      const made = (await store.write(randomBytes(32))) ? await findKey(name) : undefined;
      if (made) return [name, made];
    }
    throw new Error('No place to keep a key');
  }

  return {
    async encryptString(plainText) {
      const [name, key] = await chooseKey();
      const start = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, start);
      const body = Buffer.concat([cipher.update(plainText, 'utf8'), cipher.final()]);
      return `${name}:${Buffer.concat([start, cipher.getAuthTag(), body]).toString('base64')}`;
    },
    async decryptString(encrypted) {
      const [name = '', text = ''] = encrypted.split(':');
      const key = await findKey(name);
      if (!key) throw new Error('The key of the protected text is missing');
      return decrypt(key, Buffer.from(text, 'base64'));
    },
  };
}

function decrypt(key: Buffer, data: Buffer): string {
  try {
    const decipher = createDecipheriv('aes-256-gcm', key, data.subarray(0, 12), { authTagLength: 16 });
    decipher.setAuthTag(data.subarray(12, 28));
    return Buffer.concat([decipher.update(data.subarray(28)), decipher.final()]).toString('utf8');
  } catch (cause) {
    throw new Error('The protected text was altered, or protected elsewhere', { cause });
  }
}

export function keyFileStore(path: string): KeyStore {
  return { read: () => readKeyFile(path), write: () => Promise.resolve(true) };
}

const label = 'Zuvo';

/** The key store of the operating system, reached through the program that each system brings along. */
export function systemKeyStore(folder: string): KeyStore | undefined {
  if (process.platform === 'win32') return windowsKeyStore(join(folder, 'key.protected'));
  // Each user-data folder has a key of its own.
  const account = createHash('sha256').update(folder).digest('hex').slice(0, 16);
  if (process.platform === 'darwin') {
    const entry = `-a ${account} -s ${label}`;
    return {
      read: async () => parseKey(await run('security', ['find-generic-password', '-w', ...entry.split(' ')])),
      // As a command on its input: arguments can be read by other users.
      write: async (key) =>
        (await run('security', ['-i'], `add-generic-password -U ${entry} -w ${key.toString('hex')}\n`)) !== undefined,
    };
  }
  if (process.platform === 'linux' && process.env['DBUS_SESSION_BUS_ADDRESS']) {
    const entry = ['application', label, 'account', account];
    return {
      read: async () => parseKey(await run('secret-tool', ['lookup', ...entry])),
      write: async (key) =>
        (await run('secret-tool', ['store', `--label=${label}`, ...entry], key.toString('hex'))) !== undefined,
    };
  }
  return undefined;
}

/** Windows protects a text for the user who is signed in, but leaves keeping it to us. */
function windowsKeyStore(path: string): KeyStore {
  const shell = (command: string, input: string): Promise<string | undefined> =>
    run('powershell', ['-NoProfile', '-NonInteractive', '-Command', command], `${input}\n`, {
      ...process.env,
      // PowerShell 7 hands on its own modules, which this one can't load. Without the variable it takes those it came with.
      PSModulePath: undefined,
    });
  const reading = '[Net.NetworkCredential]::new("", (ConvertTo-SecureString ([Console]::In.ReadLine()))).Password';
  const writing = 'ConvertFrom-SecureString (ConvertTo-SecureString ([Console]::In.ReadLine()) -AsPlainText -Force)';
  return {
    read: async () => {
      const text = await readFile(path, 'utf8').catch(() => undefined);
      return text === undefined ? undefined : parseKey(await shell(reading, text));
    },
    write: async (key) => {
      const text = await shell(writing, key.toString('hex'));
      if (!text) return false;
      await writeFile(path, text.trim(), { mode: 0o600, flush: true });
      return true;
    },
  };
}

function parseKey(text: string | undefined): Buffer | undefined {
  const key = text?.trim() ?? '';
  return /^[0-9a-f]{64}$/.test(key) ? Buffer.from(key, 'hex') : undefined;
}

/** What the program printed; nothing when it is missing or failed. */
function run(program: string, args: string[], input = '', env = process.env): Promise<string | undefined> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { env, stdio: ['pipe', 'pipe', 'ignore'], timeout: 60_000 });
    let output = '';
    child.stdout.on('data', (data: Buffer) => (output += data.toString()));
    child.stdin.on('error', () => undefined);
    child.on('error', () => resolve(undefined));
    child.on('close', (code) => resolve(code === 0 ? output : undefined));
    child.stdin.end(input);
  });
}
