import fs, { cpSync, existsSync, mkdtempSync, renameSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import sqlite from 'node-sqlite3-wasm';
import { readWithRecovery } from '../../shared/sqlite_recovery';
import type { Log } from '../daily_log';
import { outboundMessages, type DocStore } from '../stores/doc_store';
import { legacySources, type LegacySource } from './legacy_records';

/** What SQLite may keep beside a database; the log holds the newest rows. */
const companions = ['', '-wal', '-journal'];

export interface MigrationOptions {
  platformId: string;
  /** The folder of all applications' data. */
  appDataFolder: string;
  stores: DocStore;
  log: Log;
}

/**
 * Takes over the unsent messages of a former client, once. It has to end before the page loads its messages.
 * What fails is tried again at the next start.
 */
export async function migrateDatabase({ platformId, appDataFolder, stores, log }: MigrationOptions): Promise<void> {
  const source = Object.hasOwn(legacySources, platformId) ? legacySources[platformId] : undefined;
  if (source === undefined) return;
  try {
    await stores.loadDatabase(outboundMessages);
    await migrateTable(join(appDataFolder, source.file), source, stores, log);
  } catch (error) {
    log.error(`The messages of the former client could not be taken over: ${String(error)}`);
  }
}

export async function migrateTable(path: string, source: LegacySource, stores: DocStore, log: Log): Promise<void> {
  try {
    statSync(path);
  } catch (error) {
    log.error(`Problem loading table: ${source.table}. ${String(error)}`);
    return;
  }
  log.info(path);
  let areAllStored = true;
  for (const row of readRows(path, source.table)) {
    const message = source.migrateRecord(row);
    if (message === undefined) continue;
    const label = `${String(message['_id'])} (${String(message['type'])})`;
    try {
      // One that an interrupted run stored may have been sent since: it stays as it is.
      const stored = await stores.findOne(outboundMessages, { _id: message['_id'] });
      if (stored === undefined) await stores.insert(outboundMessages, message);
      log.info(`Inserted item ${label}`);
    } catch (error) {
      areAllStored = false;
      log.error(`Could not insert ${label}: ${String(error)}`);
    }
  }
  if (!areAllStored) return;
  for (const companion of companions) {
    if (existsSync(path + companion)) renameSync(path + companion, `${path}-old${companion}`);
  }
}

/** Reads a copy, so that nothing happens to the file when its last writer was interrupted. */
function readRows(path: string, table: string): Record<string, unknown>[] {
  const folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
  try {
    const copy = join(folder, basename(path));
    for (const companion of companions) {
      if (existsSync(path + companion)) cpSync(path + companion, copy + companion);
    }
    const database = new sqlite.Database(copy);
    try {
      database.all('PRAGMA locking_mode=EXCLUSIVE');
      readWithRecovery(fs, `${copy}.lock`, () => database.all('PRAGMA schema_version'));
      return database.all(`SELECT * FROM "${table}"`);
    } finally {
      database.close();
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
