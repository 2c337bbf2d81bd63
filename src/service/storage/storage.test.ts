/*
 * Checks one storage contract against the implementation in memory and the one on SQLite, then
 * what concerns files: converting old tables, dropping messages in portions, recovery from a
 * half-written transaction, and the guard that openDataFolder keeps on a folder. Within the shared
 * block both implementations go through the same tests with one storage each, and several tests
 * count on what earlier ones left there, so their order matters. The later tests make databases of
 * their own inside one temporary folder, where names must stay distinct.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sqlite from 'node-sqlite3-wasm';
import { afterAll, afterEach, describe, expect, test, vi } from 'vitest';
import { MemoryStorage } from '../core/test_memory_storage';
import { type Link, type Storage, StorageFault } from '../core/storage';
import { wordsOfStored } from '../core/words';
import { openDataFolder } from './data_folder';
import { SqliteStorage } from './sqlite_storage';

const folder = mkdtempSync(join(tmpdir(), 'storage-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));
// The tests of openDataFolder change HOME, TMPDIR and process.platform for the whole process. Left
// in place, these would send later tests to other folders and down the branches of another
// platform.
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

const link = (value: string, sort: string): Link => ({ name: 'TASK.projectId', value, sort });
/**
 * Whether the entity is new is looked up at the moment of writing, so the same helper inserts and
 * updates. Links not named in added or removed stay as they are.
 */
const write = (storage: Storage, id: string, added: Link[], removed: Link[] = [], text = `{"_id":"${id}"}`): void =>
  storage.writeEntity({ id, kind: 'TASK', text }, { isNew: !storage.readEntity(id), added, removed });
/**
 * The query is spread last, so a test can replace the value 'board' by another one or by a list,
 * and add bounds, a limit or an order.
 */
const found = (storage: Storage, query: object = {}): string[] =>
  storage.findEntities({ name: 'TASK.projectId', value: 'board', ...query }).map(({ id }) => id);

/**
 * Messages go while the result of dropMessages is being iterated, not when it is called.
 * Array.from runs it to its end; without that nothing would be sure to be dropped.
 */
const drop = (storage: Storage, before: string): void => void Array.from(storage.dropMessages(before));

