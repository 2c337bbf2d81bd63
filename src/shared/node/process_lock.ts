import { createHash } from 'node:crypto';
import { lstatSync, openSync, readdirSync, readFileSync, readlinkSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';

/** Bytes. Of a longer path the end would be cut off, and the lock be that of another folder. */
const longestPath = 103;

export interface ProcessLock {
  release(): void;
}

/** A folder that only one process may have, and the name under which earlier versions hold it. */
export interface Locked {
  folder: string;
  name: string;
  /** That of still earlier ones, if it was another. */
  firstName?: string;
}

/**
 * Takes the folder for this process. The lock is a place where the process listens: it is free when the process has
 * ended, however it died, unlike a file with a process number. No answer: another one has the folder.
 */
export async function takeLock(locked: Locked, onCall: (socket: Socket) => void): Promise<ProcessLock | undefined> {
  const { platform } = process;
  const [place = '', spare] = lockPlaces(locked);
  const trusted = trustedUsers(locked.folder);
  const isTrusted = (file: string): boolean =>
    platform === 'win32' || trusted.has(lstatSync(file, { throwIfNoEntry: false })?.uid);
  for (const first of firstPlaces(locked)) if (isTrusted(first) && (await answers(first))) return undefined;
  // On some drives nobody can listen.
  const server = await listen(place, onCall).catch((error: unknown) => {
    if (spare === undefined) throw error;
    return listen(spare, onCall);
  });
  if (!server) return undefined;
  const servers = [server];
  const release = (): void => {
    process.off('exit', release);
    servers.forEach((server) => server.close());
  };
  // For earlier versions, which look only there, each in the form of its Node.js. Whoever took such a name before is judged
  // below.
  const names = platform === 'linux' ? [abstractName(locked.name), `\0${locked.name}`] : [];
  for (const former of [...names, ...firstPlaces(locked)]) {
    const another = await listen(former, onCall).catch(() => undefined);
    if (another) servers.push(another);
  }
  if (platform === 'linux' && isNameHeld(locked.name, trusted)) {
    release();
    return undefined;
  }
  // A file that stays behind does no harm, but would be copied with the folder.
  process.once('exit', release);
  return { release };
}

/** Where the process that has the folder can be called. Others may listen at some: it has to prove who it is. */
export function lockPlaces({ folder, name }: Locked): string[] {
  if (process.platform === 'win32') return [`\\\\.\\pipe\\${name}`];
  // No system clears these places, and they are the same in every terminal.
  if (process.platform === 'darwin')
    return [join(homedir(), 'Library/Application Support', name.slice(0, 20)), join(tmpdir(), name)];
  return [join(shortPath(folder), 'in-use'), abstractName(name)];
}

/** Where the first versions have their lock. The system clears these folders, and everybody can write there. */
function firstPlaces({ name, firstName }: Locked): string[] {
  if (process.platform === 'win32') return firstName === undefined ? [] : [`\\\\.\\pipe\\${firstName}`];
  const names = firstName === undefined ? [] : [`${firstName}.sock`];
  if (process.platform === 'darwin') names.push(name);
  // A service that the system starts may have another folder than a terminal.
  return [...new Set([tmpdir(), '/tmp'])].flatMap((folder) => names.map((file) => join(folder, file)));
}

/** Whose word counts where everybody can write: the folder's owner, this user and the administrator. */
const trustedUsers = (folder: string): ReadonlySet<number | undefined> =>
  new Set([0, process.getuid?.(), statSync(folder).uid]);

const openFolders = new Map<string, number>();

/** While a folder is open, it has a short path as well. It stays open, for its lock is removed by that path. */
function shortPath(folder: string): string {
  if (Buffer.byteLength(join(folder, 'in-use')) <= longestPath) return folder;
  const open = openFolders.get(folder) ?? openSync(folder, 'r');
  openFolders.set(folder, open);
  return `/proc/self/fd/${open}`;
}

/** A name that goes with its process. Older versions of Node.js fill it up like this, later ones take it as it is. */
const abstractName = (name: string): string => `\0${name}`.padEnd(108, '\0');

/** No answer: somebody listens there already. */
async function listen(place: string, onCall: (socket: Socket) => void): Promise<Server | undefined> {
  const server = await tryListen(place, onCall);
  if (server || !place.startsWith('/')) return server;
  const found = fileMark(place);
  if (await answers(place)) return undefined;
  // Left behind by a process that was killed, unless another start has just put its own there.
  if (fileMark(place) === found) rmSync(place, { force: true });
  return tryListen(place, onCall);
}

function tryListen(place: string, onCall: (socket: Socket) => void): Promise<Server | undefined> {
  const server = createServer(onCall);
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(undefined);
      else reject(error);
    });
    // Whoever may enter the folder may ask, such as its owner while an administrator has it.
    const isFile = place.startsWith('/');
    server.listen({ path: place, readableAll: isFile, writableAll: isFile }, () => {
      server.unref();
      resolve(server);
    });
  });
}

/** The number of a file that is gone is given to the next one. */
function fileMark(path: string): string | undefined {
  const file = statSync(path, { throwIfNoEntry: false });
  return file && `${file.ino} ${file.mtimeMs}`;
}

const answers = (place: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(place, () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code === 'EACCES' ? isListedAt(place) : code !== 'ECONNREFUSED' && code !== 'ENOENT'),
    );
  });

/** Linux tells whether anybody listens at a file that only its owner may call. Elsewhere that has to be assumed. */
function isListedAt(place: string): boolean {
  const list = listSockets();
  return list === '' || list.includes(` ${place}\n`);
}

const listSockets = (): string => attempt(() => readFileSync('/proc/net/unix', 'utf8'), '');

/**
 * Whether another process of a trusted user has the name that earlier versions use. Everybody on the machine can read and
 * take such names.
 */
function isNameHeld(name: string, trusted: ReadonlySet<number | undefined>): boolean {
  const sockets = new Set<string>();
  for (const line of listSockets().split('\n')) {
    const [inode, path] = line.split(/ +/).slice(-2);
    // The signs that fill a name up are shown as "@".
    if (inode !== undefined && path?.startsWith(`@${name}`) && !/[^@]/.test(path.slice(name.length + 1)))
      sockets.add(`socket:[${inode}]`);
  }
  for (const socket of socketsOf('self')) sockets.delete(socket);
  if (sockets.size === 0) return false;
  return readdirSync('/proc').some(
    (id) =>
      /^\d+$/.test(id) &&
      trusted.has(statSync(`/proc/${id}`, { throwIfNoEntry: false })?.uid) &&
      socketsOf(id).some((socket) => sockets.has(socket)),
  );
}

/** Processes and files may end while they are asked, and the system may keep what it knows of them to itself. */
function attempt<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    return otherwise;
  }
}

function socketsOf(processId: string): string[] {
  const folder = `/proc/${processId}/fd`;
  return attempt(() => readdirSync(folder), []).map((file) => attempt(() => readlinkSync(join(folder, file)), ''));
}

/** A short name for what identifies something. */
export const lockName = (kind: string, text: string, length: number): string =>
  `${kind}-${createHash('sha256').update(text).digest('hex').slice(0, length)}`;
