import { accessSync, constants, existsSync, mkdirSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DataFaultError } from '../../shared/data_faults';
import { lockName, takeLock, type ProcessLock } from '../../shared/node/process_lock';
import type { RecordArea } from '../core/storage';
import { SqliteStorage } from './sqlite_storage';

export interface DataFolder {
  storage: SqliteStorage;
  uploads: string;
  close(): void;
}

const markText = `service.db holds accounts. When it is missing, no new one is begun in its place:
put a backup back, or move this whole folder away to begin anew.
`;

/** Beside a file that holds an account stands a mark, so that its loss is not taken for a first start. */
class MarkedStorage extends SqliteStorage {
  readonly #mark: string;
  #isMarked = false;

  constructor(file: string, mark: string) {
    super(file);
    this.#mark = mark;
    if (this.findRecords('account', '').length > 0) this.#keepMark();
  }

  override writeRecord(area: RecordArea, key: string, value: string | undefined): void {
    if (area === 'account') this.#keepMark();
    super.writeRecord(area, key, value);
  }

  #keepMark(): void {
    if (!this.#isMarked && !existsSync(this.#mark)) writeFileSync(this.#mark, markText, { flush: true });
    this.#isMarked = true;
  }
}

/**
 * Opens the folder with the service's data. Only one process may: the guard is a socket, which ends with its process
 * however that dies, unlike a file with a process number. `whenTaken` runs once the folder is this process's, before anything in
 * it is touched.
 */
export async function openDataFolder(
  folder: string,
  whenTaken: () => Promise<void> = () => Promise.resolve(),
): Promise<DataFolder> {
  const uploads = join(folder, 'uploads');
  mkdirSync(uploads, { recursive: true, mode: 0o700 });
  // The database library would only say that the file is locked.
  accessSync(folder, constants.W_OK);
  const guard = await guardFolder(realpathSync(folder));
  await whenTaken().catch((error: unknown) => {
    guard.release();
    throw error;
  });
  const file = join(folder, 'service.db');
  const mark = join(folder, 'has-accounts.txt');
  if (!statSync(file, { throwIfNoEntry: false })?.size && existsSync(mark)) {
    guard.release();
    throw new DataFaultError('missing', file, `${file} is missing, which held accounts. ${markText}`);
  }
  // A killed process leaves SQLite's lock behind; the guard says that nobody holds it.
  rmSync(`${file}.lock`, { recursive: true, force: true });
  const storage = new MarkedStorage(file, mark);
  return {
    storage,
    uploads,
    close: () => {
      storage.close();
      guard.release();
    },
  };
}

async function guardFolder(folder: string): Promise<ProcessLock> {
  const { dev, ino } = statSync(folder);
  // Containers may share their network's names, and have different folders with the same path.
  const name = lockName('service', `${folder} ${dev} ${ino}`, 16);
  const firstName = lockName('service', folder, 16);
  const lock = await takeLock({ folder, name, firstName }, (socket) => socket.destroy());
  if (!lock) throw new DataFaultError('inUse', folder, `Another service is running on the data in ${folder}`);
  return lock;
}
