/** As much of `node:fs` as is needed here; the module itself, whose functions the database library calls by name. */
interface Files {
  accessSync: (path: string, mode?: number) => void;
}

/**
 * Makes the first read of a database file, at which SQLite takes back what a killed program had half written.
 *
 * The library's files tell by a folder beside the database whether somebody is writing, and they count their own lock as
 * somebody else's. SQLite then leaves the journal alone and goes on with a damaged file. So for this one read the folder
 * is not there. The caller has made sure that no other program has the file open. `lock` is the folder's whole path.
 */
export function readWithRecovery(files: Files, lock: string, read: () => void): void {
  const { accessSync } = files;
  files.accessSync = (path, mode) => {
    if (path === lock) throw new Error('not there');
    accessSync(path, mode);
  };
  try {
    read();
  } finally {
    files.accessSync = accessSync;
  }
}
