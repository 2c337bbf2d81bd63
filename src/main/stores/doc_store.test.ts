import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import sqlite from 'node-sqlite3-wasm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DocStore } from './doc_store';
import { DocumentFile } from './document_file';

let folder: string;
let stores: DocStore;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'stores-'));
  stores = new DocStore(folder);
  await stores.loadDatabase('TASK');
});
afterEach(() => {
  stores.close();
  rmSync(folder, { recursive: true });
});

async function findAll(query: object = {}): Promise<unknown[]> {
  const { parts } = await stores.find('TASK', query);
  return parts.flatMap((part): unknown[] => JSON.parse(String(part)));
}

const tasks = [
  { _id: 'a', userId: 'ann', title: 'One' },
  { _id: 'b', userId: 'ben', title: "Two '; DROP TABLE documents; --" },
  { _id: 'c', title: '日本\u0000\ud800', done: false },
];

test.each([
  ['all', {}, ['a', 'b', 'c']],
  ['an id', { _id: 'b' }, ['b']],
  ['ids, each once', { _id: { $in: ['c', 'a', 'c', 'x'] } }, ['c', 'a']],
  ['a field', { userId: 'ben' }, ['b']],
  ['another value than a given one', { userId: { $ne: 'ann' } }, ['b', 'c']],
  ['an id and a field', { _id: 'a', userId: 'ben' }, []],
])('a query finds documents by %s', async (_how, query, ids) => {
  await stores.insert('TASK', tasks);
  expect(await findAll(query)).toEqual(ids.map((id) => tasks.find((task) => task._id === id)));
});

test('a copy set aside holds all that was asked for before, and stays as it is', async () => {
  const writing = stores.insert('TASK', tasks);
  const copy = stores.copyAside();
  await writing;
  await stores.remove('TASK', {});
  const aside = new DocStore(copy);
  await aside.loadDatabase('TASK');
  expect(JSON.parse(String((await aside.find('TASK', {})).parts[0]))).toEqual(tasks);
  expect(await findAll()).toEqual([]);
  aside.close();
  rmSync(copy, { recursive: true });
});

test('a copy that can not be made whole is none', () => {
  mkdirSync(join(folder, 'odd'));
  expect(() => stores.copyAside()).toThrow('odd');
  const name = basename(folder);
  expect(readdirSync(dirname(folder)).filter((other) => other.startsWith(name))).toEqual([name]);
});

test('an unknown operator fails instead of matching everything', async () => {
  await stores.insert('TASK', tasks);
  await expect(stores.remove('TASK', { _id: { $nin: ['a'] } })).rejects.toThrow('$nin');
  await expect(stores.update('TASK', {}, { $inc: { n: 1 } })).rejects.toThrow('$inc');
  expect(await findAll()).toHaveLength(3);
});

test('a long list comes whole and in order, in parts that stay short where documents grow long', async () => {
  const documents = Array.from({ length: 700 }, (_, n) => ({ _id: `id${n}`, text: 'é'.repeat(n < 400 ? 1 : 5000) }));
  await stores.insert('TASK', documents);
  expect(await findAll()).toEqual(documents);
  const { parts } = await stores.find('TASK', {});
  expect(Math.max(...parts.map((part) => part.length))).toBeLessThan(1_100_000);
});

test('updates set fields, replace a document, or insert one where allowed', async () => {
  await stores.insert('TASK', tasks);
  await stores.update('TASK', { _id: { $in: ['a', 'b'] } }, { $set: { sent: true } });
  await stores.update('TASK', { _id: 'c' }, { _id: 'c', title: 'Three' }, { upsert: true });
  await stores.update('TASK', { _id: 'd' }, { _id: 'd' }, { upsert: true });
  await stores.update('TASK', { _id: 'e' }, { _id: 'e' });
  expect(await findAll()).toEqual([
    { ...tasks[0], sent: true },
    { ...tasks[1], sent: true },
    { _id: 'c', title: 'Three' },
    { _id: 'd' },
  ]);
  expect(await stores.findOne('TASK', { _id: 'e' })).toBeUndefined();
});

