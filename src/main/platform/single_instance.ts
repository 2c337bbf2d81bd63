import { createHash, timingSafeEqual } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { DataFaultError } from '../../shared/data_faults';

/** How long a start waits for an instance that is closing or doesn't answer. */
const waitMs = 10_000;
const answerMs = 3000;

export interface InstanceLock {
  /** From now on later starts wait for the end of this instance in place of handing over to it. */
  markClosing(): void;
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
  const address = lockAddress(folder, secret);
  const deadline = Date.now() + waitMs;
  let isClosing = false;
  const receiveArgs = (given: string[]): boolean => {
    if (!isClosing) onSecondInstance(given);
    return !isClosing;
  };
  while (Date.now() < deadline) {
    if (await tryListen(address, secret, receiveArgs)) return { markClosing: () => void (isClosing = true) };
    const answer = await handOver(address, secret, args);
    if (answer === 'taken') return undefined;
    // Left behind by a program that was killed. Names of pipes and abstract names go with their program.
    if (answer === 'nobody' && process.platform === 'darwin') await rm(address, { force: true });
    await wait(50);
  }
  throw new DataFaultError('inUse', folder, 'Another instance is running, but does not answer');
}

function lockAddress(folder: string, secret: string): string {
  const name = `zuvo-${createHash('sha256').update(`${folder} ${secret}`).digest('hex').slice(0, 32)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  return process.platform === 'linux' ? `\0${name}` : join(tmpdir(), name);
}

function tryListen(address: string, secret: string, receiveArgs: (args: string[]) => boolean): Promise<boolean> {
  const server = createServer((socket) => receive(socket, secret, receiveArgs));
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    });
    server.listen(address, () => {
      server.unref();
      resolve(true);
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