/** The simulation believes in the memory, people in the disk: both have to do the same. */
describe.for([
  ['in memory', () => new MemoryStorage()],
  ['on disk', () => new SqliteStorage(join(folder, 'service.db'))],
] as const)('storage %s', ([, open]) => {
  // Opened once for the whole block: 'a', 'b' and 'c' from the first test are still there in the
  // transaction test, and messages of 'ann' pass from that one to the last. New tests should use
  // link values and users of their own.
  const storage: Storage = open();

  test('finds entities by their links in the order asked for', () => {
    write(storage, 'a', [link('board', '3')]);
    write(storage, 'b', [link('board', '1'), link('other', '1')]);
    write(storage, 'c', [link('board', '2')]);
    expect(found(storage)).toEqual(['b', 'c', 'a']);
    expect(found(storage, { isDescending: true, limit: 2 })).toEqual(['a', 'c']);
    // The bounds from and to include their own value, above and below leave it out. With the sorts
    // 1, 2 and 3, both ranges come down to 2, which is 'c'.
    expect([found(storage, { above: '1', to: '2' }), found(storage, { from: '2', below: '3' })]).toEqual([
      ['c'],
      ['c'],
    ]);
    // Trading the link sorted 2 for one sorted 9 moves 'c' from the middle to the end. The text
    // carries a letter beyond ASCII and an escaped null character, which must come back unchanged
    // when the entity is read below.
    write(storage, 'c', [link('board', '9')], [link('board', '2')], '{"changed":"ä\\u0000"}');
    expect(found(storage)).toEqual(['b', 'a', 'c']);
    // A list of values gives one common order, not one after the other. 'b' is linked twice, but
    // both links are sorted 1 and so fall outside the bound; 'a' with 3 and 'c' with 9 remain, the
    // higher first.
    expect(found(storage, { value: ['other', 'board', 'none'], above: '1', isDescending: true, limit: 2 })).toEqual([
      'c',
      'a',
    ]);
    expect([found(storage, { holding: 'changed' }), found(storage, { value: ['board'], holding: 'changed' })]).toEqual([
      ['c'],
      ['c'],
    ]);
    expect(storage.readEntity('c')).toEqual({ id: 'c', kind: 'TASK', text: '{"changed":"ä\\u0000"}' });
    expect(storage.countEntities({ name: 'TASK.projectId', value: 'board' })).toBe(3);
  });

  test('reads single numbers out of entities', () => {
    // Just the first and the last text have a number at the path a, b-1. The others hold a string
    // of digits, null, and a number where an object would have to be, and none of these may be
    // converted or raise an error. The hyphen checks that a key is not taken for an expression.
    const texts = ['{"a":{"b-1":-2.5}}', '{"a":{"b-1":"3"}}', '{"a":{"b-1":null}}', '{"a":4}', '{"a":{"b-1":1e21}}'];
    for (const [index, text] of texts.entries()) write(storage, `n${index}`, [link('numbers', '')], [], text);
    // Sorted by id here, so that the test does not depend on the order in which findNumbers
    // answers.
    const numbers = (): [string, number][] =>
      storage
        .findNumbers({ name: 'TASK.projectId', value: 'numbers', to: '' }, ['a', 'b-1'])
        .map(({ id, number }): [string, number] => [id, number])
        .toSorted(([a], [b]) => (a < b ? -1 : 1));
    expect(numbers()).toEqual([
      ['n0', -2.5],
      ['n4', 1e21],
    ]);
    // What is written later counts as well, unless it is taken back.
    const here = link('numbers', '');
    // Four ways in which a result can change: 'n1' keeps its link and gets a number, 'n4' moves to
    // a sort that the query leaves out, 'n5' is new, and 'n6' has a number but is linked to
    // another value.
    write(storage, 'n1', [], [], texts[0]);
    write(storage, 'n4', [link('numbers', 'archived')], [here], texts[0]);
    write(storage, 'n5', [here], [], texts[4]);
    write(storage, 'n6', [link('elsewhere', '')], [], texts[4]);
    expect(() =>
      storage.transaction(() => {
        // Inside the transaction 'n0' has lost its link, which leaves 'n1' and 'n5'. After the
        // error it has to be back, so a result kept from before the rollback would show below.
        write(storage, 'n0', [], [here]);
        expect(numbers()).toHaveLength(2);
        throw new Error('no');
      }),
    ).toThrow('no');
    expect(numbers()).toEqual([
      ['n0', -2.5],
      ['n1', -2.5],
      ['n5', 1e21],
    ]);
  });

  test('reads the different texts that entities have under a name', () => {
    // Two entities share the text 'a', which is reported once. Null and an absent field give
    // nothing.
    const texts = ['{"on":"a"}', '{"on":"ä"}', '{"on":"a"}', '{"on":""}', '{"on":null}', '{}'];
    for (const [index, text] of texts.entries()) write(storage, `t${index}`, [link(`text${index}`, '')], [], text);
    const value = texts.map((_, index) => `text${index}`);
    expect(storage.findTexts({ name: 'TASK.projectId', value }, 'on').toSorted()).toEqual(['a', 'ä']);
  });

  test('finds what holds all words, best and newest first', () => {
    // Search goes by the words handed over beside the entity, not by its text, which holds no more
    // than the id.
    const put = (id: string, createdAt: string, title: string, rest = ''): void => {
      const words = { title, rest, createdAt };
      const text = `{"_id":"${id}"}`;
      storage.writeEntity({ id, kind: 'TASK', text }, { isNew: true, words, added: [link('wood', '')], removed: [] });
    };
    put('rest', '4', 'buy', 'red roof');
    put('middle', '3', 'the roof is red');
    put('old', '1', 'roof, red');
    put('new', '2', 'roof in red');
    put('half', '5', 'roof');
    const search = (words: string[], limit = 9): string[] =>
      storage.search({ name: 'TASK.projectId', value: ['wood'], to: '', limit }, words).map(({ entity }) => entity.id);
    // 'half' is the newest but lacks 'red', so it is left out. Titles that begin with 'roof' lead,
    // and between those two the later createdAt wins: 'new' with 2 before 'old' with 1. A title
    // with the word further in comes next, and words outside the title come last. The limit cuts
    // after ranking, so 2 keeps the best two.
    expect([search(['roof', 'red']), search(['roof', 'red'], 2), search(['100%'])]).toEqual([
      ['new', 'old', 'middle', 'rest'],
      ['new', 'old'],
      [],
    ]);
  });

  test('takes back what a failed transaction wrote, and only that', () => {
    const texts = ['{"second":true}'];
    // The inner transaction fails and its error is caught inside the outer one, which goes on and
    // commits. The link of 'a', the record 'inner' and the message must vanish while 'outer'
    // stays.
    storage.transaction(() => {
      storage.writeRecord('setting', 'outer', '1');
      expect(() =>
        storage.transaction(() => {
          write(storage, 'a', [], [link('board', '3')]);
          storage.writeRecord('setting', 'inner', '1');
          storage.appendMessages('ann', 2, '2026', texts);
          throw new Error('no');
        }),
      ).toThrow('no');
      // Zero stands for a user without messages. The number 2 is free again, so the same append
      // can be repeated; a trace of the first attempt would make it a duplicate.
      expect(storage.lastNumber('ann')).toBe(0);
      storage.appendMessages('ann', 2, '2026', texts);
    });
    expect(found(storage)).toEqual(['b', 'a', 'c']);
    expect(storage.findRecords('setting', '')).toEqual([{ key: 'outer', text: '1' }]);
    expect(storage.readMessages('ann', 0, 9)).toEqual([{ number: 2, text: '{"second":true}' }]);
  });

  test('gives readers of the same messages any part of them', () => {
    const texts = ['{"a":1}', '{"a":2}', '{"a":3}'];
    storage.appendMessages('dan', 2, '2026', ['{}']);
    // The number given belongs to the first text and the others count on from it, so these three
    // become 3, 4 and 5.
    storage.appendMessages('dan', 3, '2026', texts);
    storage.appendMessages('eve', 2, '2026', texts);
    const told = (user: string, start: number, end?: number): string[] =>
      storage.readMessages(user, start, end).map(({ number, text }) => `${number} ${text}`);
    // Both ends of a range are included, and a missing end means up to the last message. The range
    // from 2 to 3 spans two separate appends; a start before the first message or after the last
    // is no error.
    expect([told('dan', 4, 4), told('dan', 2, 3), told('dan', 5), told('eve', 0, 2), told('eve', 5)]).toEqual([
      ['4 {"a":2}'],
      ['2 {}', '3 {"a":1}'],
      ['5 {"a":3}'],
      ['2 {"a":1}'],
      [],
    ]);
    expect([storage.lastNumber('dan'), storage.lastNumber('eve')]).toEqual([5, 4]);
  });

  test('forgets old messages but goes on counting from them', () => {
    storage.appendMessages('ann', 3, '2026', ['{}']);
    // Both messages of 'ann', 2 and 3, are older than the limit. The last one stays all the same,
    // because the next number is counted from it.
    drop(storage, '2027');
    expect([storage.readMessages('ann', 0, 9).map(({ number }) => number), storage.lastNumber('ann')]).toEqual([
      [3],
      3,
    ]);
  });
});