test('a list with a taken id is not stored at all, and what was asked beside it is', async () => {
  const many = Array.from({ length: 3000 }, (_value, index) => ({ _id: `n${index}`, text: 'x'.repeat(500) }));
  const results = await Promise.allSettled([
    stores.insert('TASK', { _id: 'a' }),
    stores.insert('TASK', [...many, { _id: 'a' }]),
    stores.insert('TASK', { _id: 'b' }),
  ]);
  expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect(await findAll()).toEqual([{ _id: 'a' }, { _id: 'b' }]);
});

test('what can not be committed fails, and costs nothing that was there before', async () => {
  await stores.insert('TASK', tasks);
  vi.spyOn(DocumentFile.prototype, 'commit').mockImplementationOnce(() => {
    throw new Error('database or disk is full');
  });
  await expect(stores.remove('TASK', {})).rejects.toThrow('full');
  expect(await findAll()).toEqual(tasks);
});

test('what was asked for before the end is stored', async () => {
  const insertion = stores.insert('TASK', tasks);
  stores.close();
  await insertion;
  stores = new DocStore(folder);
  await stores.loadDatabase('TASK');
  expect(await findAll()).toEqual(tasks);
});

test('a database loaded twice keeps what was asked between', async () => {
  const insertion = stores.insert('TASK', tasks);
  await stores.loadDatabase('TASK');
  await insertion;
  expect(await findAll()).toHaveLength(3);
});

test('what was read ahead is answered, but never after a change', async () => {
  await stores.insert('TASK', tasks);
  for (const isChanged of [false, true]) {
    stores.close();
    stores = new DocStore(folder);
    await stores.readAhead();
    if (isChanged) void stores.remove('TASK', { _id: 'a' });
    expect(await findAll()).toEqual(tasks.slice(isChanged ? 1 : 0));
  }
});

test('what changes while it is read ahead is answered as it is by then', async () => {
  await stores.insert(
    'TASK',
    Array.from({ length: 500 }, (_, n) => ({ _id: `id${n}`, text: 'x'.repeat(500) })),
  );
  stores.close();
  stores = new DocStore(folder);
  const reading = stores.readAhead();
  await nextTurn();
  void stores.remove('TASK', { _id: 'id0' });
  await reading;
  expect(await findAll()).toHaveLength(499);
});

test('removed texts no longer lie in the file, which shrinks', async () => {
  const secrets = Array.from({ length: 500 }, (_value, index) => ({ _id: `s${index}`, text: 'secret'.repeat(100) }));
  await stores.insert('TASK', [...secrets, { _id: 'kept' }]);
  const file = join(folder, 'TASK.db');
  const fullSize = statSync(file).size;
  expect(await stores.remove('TASK', { _id: { $ne: 'kept' } })).toBe(500);
  expect(readFileSync(file).includes('secretsecret')).toBe(false);
  expect(readFileSync(`${file}-journal`).includes('secretsecret')).toBe(false);
  expect(statSync(file).size).toBeLessThan(fullSize / 5);
  expect(await findAll()).toEqual([{ _id: 'kept' }]);
});

test('names that are no database, and databases that were not loaded, are refused', async () => {
  await expect(stores.loadDatabase('../TASK')).rejects.toThrow('No name');
  await expect(stores.insert('PAPER', { _id: 'a' })).rejects.toThrow('PAPER is not loaded');
});

test.each(['OUTBOUND_MESSAGES', 'STORE', 'LASTING'])(
  'a file of %s that is no database is reported once, and kept',
  async (name) => {
    const text = 'no database, but perhaps of use to somebody';
    writeFileSync(join(folder, `${name}.db`), text);
    await expect(stores.loadDatabase(name)).rejects.toThrow('not a database');
    const loss = await stores.loadDatabase(name);
    await stores.insert(name, { _id: 'a' });
    const kept = readdirSync(folder).filter((file) => file.endsWith('.damaged'));
    expect(loss).toEqual({ keptFile: join(folder, kept[0] ?? '') });
    expect(kept.map((file) => readFileSync(join(folder, file), 'utf8'))).toEqual([text]);
  },
);

