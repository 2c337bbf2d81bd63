import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lockName, lockPlaces } from '../../shared/node/process_lock';
import { requestSingleInstanceLock } from './single_instance';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'zuvo-'))));

afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const aSecret = (): string => randomBytes(16).toString('hex');

test('of many starts at once one runs, and hears the arguments of all others', async () => {
  const secret = aSecret();
  const heard: string[][] = [];
  const starts = Array.from({ length: 8 }, (_, index) =>
    requestSingleInstanceLock(folder, secret, ['--x', `link ${index}`], (args) => heard.push(args)),
  );
  const locks = (await Promise.all(starts)).filter((lock) => lock !== undefined);
  expect(locks).toHaveLength(1);
  expect(heard).toHaveLength(7);
  expect(heard.every(([option, link]) => option === '--x' && link?.startsWith('link '))).toBe(true);
});

test('a start for another folder runs beside it', async () => {
  const secret = aSecret();
  expect(await requestSingleInstanceLock(folder, secret, [], () => undefined)).toBeDefined();
  const other = join(folder, 'other');
  mkdirSync(other);
  expect(await requestSingleInstanceLock(other, secret, [], () => undefined)).toBeDefined();
});

test('a program that goes on after a fault lets another one start', async () => {
  const secret = aSecret();
  (await requestSingleInstanceLock(folder, secret, [], () => undefined))?.release();
  expect(await requestSingleInstanceLock(folder, secret, [], () => undefined)).toBeDefined();
});

test('a start that comes upon a program on its way out waits for its end, and runs', async () => {
  const secret = aSecret();
  const first = await requestSingleInstanceLock(folder, secret, [], () => undefined);
  first?.markClosing(true);
  const next = requestSingleInstanceLock(folder, secret, [], () => undefined);
  setTimeout(() => first?.release(), 100);
  expect(await next).toBeDefined();
});

test.skipIf(process.platform === 'win32').each([
  ['after the system has cleared its folder', true],
  ['where nobody can listen at home', false],
])('on macOS one runs also %s', async (_case, isHomeUsable) => {
  const home = mkdtempSync(join(tmpdir(), 'zuvo-'));
  const temporary = join(home, 'T');
  mkdirSync(temporary);
  if (isHomeUsable) mkdirSync(join(home, 'Library/Application Support'), { recursive: true });
  vi.stubEnv('HOME', home);
  vi.stubEnv('TMPDIR', temporary);
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  const secret = aSecret();
  const lock = await requestSingleInstanceLock(folder, secret, [], () => undefined);
  if (isHomeUsable) for (const file of readdirSync(temporary)) rmSync(join(temporary, file));
  expect(await requestSingleInstanceLock(folder, secret, [], () => undefined)).toBeUndefined();
  lock?.release();
  rmSync(home, { recursive: true });
});

test('a start shows the secret to nobody who listens in the place of the program', async () => {
  const secret = aSecret();
  let heard = '';
  const impostor = createServer((socket) => {
    socket.on('data', (data) => {
      heard += data.toString();
      socket.end(`${'0'.repeat(64)}\0abc\ntaken\n`);
    });
  });
  const name = lockName('zuvo', `${folder} ${secret}`, 32);
  const place = lockPlaces({ folder, name })[0];
  await new Promise<void>((resolve) => impostor.listen(place, resolve));
  const start = requestSingleInstanceLock(folder, secret, ['--title', 'mine'], () => undefined);
  await vi.waitFor(() => expect(heard).not.toBe(''));
  impostor.close();
  expect(await start).toBeDefined();
  expect(heard).not.toContain(secret);
  expect(heard).not.toContain('mine');
});