test('the data of an earlier version are found and told on as those of this one', () => {
  const file = join(folder, 'earlier.db');
  const database = new sqlite.Database(file);
  database.exec(`
    CREATE TABLE messages (
      user TEXT NOT NULL, number INTEGER NOT NULL, at TEXT NOT NULL, text TEXT NOT NULL, PRIMARY KEY (user, number)
    );
    INSERT INTO messages VALUES ('ann', 2, '2025', '{"a":2}'), ('ann', 3, '2026', '{"a":3}'), ('bob', 2, '2025', '{"b":2}');
    CREATE TABLE entities (row INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, text TEXT NOT NULL);
    CREATE TABLE links (
      name TEXT NOT NULL, value TEXT NOT NULL, sort TEXT NOT NULL, entity INTEGER NOT NULL,
      PRIMARY KEY (name, value, sort, entity)
    ) WITHOUT ROWID;
    INSERT INTO entities VALUES (7, 'task', 'TASK', '{"name":"Roof"}'), (8, 'odd', 'TASK', '{}');
    INSERT INTO links VALUES ('TASK.projectId', 'board', '', 7), ('TASK.projectId', 'board', '', 8);
    PRAGMA user_version = 1;
  `);
  database.close();
  // Opening the file has to bring its tables up to date, as user_version is still 1 there. The row
  // numbers 7 and 8 begin above 1, so links survive only if the conversion keeps or maps them.
  const storage = new SqliteStorage(file);
  // Old tables have no words to search by, so they are worked out from the stored entities and
  // noted afterwards. An entity for which wordsOfStored gives nothing is passed over.
  for (const { id } of storage.listEntities(0, 9)) {
    const stored = storage.readEntity(id);
    const words = stored && wordsOfStored(stored);
    if (words) storage.noteWords(id, words);
  }
  const [hit, ...others] = storage.search({ name: 'TASK.projectId', value: 'board' }, ['roof']);
  expect([hit?.entity.id, others]).toEqual(['task', []]);
  expect([storage.lastNumber('ann'), storage.lastNumber('bob'), storage.lastNumber('cat')]).toEqual([3, 2, 0]);
  for (const [user, number] of [
    ['ann', 4],
    ['cat', 2],
  ] as const)
    storage.appendMessages(user, number, '2027', ['{"all":1}']);
  const told = (user: string): string[] => storage.readMessages(user, 0).map(({ text }) => text);
  expect([told('ann'), told('cat')]).toEqual([['{"a":2}', '{"a":3}', '{"all":1}'], ['{"all":1}']]);
  // Message 2 of 'ann' goes. The one of 'bob' is just as old, but it is his last and stays.
  drop(storage, '2026');
  expect([told('ann'), told('bob')]).toEqual([['{"a":3}', '{"all":1}'], ['{"b":2}']]);
  storage.appendMessages('ann', 5, '2028', ['{"a":5}']);
  drop(storage, '2028');
  expect([told('ann'), told('bob'), told('cat')]).toEqual([['{"a":5}'], ['{"b":2}'], ['{"all":1}']]);
  storage.close();
});

test('many old messages go in portions, each of which leaves the rest in order', () => {
  const storage = new SqliteStorage(join(folder, 'many.db'));
  // Times are compared as text, so the padding makes them sort like the numbers they come from:
  // 000999 before 001000.
  const at = (number: number): string => String(number).padStart(6, '0');
  storage.transaction(() => {
    storage.appendMessages('bob', 2, at(1), ['{"last":true}']);
    for (let number = 2; number <= 5000; number++)
      storage.appendMessages('ann', number, at(number), [`{"at":${number}}`]);
  });
  const dropping = storage.dropMessages(at(4900));
  const first = [];
  // Each step of the iterator drops one portion, and reading in between shows that what remains
  // starts without a gap. The 4898 old messages of 'ann' go as 1999, 2001 and 898.
  while (!dropping.next().done) first.push(storage.readMessages('ann', 0)[0]?.number);
  expect(first).toEqual([2001, 4002, 4900]);
  // The message dated exactly at the limit is kept, so 4900 to 5000 makes 101.
  expect(storage.readMessages('ann', 4900)).toHaveLength(101);
  expect(storage.readMessages('bob', 0)).toEqual([{ number: 2, text: '{"last":true}' }]);
  storage.close();
});

test('what a killed service had half written is taken back', () => {
  const file = join(folder, 'whole.db');
  const storage = new SqliteStorage(file);
  const text = JSON.stringify({ text: 'x'.repeat(2000) });
  storage.transaction(() => {
    for (let number = 0; number < 300; number++) write(storage, `d${number}`, [link('board', '')], [], text);
  });
  storage.close();
  const writer = new sqlite.Database(file);
  // With so little room changed pages reach the file long before the end of the transaction.
  writer.exec(`PRAGMA cache_size = 1; BEGIN; UPDATE entities SET text = replace(text, 'x', 'y')`);
  // Copying while the transaction is open gives the state that a killed process leaves: changed
  // pages and the journal to undo them. SQLite finds a journal by the name of its database, so
  // both copies need the same base name.
  for (const end of ['', '-journal']) cpSync(`${file}${end}`, join(folder, `killed.db${end}`));
  // Closed after the copying, since closing ends the transaction and takes the journal away.
  writer.close();
  const killed = new SqliteStorage(join(folder, 'killed.db'));
  const texts = killed.findEntities({ name: 'TASK.projectId', value: 'board' }).map((entity) => entity.text);
  // The set folds 300 equal texts into one; a single changed page left behind would add a second.
  expect(new Set(texts)).toEqual(new Set([text]));
  killed.close();
});