test.each([
  ['from its first page on', 0, 'not a database', false],
  ['somewhere inside', 4096 * 2, 'malformed', false],
  ['far inside, and loaded before that is found,', 4096 * 40, 'malformed', true],
])('a database of entities that is damaged %s begins anew', async (_where, at, failure, isLoadedMeanwhile) => {
  await stores.insert(
    'TASK',
    Array.from({ length: 500 }, (_, n) => ({ _id: `id${n}`, text: 'x'.repeat(500) })),
  );
  stores.close();
  const file = join(folder, 'TASK.db');
  const bytes = readFileSync(file);
  writeFileSync(file, bytes.fill('x', at, at + 4096 * 20));
  stores = new DocStore(folder);
  const reading = stores.readAhead();
  if (isLoadedMeanwhile) await nextTurn();
  else await reading;
  const loading = stores.loadDatabase('TASK');
  await reading;
  await expect(loading.then(() => findAll())).rejects.toThrow(failure);
  await stores.loadDatabase('TASK');
  await stores.insert('TASK', tasks);
  expect(await findAll()).toHaveLength(3);
});

test('inserted documents are answered with their new ids', async () => {
  const { parts } = await stores.insert('TASK', [{ key: 'a' }, { _id: 'b' }, { key: 'c' }]);
  expect(parts.flatMap((part): unknown[] => JSON.parse(String(part)))).toEqual(await findAll());
  expect(await findAll({ key: 'c' })).toEqual([{ _id: expect.stringMatching(/^[0-9a-f-]{36}$/), key: 'c' }]);
});

test('what a killed program had half written is taken back', async () => {
  const documents = Array.from({ length: 300 }, (_value, index) => ({ _id: `d${index}`, text: 'x'.repeat(2000) }));
  await stores.insert('TASK', documents);
  stores.close();
  const writer = new sqlite.Database(join(folder, 'TASK.db'));
  // With so little room changed pages reach the file long before the end of the transaction.
  writer.exec(`PRAGMA cache_size = 1; BEGIN; UPDATE documents SET json = replace(json, 'x', 'y')`);
  const killed = join(folder, 'killed');
  mkdirSync(killed);
  for (const name of ['TASK.db', 'TASK.db-journal']) cpSync(join(folder, name), join(killed, name));
  writer.close();

  stores = new DocStore(killed);
  await stores.loadDatabase('TASK');
  expect(await findAll()).toEqual(documents);
});

test('a lock that a killed program left does not keep the next one out', async () => {
  await stores.insert('TASK', tasks);
  stores.close();
  mkdirSync(join(folder, 'TASK.db.lock'));
  stores = new DocStore(folder);
  await stores.loadDatabase('TASK');
  expect(await findAll()).toHaveLength(3);
});

test('unsent messages are stored before anything else of their turn', async () => {
  await stores.loadDatabase('OUTBOUND_MESSAGES');
  const order: string[] = [];
  await Promise.all([
    stores.insert('TASK', { _id: 'a' }).then(() => order.push('TASK')),
    stores.insert('OUTBOUND_MESSAGES', { _id: 'm' }).then(() => order.push('OUTBOUND_MESSAGES')),
  ]);
  expect(order).toEqual(['OUTBOUND_MESSAGES', 'TASK']);
});

test('a file that is missing or empty counts as damaged, unless there never was one', async () => {
  expect(await stores.loadDatabase('STORE')).toBeUndefined();
  await stores.loadDatabase('GROUP');
  stores.close();
  rmSync(join(folder, 'TASK.db'));
  writeFileSync(join(folder, 'GROUP.db'), '');
  stores = new DocStore(folder);
  await stores.readAhead();
  for (const name of ['TASK', 'GROUP']) {
    await expect(stores.loadDatabase(name)).rejects.toThrow('missing or empty');
    expect([await stores.loadDatabase(name), await stores.loadDatabase(name)]).toEqual([{}, undefined]);
  }
  expect(await findAll()).toEqual([]);
});
