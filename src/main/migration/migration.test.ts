/*
 * Runs the takeover of a former client's messages on real SQLite files in a temporary folder,
 * which serves as the folder of all applications' data and also holds the new store. Each test
 * writes an old file, migrates twice and checks which messages are stored and whether the file was
 * renamed.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import sqlite, { type JSValue } from 'node-sqlite3-wasm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DocStore } from '../stores/doc_store';
import { migrateDatabase } from './migration';

let folder: string;
let stores: DocStore;
const lines: string[] = [];
const log = { info: (text: string) => void lines.push(text), error: (text: string) => void lines.push(text) };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'migration-'));
  stores = new DocStore(join(folder, 'Local'));
  lines.length = 0;
});
afterEach(() => {
  stores.close();
  rmSync(folder, { recursive: true });
});

const macFile = 'com.halvoran.Halvoran/Halvoran.sqlite';
const macColumns = ['ZMID', 'ZMUSERID', 'ZMDATA', 'ZMDELIVERED', 'ZMTIMESTAMP', 'ZMTYPE'];
const windowsFile = 'Halvoran/halvoran-reload-storage-release.db';
const windowsColumns = ['Id', 'UserId', 'SerializedData', 'Sent', 'SentAt', 'Type'];
/**
 * Months count from 0, so this is 2 January, the same instant as the timestamp of message below.
 */
const time = Date.UTC(2020, 0, 2, 3, 4, 5, 6);

/** As a killed client leaves it: the newest rows stand only in the log beside the file. */
function writeLegacyFile(file: string, table: string, columns: string[], rows: JSValue[][]): void {
  const path = join(folder, file);
  mkdirSync(dirname(path), { recursive: true });
  const database = new sqlite.Database(`${path}.tmp`);
  // Exclusive locking has to come before WAL mode: SQLite then needs no shared memory for the
  // log's index.
  database.all('PRAGMA locking_mode=EXCLUSIVE');
  database.all('PRAGMA journal_mode=WAL');
  database.exec(`CREATE TABLE ${table} (${columns.join(', ')})`);
  for (const row of rows) database.run(`INSERT INTO ${table} VALUES (?, ?, ?, ?, ?, ?)`, row);
  // Copied while the database is still open, because closing it would move the log's rows into the
  // file and delete the log.
  cpSync(`${path}.tmp`, path);
  cpSync(`${path}.tmp-wal`, `${path}-wal`);
  database.close();
}

async function readMessages(): Promise<unknown[]> {
  const { parts } = await stores.find('OUTBOUND_MESSAGES', {});
  return parts.flatMap((part): unknown[] => JSON.parse(String(part)));
}

const migrate = (platformId: string) => migrateDatabase({ platformId, appDataFolder: folder, stores, log });
const message = { userId: 'ann', data: { title: 'secret' }, timestamp: '2020-01-02T03:04:05.006Z', type: 'UPDATE' };

test.each([
  ['darwin', macFile, 'ZMESSAGE', macColumns],
  ['win32', windowsFile, 'ClientMessage', windowsColumns],
])('messages of the client for %s are taken over once', async (platformId, file, table, columns) => {
  // Five rows, two survivors: data that is null or broken and a time that can't be read drop the
  // three in the middle. The times of the other two, a number and a text, give the same timestamp.
  writeLegacyFile(file, table, columns, [
    ['a', 'ann', '{"title":"secret"}', 0, time, 'UPDATE'],
    ['no-data', 'ann', null, 0, time, 'UPDATE'],
    ['bad-data', 'ann', '{', 0, time, 'UPDATE'],
    ['bad-time', 'ann', '{}', 0, 'yesterday', 'UPDATE'],
    ['sent', 'ann', '{"title":"secret"}', 1, '2020-01-02T03:04:05.006Z', 'UPDATE'],
  ]);
  await migrate(platformId);
  await migrate(platformId);
  expect(await readMessages()).toEqual([
    { ...message, _id: 'a', delivered: 0 },
    { ...message, _id: 'sent', delivered: 1, sent: true, sentAt: message.timestamp },
  ]);
  expect([existsSync(join(folder, file)), existsSync(join(folder, `${file}-old`))]).toEqual([false, true]);
  expect(lines.join()).not.toContain('secret');
});

test('the file stays for the next start until all its messages are stored', async () => {
  const rows = ['a', 'b', 'c'].map((id) => [id, 'ann', '{"title":"secret"}', 0, time, 'UPDATE']);
  writeLegacyFile(macFile, 'ZMESSAGE', macColumns, rows);
  // Only the first insert fails. The loop goes on with b and c, which makes two stored messages,
  // and the file keeps its name.
  const insert = vi.spyOn(stores, 'insert').mockRejectedValueOnce(new Error('The disk is full'));
  await migrate('darwin');
  expect(existsSync(join(folder, macFile))).toBe(true);
  expect(await readMessages()).toHaveLength(2);
  insert.mockRestore();
  // Now b and c are found by their _id and left alone; a is inserted, which makes three.
  await migrate('darwin');
  expect(existsSync(join(folder, macFile))).toBe(false);
  expect(await readMessages()).toHaveLength(3);
});