test('a write that could not be made does not spoil the next one', () => {
  const storage = new SqliteStorage(join(folder, 'faults.db'));
  storage.appendMessages('bob', 1, '2026', ['{}']);
  // The number 1 is taken for 'bob', so the append fails with a StorageFault. The next append must
  // find no transaction or statement left hanging by it.
  expect(() => storage.appendMessages('bob', 1, '2026', ['{}'])).toThrow(StorageFault);
  storage.appendMessages('bob', 2, '2026', ['{}']);
  expect(storage.lastNumber('bob')).toBe(2);
  storage.close();
});

test.runIf(process.platform !== 'win32').for([process.platform, 'darwin'] as const)(
  'on %s, data are open to one service at a time, also to one that has another folder for temporary files',
  async (system) => {
    // With the platform replaced, the macOS branch can be run on other Unix systems too. HOME
    // leads into the test folder, so nothing is touched in the real home.
    vi.spyOn(process, 'platform', 'get').mockReturnValue(system);
    const home = join(folder, system);
    mkdirSync(join(home, 'Library/Application Support'), { recursive: true });
    vi.stubEnv('HOME', home);
    const data = join(home, 'data');
    const first = await openDataFolder(data);
    await expect(openDataFolder(data)).rejects.toThrow('Another service');
    // On Unix tmpdir() follows TMPDIR. Two services with different values must still meet at the
    // same guard, or both would open the data.
    vi.stubEnv('TMPDIR', home);
    await expect(openDataFolder(data)).rejects.toThrow('Another service');
    first.close();
    (await openDataFolder(data)).close();
  },
);

test.skipIf(process.platform === 'win32')('so they are on macOS where nobody can listen at home', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  // This home has not been made beforehand, unlike in the test above, so the folder in it that
  // macOS programs use is absent. A second service has to be turned away even then.
  vi.stubEnv('HOME', join(folder, 'network'));
  const data = join(folder, 'network/data');
  const first = await openDataFolder(data);
  await expect(openDataFolder(data)).rejects.toThrow('Another service');
  first.close();
});

test('a service that finds no port leaves the data as they are, and to others', async () => {
  const data = join(folder, 'no-port');
  // Takes the place of the step that claims a port, and fails. Its error must reach the caller
  // before a database is made, and the folder must be free again for the next opening.
  const noPort = (): Promise<void> => Promise.reject(new Error('EADDRINUSE'));
  await expect(openDataFolder(data, noPort)).rejects.toThrow('EADDRINUSE');
  expect(existsSync(join(data, 'service.db'))).toBe(false);
  (await openDataFolder(data)).close();
});

test.each([
  ['missing', (file: string): void => rmSync(file)],
  ['empty', (file: string): void => truncateSync(file)],
])('a file that held an account and is %s is not begun anew, one without accounts is', async (how, harm) => {
  const data = join(folder, how);
  const file = join(data, 'service.db');
  (await openDataFolder(data)).close();
  // The first harm comes before there is an account, so opening simply begins a new database. The
  // second comes after one was written, and an empty file must then be refused like a missing one,
  // with the path in the error.
  harm(file);
  const opened = await openDataFolder(data);
  opened.storage.writeRecord('account', 'ann@example.org', '{}');
  opened.close();
  harm(file);
  await expect(openDataFolder(data)).rejects.toMatchObject({ kind: 'missing', path: file });
});

test('nor is one that an earlier version has left without a mark', async () => {
  const data = join(folder, 'unmarked');
  const file = join(data, 'service.db');
  mkdirSync(data);
  // Written through SqliteStorage directly, so openDataFolder has had no chance to note that the
  // folder holds an account.
  const storage = new SqliteStorage(file);
  storage.writeRecord('account', 'ann@example.org', '{}');
  storage.close();
  // Merely opening and closing the folder must make up for that, as the refusal below depends on
  // it once the file is gone.
  (await openDataFolder(data)).close();
  rmSync(file);
  await expect(openDataFolder(data)).rejects.toMatchObject({ kind: 'missing' });
});
