import { createHash, timingSafeEqual } from 'node:crypto';
import { rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { DataFaultError } from '../../shared/data_faults';
import { lockAddress } from '../../shared/lock_address';

/** How long a start waits for an instance that is closing or doesn't answer. */
const waitMs = 10_000;
const answerMs = 3000;

export interface InstanceLock {
  /** From now on later starts wait for the end of this instance in place of handing over to it. */
  markClosing(): void;
  /** Lets a later start take the lock although this process goes on. */
  release(): void;
}

/**
 * One program for each user-data folder. The first to listen holds the lock; it hears the command line of every later
 * start. `secret` is known to this user alone. No answer: another instance holds the lock and has been told.
 */
export async function requestSingleInstanceLock(
  folder: string,
  secret: string,
  args: readonly string[],
  onSecondInstance: (args: string[]) => void,
): Promise<InstanceLock | undefined> {
  const name = `zuvo-${createHash('sha256').update(`${folder} ${secret}`).digest('hex').slice(0, 32)}`;
  const address = lockAddress(name, process.platform, homedir());
  // An earlier version that still runs has its lock there. The system clears that folder.
  const former = process.platform === 'darwin' ? join(tmpdir(), name) : undefined;
  const deadline = Date.now() + waitMs;
  let isClosing = false;
  const receiveArgs = (given: string[]): boolean => {
    if (!isClosing) onSecondInstance(given);
    return !isClosing;
  };
  while (Date.now() < deadline) {
    let answer = former === undefined ? 'nobody' : await handOver(former, secret, args);
    if (answer === 'nobody') {
      const server = await tryListen(address, secret, receiveArgs).catch((error: unknown) => {
        if (former === undefined) throw error;
        // On some network drives, where a home may lie, nobody can listen.
        rmSync(former, { force: true });
        return tryListen(former, secret, receiveArgs);
      });
      if (server) return { markClosing: () => void (isClosing = true), release: () => void server.close() };
      const asked = fileNumber(address);
      answer = await handOver(address, secret, args);
      // Left behind by a program that was killed, unless another start has just put its own there. Names of pipes and
      // abstract names go with their program.
      if (answer === 'nobody' && process.platform === 'darwin' && fileNumber(address) === asked)
        rmSync(address, { force: true });
    }
    if (answer === 'taken') return undefined;
    await wait(50);
  }
  throw new DataFaultError('inUse', folder, 'Another instance is running, but does not answer');
}

const fileNumber = (path: string): number | undefined =>
  path.startsWith('/') ? statSync(path, { throwIfNoEntry: false })?.ino : undefined;

function tryListen(
  address: string,
  secret: string,
  receiveArgs: (args: string[]) => boolean,
): Promise<Server | undefined> {
  const server = createServer((socket) => receive(socket, secret, receiveArgs));
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(undefined);
      else reject(error);
    });
    server.listen(address, () => {
      server.unref();
      resolve(server);
    });
  });
}

function receive(socket: Socket, secret: string, receiveArgs: (args: string[]) => boolean): void {
  let text = '';
  socket.setEncoding('utf8');
  socket.on('error', () => socket.destroy());
  socket.on('data', (part: string) => {
    text += part;
    if (text.length > 1_000_000) socket.destroy();
    if (!text.endsWith('\n')) return;
    const [given = '', ...args] = text.slice(0, -1).split('\0');
    if (!isSame(given, secret)) socket.destroy();
    else socket.end(receiveArgs(args) ? 'taken' : 'closing');
  });
}

function handOver(
  address: string,
  secret: string,
  args: readonly string[],
): Promise<'taken' | 'closing' | 'nobody' | 'silent'> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${[secret, ...args].join('\0')}\n`));
    socket.setTimeout(answerMs, () => socket.destroy());
    socket.on('data', (data) => resolve(data.toString() === 'taken' ? 'taken' : 'closing'));
    socket.on('error', () => resolve('nobody'));
    socket.on('close', () => resolve('silent'));
  });
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
