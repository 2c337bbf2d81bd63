import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { connect, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { DataFaultError } from '../../shared/data_faults';
import { lockName, lockPlaces, takeLock } from '../../shared/node/process_lock';

/** How long a start waits for an instance that is closing or doesn't answer. */
const waitMs = 10_000;
const answerMs = 3000;

export interface InstanceLock {
  /** While it is closing, later starts wait for the end of this instance in place of handing over to it. */
  markClosing(isClosing: boolean): void;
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
  const locked = { folder, name: lockName('zuvo', `${folder} ${secret}`, 32) };
  const deadline = Date.now() + waitMs;
  let isClosing = false;
  const receiveArgs = (given: string[]): boolean => {
    if (!isClosing) onSecondInstance(given);
    return !isClosing;
  };
  while (Date.now() < deadline) {
    const lock = await takeLock(locked, (socket) => void receive(socket, secret, receiveArgs));
    if (lock) return { markClosing: (isNow) => void (isClosing = isNow), release: () => lock.release() };
    for (const place of lockPlaces(locked)) if (await handOver(place, secret, args)) return undefined;
    await wait(50);
  }
  throw new DataFaultError('inUse', folder, 'Another instance is running, but does not answer');
}

/*
 * Anybody may listen where an instance is looked for, and call where one listens. So both sides prove that they know the
 * secret, each by signing what the other has just made up:
 *
 *     caller:  its challenge
 *     holder:  the signed challenge, and one of its own
 *     caller:  that one signed, with the arguments
 *     holder:  "taken", or "closing"
 */
const sign = (secret: string, side: 'caller' | 'holder', challenge: string): string =>
  createHmac('sha256', secret).update(`${side} ${challenge}`).digest('hex');

const makeChallenge = (): string => randomBytes(16).toString('hex');

async function receive(socket: Socket, secret: string, receiveArgs: (args: string[]) => boolean): Promise<void> {
  const lines = linesOf(socket);
  const [given = ''] = await lines.next();
  const challenge = makeChallenge();
  send(socket, [sign(secret, 'holder', given), challenge]);
  const [proof = '', ...args] = await lines.next();
  if (isSame(proof, sign(secret, 'caller', challenge))) {
    send(socket, [receiveArgs(args.map(decodeURIComponent)) ? 'taken' : 'closing']);
  }
  socket.end();
}

/** Whether somebody who knows the secret has taken the arguments. */
async function handOver(place: string, secret: string, args: readonly string[]): Promise<boolean> {
  const socket = connect(place);
  const lines = linesOf(socket);
  const challenge = makeChallenge();
  send(socket, [challenge]);
  const [proof = '', given = ''] = await lines.next();
  const isOurs = isSame(proof, sign(secret, 'holder', challenge));
  if (isOurs) send(socket, [sign(secret, 'caller', given), ...args.map(encodeURIComponent)]);
  const [answer] = isOurs ? await lines.next() : [];
  socket.destroy();
  return answer === 'taken';
}

const send = (socket: Socket, parts: readonly string[]): void => void socket.write(`${parts.join('\0')}\n`);

/** What the other side says, line by line; an empty line once it is gone. */
function linesOf(socket: Socket): { next(): Promise<string[]> } {
  let text = '';
  let wake = (): void => undefined;
  socket.setEncoding('utf8');
  socket.setTimeout(answerMs, () => socket.destroy());
  socket.on('error', () => socket.destroy());
  socket.on('close', () => wake());
  socket.on('data', (part: string) => {
    text += part;
    if (text.length > 1_000_000) socket.destroy();
    wake();
  });
  return {
    async next() {
      while (!text.includes('\n') && !socket.destroyed) await new Promise<void>((resolve) => (wake = resolve));
      const end = text.indexOf('\n');
      const line = text.slice(0, Math.max(end, 0));
      text = text.slice(end + 1);
      return line.split('\0');
    },
  };
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
