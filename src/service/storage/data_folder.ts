import { createHash } from 'node:crypto';
import { mkdirSync, realpathSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SqliteStorage } from './sqlite_storage';

export interface DataFolder {
  storage: SqliteStorage;
  uploads: string;
  close(): void;
}

/**
 * Opens the folder with the service's data. Only one process may: the guard is a socket, which ends with its process
 * however that dies, unlike a file with a process number.
 */
export async function openDataFolder(folder: string): Promise<DataFolder> {
  const uploads = join(folder, 'uploads');
  mkdirSync(uploads, { recursive: true, mode: 0o700 });
  const guard = await guardFolder(realpathSync(folder));
  const file = join(folder, 'service.db');
  // A killed process leaves SQLite's lock behind; the guard says that nobody holds it.
  rmSync(`${file}.lock`, { recursive: true, force: true });
  const storage = new SqliteStorage(file);
  return {
    storage,
    uploads,
    close: () => {
      storage.close();
      guard.close();
    },
  };
}

async function guardFolder(folder: string): Promise<Server> {
  const name = `service-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`;
  const path = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`);
  if (await answers(path)) throw new Error(`Another service is running on the data in ${folder}`);
  if (process.platform !== 'win32') rmSync(path, { force: true });
  const server = createServer((socket) => socket.destroy());
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(path, resolve);
  });
  server.unref();
  return server;
}

const answers = (path: string): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(path);
    socket.once('connect', () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });
