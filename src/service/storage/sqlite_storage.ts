import fs from 'node:fs';
import { resolve } from 'node:path';
import sqlite, { type Database, type RunResult, type SQLiteValue, type Statement } from 'node-sqlite3-wasm';
import { DataFaultError } from '../../shared/data_faults';
import { readWithRecovery } from '../../shared/sqlite_recovery';
import type { EntityKind } from '../../shared/protocol/kinds';
import { kindOfLink } from '../core/links';
import {
  type EntityChanges,
  type Hit,
  type LinkQuery,
  type ListedEntity,
  type PlainQuery,
  type RecordArea,
  type Storage,
  StorageFault,
  type StoredEntity,
  type Words,
} from '../core/storage';
import { KnownNumbers } from './known_numbers';

/*
 * Most messages have many readers: each text stands once, with its readers beside it. Texts are long for a table without
 * row ids: there each would fill a page of its own, three times the space. Messages that the same readers get one after
 * another stand in one text, line by line, under the number of the last. The table "messages" holds those that an earlier
 * version has written, a text for each reader; they go with time.
 */
const schema = `
  CREATE TABLE IF NOT EXISTS entities (
    row INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, kind TEXT NOT NULL, text TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS links (
    name TEXT NOT NULL, value TEXT NOT NULL, sort TEXT NOT NULL, entity INTEGER NOT NULL,
    PRIMARY KEY (name, value, sort, entity)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS words (
    entity INTEGER PRIMARY KEY, createdAt TEXT NOT NULL, title TEXT NOT NULL, rest TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS messages (
    user TEXT NOT NULL, number INTEGER NOT NULL, at TEXT NOT NULL, text TEXT NOT NULL, PRIMARY KEY (user, number)
  );
  CREATE INDEX IF NOT EXISTS messages_by_age ON messages (at);
  CREATE TABLE IF NOT EXISTS texts (id INTEGER PRIMARY KEY, at TEXT NOT NULL, text TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS texts_by_age ON texts (at);
  CREATE TABLE IF NOT EXISTS told (
    user TEXT NOT NULL, number INTEGER NOT NULL, text INTEGER NOT NULL, PRIMARY KEY (user, number)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS records (
    area TEXT NOT NULL, key TEXT NOT NULL, text TEXT NOT NULL, PRIMARY KEY (area, key)
  ) WITHOUT ROWID;
`;

/** Written with each new form of the tables; a later program knows by it what to convert, an earlier one that it can't. */
const schemaVersion = 3;

const maxLastNumbers = 10_000;
const maxMessagesAtOnce = 1000;
/** So many old messages are dropped at a time. */
const portionSize = 2000;

const [lineBreak, brace] = [10, 123];

type Row = Record<string, SQLiteValue>;
const text = (value: SQLiteValue | undefined): string => (typeof value === 'string' ? value : '');
const number = (value: SQLiteValue | undefined): number => Number(value ?? 0);

/** The service's data in one file, which only this process opens. */
export class SqliteStorage implements Storage {
  readonly #database: Database;
  readonly #statements = new Map<string, Statement>();
  #depth = 0;
  /** The last message of those who got one lately. */
  readonly #lastNumbers = new Map<string, number>();
  readonly #numbers = new KnownNumbers();
  /** The texts that were written last, which go to the next readers too. */
  #lastTexts: { at: string; texts: readonly string[]; id: number } | undefined;

  constructor(file: string) {
    this.#database = new sqlite.Database(file);
    readWithRecovery(fs, `${resolve(file)}.lock`, () => this.#database.all('PRAGMA schema_version'));
    // Never a write-ahead log: a program that merely reads such a file can cost confirmed writes.
    this.#database.exec(`
      PRAGMA locking_mode = EXCLUSIVE;
      PRAGMA journal_mode = TRUNCATE;
      PRAGMA synchronous = FULL;
      PRAGMA secure_delete = ON;
      PRAGMA cache_size = -65536;
      PRAGMA temp_store = MEMORY;
    `);
    const version = number(this.#all('PRAGMA user_version', [])[0]?.['user_version']);
    if (version > schemaVersion) {
      throw new DataFaultError('newer', file, `The data in ${file} come from a newer version of this program`);
    }
    // To set it again would write: a file that turns out to be damaged stays as it was found.
    const note = version === schemaVersion ? '' : `PRAGMA user_version = ${schemaVersion};`;
    this.#database.exec(`BEGIN; ${schema} ${note} COMMIT;`);
  }

  close(): void {
    for (const statement of this.#statements.values()) statement.finalize();
    this.#statements.clear();
    this.#database.close();
  }

  transaction<T>(run: () => T): T {
    const depth = this.#depth;
    const name = `level${depth}`;
    this.#exec(depth === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT ${name}`);
    this.#depth = depth + 1;
    try {
      const result = run();
      this.#exec(depth === 0 ? 'COMMIT' : `RELEASE ${name}`);
      return result;
    } catch (error) {
      this.#lastNumbers.clear();
      this.#numbers.clear();
      this.#lastTexts = undefined;
      // SQLite has taken everything back by itself after some faults of the disk.
      if (this.#database.inTransaction) {
        this.#exec(depth === 0 ? 'ROLLBACK' : `ROLLBACK TO ${name}; RELEASE ${name}`);
      }
      throw error;
    } finally {
      this.#depth = depth;
    }
  }

  readEntity(id: string): StoredEntity | undefined {
    const [row] = this.#all('SELECT id, kind, text FROM entities WHERE id = ?', [id]);
    return row && storedOf(row);
  }

  /** Long texts are bound as bytes: the library encodes texts letter by letter, which takes longer than all the rest. */
  writeEntity({ id, kind, text: json }: StoredEntity, { isNew, words, added, removed }: EntityChanges): void {
    this.#numbers.note(id, added, removed);
    let row: SQLiteValue | undefined;
    if (isNew) {
      const sql = 'INSERT INTO entities (id, kind, text) VALUES (?, ?, CAST(? AS TEXT))';
      row = this.#run(sql, [id, kind, Buffer.from(json)]).lastInsertRowid;
    } else {
      this.#run('UPDATE entities SET text = CAST(? AS TEXT) WHERE id = ?', [Buffer.from(json), id]);
      if (added.length + removed.length === 0 && !words) return;
      row = this.#all('SELECT row FROM entities WHERE id = ?', [id])[0]?.['row'];
    }
    const entity = number(row);
    if (words) this.#writeWords(entity, words);
    for (const { name, value, sort } of removed) {
      const values = [name, value, sort, entity];
      this.#run('DELETE FROM links WHERE name = ? AND value = ? AND sort = ? AND entity = ?', values);
    }
    for (const { name, value, sort } of added) {
      const values = [name, value, sort, entity];
      this.#run('INSERT OR IGNORE INTO links (name, value, sort, entity) VALUES (?, ?, ?, ?)', values);
    }
  }

  /** All texts come out of SQLite as one piece: for thousands of entities that takes half the time of rows. */
  findEntities({ limit, isDescending = false, ...query }: LinkQuery): StoredEntity[] {
    const direction = isDescending ? 'DESC' : 'ASC';
    const order = `ORDER BY sort ${direction}, entity ${direction}`;
    const { where, values } = conditions(query);
    // The links of one value lie in order. Those of several are sorted before any text is read.
    const source =
      typeof query.value === 'string'
        ? `SELECT id || text AS line FROM links JOIN entities ON row = entity WHERE ${where} ${order} LIMIT ?`
        : `SELECT id || text AS line FROM (SELECT entity, sort FROM links WHERE ${where} ${order} LIMIT ?)
           JOIN entities ON row = entity ${order}`;
    const [row] = this.#all(`SELECT CAST(group_concat(line, char(10)) AS BLOB) AS lines FROM (${source})`, [
      ...values,
      limit ?? -1,
    ]);
    const lines = row?.['lines'];
    if (!(lines instanceof Uint8Array)) return [];
    const kind = kindOfLink(query.name);
    const bytes = Buffer.from(lines.buffer, lines.byteOffset, lines.byteLength);
    const found: StoredEntity[] = [];
    // JSON has no line breaks of its own, and ids have no braces. Read as a whole, one odd letter would double the size of all.
    for (let at = 0, end: number; at < bytes.length; at = end + 1) {
      const next = bytes.indexOf(lineBreak, at);
      end = next < 0 ? bytes.length : next;
      const start = bytes.indexOf(brace, at);
      found.push({ id: bytes.toString('latin1', at, start), kind, text: bytes.toString('utf8', start, end) });
    }
    return found;
  }

  #writeWords(entity: number, { createdAt, title, rest }: Words): void {
    // One odd record of an earlier version must not keep the service from starting.
    const values = [entity, text(createdAt), title, Buffer.from(rest)];
    const sql = 'INSERT OR REPLACE INTO words (entity, createdAt, title, rest) VALUES (?, ?, ?, CAST(? AS TEXT))';
    this.#run(sql, values);
  }

  search({ limit, ...query }: LinkQuery, words: readonly string[]): Hit[] {
    const { where, values } = conditions(query);
    const every = (test: string): string => words.map(() => test).join(' AND ');
    // Texts are read of the hits that are wanted only.
    const rows = this.#all(
      `SELECT score, createdAt, id, kind, text FROM (
         SELECT links.entity AS hit, createdAt,
           CASE WHEN ${every('instr(title, ?)')} THEN 2 + (instr(title, ?) = 1) ELSE 1 END AS score
         FROM links JOIN words ON words.entity = links.entity
         WHERE ${where} AND ${every('(instr(title, ?) OR instr(rest, ?))')}
         ORDER BY score DESC, createdAt DESC LIMIT ?
       ) JOIN entities ON row = hit ORDER BY score DESC, createdAt DESC`,
      [...words, words[0] ?? '', ...values, ...words.flatMap((word) => [word, word]), limit ?? -1],
    );
    return rows.map((row) => ({
      score: number(row['score']),
      createdAt: text(row['createdAt']),
      entity: storedOf(row),
    }));
  }

  noteWords(id: string, words: Words): void {
    const [row] = this.#all('SELECT row FROM entities WHERE id = ?', [id]);
    if (row) this.#writeWords(number(row['row']), words);
  }

  listEntities(after: number, limit: number): ListedEntity[] {
    const rows = this.#all('SELECT row, id, kind FROM entities WHERE row > ? ORDER BY row LIMIT ?', [after, limit]);
    return rows.map((row) => ({
      place: number(row['row']),
      id: text(row['id']),
      kind: text(row['kind']) as EntityKind,
    }));
  }

  findIds(query: LinkQuery): string[] {
    const { where, values } = conditions(query);
    const sql = `SELECT group_concat(id, char(10)) AS ids FROM links JOIN entities ON row = entity WHERE ${where}`;
    return text(this.#all(sql, values)[0]?.['ids']).split('\n').filter(Boolean);
  }

  findNumbers(query: PlainQuery, path: readonly string[]): { id: string; number: number }[] {
    const jsonPath = ['$', ...path.map((name) => JSON.stringify(name))].join('.');
    // As JSON: a text with digits in it is no number.
    const read = (found: string): number | undefined => (/^-?\d/.test(found) ? Number(found) : undefined);
    const readAll = (): Map<string, number | undefined> => {
      const { where, values } = conditions(query);
      const sql = `SELECT group_concat(id || ' ' || coalesce(number, ''), char(10)) AS lines FROM (
        SELECT id, text -> ? AS number FROM links JOIN entities ON row = entity WHERE ${where}
      )`;
      const lines = text(this.#all(sql, [jsonPath, ...values])[0]?.['lines'])
        .split('\n')
        .filter(Boolean);
      return new Map(
        lines.map((line) => {
          const [id = '', found = ''] = line.split(' ');
          return [id, read(found)];
        }),
      );
    };
    const readOne = (id: string): number | undefined =>
      read(text(this.#all('SELECT text -> ? AS number FROM entities WHERE id = ?', [jsonPath, id])[0]?.['number']));
    const numbers = this.#numbers.find(query, jsonPath, readAll, readOne);
    return [...numbers].flatMap(([id, found]) => (found === undefined ? [] : { id, number: found }));
  }

  findTexts(query: LinkQuery, name: string): string[] {
    const { where, values } = conditions(query);
    const sql = `SELECT DISTINCT text ->> ? AS found FROM links JOIN entities ON row = entity WHERE ${where}`;
    return this.#all(sql, [`$.${JSON.stringify(name)}`, ...values]).flatMap(({ found }) => text(found) || []);
  }

  countBytes(query: LinkQuery): number {
    const { where, values } = conditions(query);
    const sql = `SELECT sum(octet_length(text)) AS bytes FROM links JOIN entities ON row = entity WHERE ${where}`;
    return number(this.#all(sql, values)[0]?.['bytes']);
  }

  countEntities(query: LinkQuery): number {
    const { where, values } = conditions(query);
    return number(this.#all(`SELECT count(*) AS count FROM links WHERE ${where}`, values)[0]?.['count']);
  }

  lastNumber(userId: string): number {
    const held = this.#lastNumbers.get(userId);
    if (held !== undefined) return held;
    const [row] = this.#all(
      `SELECT coalesce(
         (SELECT max(number) FROM told WHERE user = ?1), (SELECT max(number) FROM messages WHERE user = ?1)
       ) AS last`,
      [userId],
    );
    const last = number(row?.['last']);
    if (this.#lastNumbers.size >= maxLastNumbers) this.#lastNumbers.clear();
    this.#lastNumbers.set(userId, last);
    return last;
  }

  appendMessages(userId: string, first: number, at: string, texts: readonly string[]): void {
    if (this.#lastTexts?.texts !== texts || this.#lastTexts.at !== at) {
      const sql = 'INSERT INTO texts (at, text) VALUES (?, CAST(? AS TEXT))';
      const { lastInsertRowid } = this.#run(sql, [at, Buffer.from(texts.join('\n'))]);
      this.#lastTexts = { at, texts, id: number(lastInsertRowid) };
    }
    const last = first + texts.length - 1;
    this.#run('INSERT INTO told (user, number, text) VALUES (?, ?, ?)', [userId, last, this.#lastTexts.id]);
    this.#lastNumbers.set(userId, last);
  }

  readMessages(userId: string, start: number, end = Infinity, most = Infinity): { number: number; text: string }[] {
    const select = (column: string): string =>
      `SELECT number, ${column}(text) AS value FROM messages WHERE user = ?1 AND number BETWEEN ?2 AND ?3
       UNION ALL
       SELECT number, ${column}(texts.text) FROM told JOIN texts ON id = told.text
       WHERE user = ?1 AND number BETWEEN ?2 AND ?3
       ORDER BY number LIMIT ${maxMessagesAtOnce}`;
    // Their lengths are known without reading them.
    const sizes = this.#all(select('octet_length'), [userId, start, this.#lastWith(userId, end)]);
    let size = 0;
    const over = sizes.findIndex(({ value }) => (size += number(value)) > most);
    const last = over < 0 ? sizes.at(-1) : sizes[Math.max(0, over - 1)];
    if (!last) return [];
    return this.#all(select(''), [userId, start, number(last['number'])])
      .flatMap((row) => {
        const texts = text(row['value']).split('\n');
        const first = number(row['number']) - texts.length + 1;
        return texts.map((line, index) => ({ number: first + index, text: line }));
      })
      .filter((message) => message.number >= start && message.number <= end);
  }

  /** The number under which this message stands, together with those after it. */
  #lastWith(userId: string, messageNumber: number): number {
    if (messageNumber === Infinity) return Number.MAX_SAFE_INTEGER;
    const sql = 'SELECT min(number) AS number FROM told WHERE user = ? AND number >= ?';
    return number(this.#all(sql, [userId, messageNumber])[0]?.['number'] ?? messageNumber);
  }

  *dropMessages(before: string): Generator<void, void> {
    for (let at = ''; at !== before;) {
      const [next] = this.#all(
        `SELECT at FROM messages WHERE at > ?1 AND at < ?2 UNION ALL SELECT at FROM texts WHERE at > ?1 AND at < ?2
         ORDER BY at LIMIT 1 OFFSET ?3`,
        [at, before, portionSize],
      );
      at = next ? text(next['at']) : before;
      this.#dropBefore(at);
      yield;
    }
  }

  #dropBefore(before: string): void {
    this.transaction(() => {
      // The last message of each user stays: the numbers go on from it.
      this.#run(
        `DELETE FROM messages AS old WHERE at < ? AND (
           number < (SELECT max(number) FROM messages WHERE user = old.user)
           OR EXISTS (SELECT 1 FROM told WHERE user = old.user)
         )`,
        [before],
      );
      // By age: for a plain `max(id)` the database would read all texts from the newest back to the first old one.
      const lastOld = number(this.#all('SELECT max(+id) AS id FROM texts WHERE at < ?', [before])[0]?.['id']);
      const kept: number[] = [];
      for (let user = this.#userAfter(''); user !== ''; user = this.#userAfter(user)) {
        const [fresh] = this.#all('SELECT number FROM told WHERE user = ? AND text > ? ORDER BY number LIMIT 1', [
          user,
          lastOld,
        ]);
        const [last] = this.#all('SELECT number, text FROM told WHERE user = ? ORDER BY number DESC LIMIT 1', [user]);
        if (!fresh) kept.push(number(last?.['text']));
        this.#run('DELETE FROM told WHERE user = ? AND number < ?', [user, number((fresh ?? last)?.['number'])]);
      }
      const rest = JSON.stringify(kept);
      this.#run('DELETE FROM texts WHERE id <= ? AND id NOT IN (SELECT value FROM json_each(?))', [lastOld, rest]);
      this.#lastTexts = undefined;
    });
  }

  /** The next of those who were told anything. */
  #userAfter(userId: string): string {
    return text(this.#all('SELECT min(user) AS user FROM told WHERE user > ?', [userId])[0]?.['user']);
  }

  readRecord(area: RecordArea, key: string): string | undefined {
    const [row] = this.#all('SELECT text FROM records WHERE area = ? AND key = ?', [area, key]);
    return row && text(row['text']);
  }

  writeRecord(area: RecordArea, key: string, value: string | undefined): void {
    if (value === undefined) this.#run('DELETE FROM records WHERE area = ? AND key = ?', [area, key]);
    else this.#run('INSERT OR REPLACE INTO records (area, key, text) VALUES (?, ?, ?)', [area, key, value]);
  }

  findRecords(area: RecordArea, keyPrefix: string): { key: string; text: string }[] {
    return this.#all('SELECT key, text FROM records WHERE area = ? AND key >= ? AND key < ? ORDER BY key', [
      area,
      keyPrefix,
      `${keyPrefix}\u{10ffff}`,
    ]).map((row) => ({ key: text(row['key']), text: text(row['text']) }));
  }

  #statement(sql: string): Statement {
    let statement = this.#statements.get(sql);
    if (!statement) this.#statements.set(sql, (statement = this.#database.prepare(sql)));
    return statement;
  }

  #all(sql: string, values: SQLiteValue[]): Row[] {
    return this.#use(sql, (statement) => statement.all(values) as Row[]);
  }

  #run(sql: string, values: SQLiteValue[]): RunResult {
    return this.#use(sql, (statement) => statement.run(values));
  }

  #use<T>(sql: string, run: (statement: Statement) => T): T {
    return guarded(() => {
      const statement = this.#statement(sql);
      try {
        return run(statement);
      } catch (error) {
        // After a failure the library would fail the next use of the statement as well.
        this.#statements.delete(sql);
        try {
          statement.finalize();
        } catch {
          // It tells the same failure once more.
        }
        throw error;
      }
    });
  }

  #exec(sql: string): void {
    guarded(() => this.#database.exec(sql));
  }
}

function guarded<T>(run: () => T): T {
  try {
    return run();
  } catch (error) {
    throw new StorageFault(error instanceof Error ? error.message : 'unknown', { cause: error });
  }
}

const storedOf = (row: Row): StoredEntity => ({
  id: text(row['id']),
  kind: text(row['kind']) as StoredEntity['kind'],
  text: text(row['text']),
});

/** Names of columns and operators stand here; everything that comes from outside is bound. */
function conditions(query: LinkQuery): { where: string; values: SQLiteValue[] } {
  const { name, value, above, from, below, to, holding } = query;
  const bounds = [
    ['>', above],
    ['>=', from],
    ['<', below],
    ['<=', to],
  ] as const;
  const set = bounds.filter(([, bound]) => bound !== undefined);
  // To take a list apart is much of the work of a short query.
  const only = typeof value === 'string' ? value : value.length === 1 ? value[0] : undefined;
  return {
    where: [
      `name = ? AND value ${only === undefined ? 'IN (SELECT value FROM json_each(?))' : '= ?'}`,
      ...set.map(([operator]) => `sort ${operator} ?`),
      ...(holding ? ['instr((SELECT held.text FROM entities AS held WHERE held.row = links.entity), ?)'] : []),
    ].join(' AND '),
    values: [
      name,
      only ?? JSON.stringify(value),
      ...set.map(([, bound]) => bound ?? ''),
      ...(holding ? [holding] : []),
    ],
  };
}
