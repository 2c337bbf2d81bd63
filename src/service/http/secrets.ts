import { createHash, createHmac, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { hasLeft, Line } from './line';
import { Turns } from './turns';

export const newToken = (): string => randomBytes(32).toString('base64url');
/** Tokens have all the randomness there is: one round is enough. */
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('hex');

/** Costs an attacker about a tenth of a second a guess, with 32 MB of memory. */
const cost = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 };

/** Half of the threads that also read files: downloads go on whatever is tried. Whoever waits is served within a second. */
const line = new Line({ atOnce: 2, places: 16 });
/** For computers on which an account was signed in before: neither a flood of guesses nor one of other accounts is in their way. */
const turns = new Turns();

const scrypted = (password: string, salt: string): Promise<Buffer> =>
  new Promise((resolve, reject) => {
    scrypt(password.normalize('NFKC'), salt, 32, cost, (error, key) => (error ? reject(error) : resolve(key)));
  });

function derive(password: string, salt: string, left: AbortSignal, ownerId?: string): Promise<Buffer> {
  if (ownerId === undefined) return line.pass(left, () => scrypted(password, salt));
  return turns.take(ownerId, () => (left.aborted ? Promise.reject(hasLeft()) : scrypted(password, salt)));
}

/** The signal tells that the caller has left: nothing is worked out for nobody. */
export async function hashPassword(password: string, left: AbortSignal): Promise<string> {
  const salt = randomBytes(16).toString('base64url');
  return `${salt}.${(await derive(password, salt, left)).toString('base64url')}`;
}

const nobody = `${randomBytes(16).toString('base64url')}.${randomBytes(32).toString('base64url')}`;

/**
 * Takes as long for an account that doesn't exist, so that nobody learns which addresses have one. The owner is named where this is
 * known to be one of their own computers.
 */
export async function isPassword(
  password: string,
  stored = nobody,
  left: AbortSignal,
  ownerId?: string,
): Promise<boolean> {
  const [salt = '', key = ''] = stored.split('.');
  return timingSafeEqual(await derive(password, salt, left, ownerId), Buffer.from(key, 'base64url'));
}

const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';

/** The form in which authenticator apps take their secret. */
export function newAppSecret(): string {
  return [...randomBytes(32)].map((byte) => alphabet[byte % 32]).join('');
}

function secretBytes(secret: string): Buffer {
  const bits = Array.from(secret, (letter) => alphabet.indexOf(letter).toString(2).padStart(5, '0')).join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
}

const stepMs = 30_000;

export function appCode(secret: string, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const digest = createHmac('sha1', secretBytes(secret)).update(counter).digest();
  const offset = (digest.at(-1) ?? 0) & 15;
  return String((digest.readUInt32BE(offset) & 0x7fffffff) % 1_000_000).padStart(6, '0');
}

/** The step whose code was given: the current one or a neighbour, and never one that was used before. */
export function stepOfCode(secret: string, code: string, now: number, lastStep = 0): number | undefined {
  const current = Math.floor(now / stepMs);
  return [current, current - 1, current + 1].find((step) => step > lastStep && appCode(secret, step) === code);
}

const inGroups = (letters: string): string => letters.replace(/^(.{5})/, '$1-');

/** Ten letters each from ten, in two groups to read them by. */
export const newRecoveryCodes = (): string[] =>
  Array.from({ length: 8 }, () => inGroups(randomBytes(5).toString('hex')));

/** However somebody types the groups. */
export const recoveryCodeOf = (typed: string): string => inGroups(typed.replaceAll(/[^a-z0-9]/gi, '').toLowerCase());
