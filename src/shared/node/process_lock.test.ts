/*
 * Checks that takeLock gives a folder to one holder at a time, with real sockets and real
 * processes. A child process plays the other holder, since only a killed process shows what is
 * left behind and only another user's process shows whose listening counts. Each test first
 * occupies a place, expects to be refused, then ends the listener and expects the lock. Several
 * tests run only on Linux, and some steps only for an administrator.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chownSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { takeLock, type Locked } from './process_lock';

let folder: string;
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'zuvo-'))));
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const ignore = (): void => undefined;
/**
 * Names built from the inode differ between folders that exist together, which matters because
 * abstract names and files in the temporary folder are shared by the whole machine.
 */
const lockedAt = (place: string): Locked => ({ folder: place, name: `test-${statSync(place).ino}` });

/** A process of its own that listens at a place until it is killed. */
async function startListener(place: string, user?: number): Promise<() => Promise<void>> {
  // An environment variable cannot hold a zero character, so "@" stands for it on the way and is
  // turned back in the child.
  const program = `require('node:net').createServer().listen(process.env.PLACE.replaceAll('@', '\\0'), () => console.log('ready'))`;
  const child = spawn(process.execPath, ['-e', program], {
    env: { PLACE: place.replaceAll('\0', '@') },
    stdio: ['ignore', 'pipe', 'inherit'],
    cwd: '/',
    ...(user !== undefined && { uid: user, gid: user }),
  });
  // The child prints only once it listens, so from here on the place is taken.
  await once(child.stdout, 'data');
  return async () => {
    // Waiting for the exit begins before the kill, so the event cannot be missed. SIGKILL leaves
    // the child no chance to remove its socket file.
    const end = once(child, 'exit');
    child.kill('SIGKILL');
    await end;
  };
}

describe.skipIf(process.platform === 'win32')('a folder', () => {
  test('has one holder at a time, and is free when that was killed', async () => {
    const locked = lockedAt(folder);
    const kill = await startListener(join(folder, 'in-use'));
    expect(await takeLock(locked, ignore)).toBeUndefined();
    await kill();
    // The file outlives its process. The next takeLock has to notice that nobody answers there,
    // remove it and listen anew.
    expect(existsSync(join(folder, 'in-use'))).toBe(true);
    const lock = await takeLock(locked, ignore);
    expect(lock).toBeDefined();
    // The holder may be this very process: its own server answers the call, so a second attempt is
    // refused as well.
    expect(await takeLock(locked, ignore)).toBeUndefined();
    lock?.release();
    expect(await takeLock(locked, ignore)).toBeDefined();
  });

  test('of a long path has a lock of its own', async () => {
    // Fifty letters, but two bytes each: these 100 bytes and the rest of the path exceed the 103
    // that a socket path may have.
    const deep = join(folder, 'я'.repeat(50));
    // Both paths differ only at their end. Were they cut off, the second folder would be refused
    // while the first is still held.
    for (const place of ['one', 'other'].map((name) => join(deep, name))) {
      mkdirSync(place, { recursive: true });
      expect(await takeLock(lockedAt(place), ignore)).toBeDefined();
      expect(await takeLock(lockedAt(place), ignore)).toBeUndefined();
    }
  });
});

test.skipIf(process.platform !== 'linux')('a folder in which nobody can listen has one holder, too', async () => {
  // No socket file can be made in /proc, so the lock falls back to the abstract name. The process
  // number keeps runs side by side apart.
  const locked = { folder: '/proc', name: `test-${process.pid}` };
  const lock = await takeLock(locked, ignore);
  expect(lock).toBeDefined();
  expect(await takeLock(locked, ignore)).toBeUndefined();
  lock?.release();
});

const stranger = 65_534;

describe.skipIf(process.platform !== 'linux')('a name from before there was a file', () => {
  test.each([
    { form: 'of older versions of Node.js', length: 108 },
    { form: 'of later ones', length: 0 },
  ])('$form counts from this user, and from no stranger', async ({ length }) => {
    const locked = lockedAt(folder);
    // The leading zero character makes the name abstract, without a file. Filled up to 108 or left
    // as it is, it makes two different addresses, and takeLock has to recognise both.
    const name = `\0${locked.name}`.padEnd(length, '\0');
    const end = await startListener(name);
    expect(await takeLock(locked, ignore)).toBeUndefined();
    await end();
    // Only an administrator can start a process in somebody else's name.
    if (process.getuid?.() !== 0) return;
    const endStranger = await startListener(name, stranger);
    // The stranger still has the name, but its process belongs to no trusted user, so the lock is
    // given without that name.
    const lock = await takeLock(locked, ignore);
    expect(lock).toBeDefined();
    lock?.release();
    await endStranger();
  });
});

test.skipIf(process.platform === 'win32')(
  'the place of the first versions counts from this user, and from no stranger',
  async () => {
    const locked = { ...lockedAt(folder), firstName: `first-${statSync(folder).ino}` };
    const place = join(tmpdir(), `${locked.firstName}.sock`);
    const end = await startListener(place);
    // The socket file belongs to this user and somebody answers, so takeLock gives up before it
    // listens anywhere itself.
    expect(await takeLock(locked, ignore)).toBeUndefined();
    await end();
    const lock = await takeLock(locked, ignore);
    expect(lock).toBeDefined();
    // For those versions the folder is taken, too.
    const caller = connect(place);
    await once(caller, 'connect');
    caller.destroy();
    lock?.release();
    // Only an administrator can start a process in somebody else's name.
    if (process.getuid?.() !== 0) return;
    const endStranger = await startListener(place, stranger);
    const another = await takeLock(locked, ignore);
    expect(another).toBeDefined();
    another?.release();
    await endStranger();
    // The killed listener leaves its file in the shared temporary folder, which afterEach does not
    // clear.
    rmSync(place, { force: true });
  },
);

test.skipIf(process.platform !== 'linux' || process.getuid?.() !== 0)(
  'a file that only an administrator may call counts there as long as somebody listens',
  async () => {
    const locked = { ...lockedAt(folder), firstName: `first-${statSync(folder).ino}` };
    const place = join(tmpdir(), `${locked.firstName}.sock`);
    // The folder must belong to the stranger, or the lock file could not be made in it under that
    // user.
    chownSync(folder, stranger, stranger);
    const takeAsStranger = async (): Promise<boolean> => {
      process.seteuid?.(stranger);
      // Only the effective user changes. It is set back even when takeLock fails, because the
      // later steps need the administrator's rights.
      const lock = await takeLock(locked, ignore).finally(() => process.seteuid?.(0));
      lock?.release();
      return lock !== undefined;
    };
    const end = await startListener(place);
    // The stranger's call is denied, which alone does not tell whether anybody listens; the
    // system's list of sockets decides.
    expect(await takeAsStranger()).toBe(false);
    await end();
    // The file is still there and still denies the call, but it is no longer listed, so it does
    // not count.
    expect(await takeAsStranger()).toBe(true);
    rmSync(place, { force: true });
  },
);
