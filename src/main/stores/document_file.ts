import { randomUUID } from 'node:crypto';
import fs from 'node:fs';
import { resolve } from 'node:path';
import sqlite, { type Database, type QueryResult, type Statement } from 'node-sqlite3-wasm';
import type { StoreDocument, StoreUpdateOptions } from '../../shared/bridge/values';
import { isRecord } from '../../shared/json';
import { readWithRecovery } from '../../shared/sqlite_recovery';
import { DocumentTexts, joinTexts, partLength } from './document_texts';
import { isMatch, listIds, parseQuery, type Condition } from './query';

interface Row {
  id: string;
  document: StoreDocument;
}

/**
 * One database: a file with a table of ids and JSON texts. The program opens each file once and keeps it to itself.
 * Removed documents are overwritten, and the file shrinks with the next commit.
 */
export class DocumentFile {
  readonly #database: Database;

  constructor(path: string) {
    this.#database = new sqlite.Database(path);
    try {
      readWithRecovery(fs, `${resolve(path)}.lock`, () => this.#database.all('PRAGMA schema_version'));
      const set = (setting: string): QueryResult[] => this.#database.all(`PRAGMA ${setting}`);
      set('locking_mode=EXCLUSIVE');
      // Setting it again would write to the disk, which costs more than all else here.
      if (set('auto_vacuum')[0]?.['auto_vacuum'] !== 1) set('auto_vacuum=FULL');
      // Never a write-ahead log: a program that merely reads such a file can cost confirmed writes.
      set('journal_mode=TRUNCATE');
      set('secure_delete=ON');
      this.#database.exec('CREATE TABLE IF NOT EXISTS documents (id TEXT NOT NULL UNIQUE, json TEXT NOT NULL)');
    } catch (error) {
      this.#database.close();
      throw error;
    }
  }

  close(): void {
    this.#database.close();
  }

  get isInTransaction(): boolean {
    return this.#database.inTransaction;
  }

  begin(): void {
    this.#database.exec('BEGIN IMMEDIATE');
  }

  commit(): void {
    this.#database.exec('COMMIT');
  }

  rollback(): void {
    if (this.isInTransaction) this.#database.exec('ROLLBACK');
  }

  /** Within the transaction: what fails halfway leaves nothing, and the work beside it stays. */
  attempt<Result>(run: () => Result): Result {
    this.#database.exec('SAVEPOINT attempt');
    try {
      const result = run();
      this.#database.exec('RELEASE attempt');
      return result;
    } catch (error) {
      if (this.isInTransaction) this.#database.exec('ROLLBACK TO attempt; RELEASE attempt');
      throw error;
    }
  }

  find(query: object): DocumentTexts {
    const conditions = parseQuery(query);
    if (conditions.length === 0) return new DocumentTexts([...this.readParts()]);
    return joinTexts(this.#match(conditions).map(({ document }) => JSON.stringify(document)));
  }

  findOne(query: object): StoreDocument | undefined {
    return this.#match(parseQuery(query))[0]?.document;
  }

  /** A modifier changes every match; a whole document takes the place of the first. */
  update(query: object, update: object, options: StoreUpdateOptions): void {
    const fields = readFieldSet(update);
    const conditions = parseQuery(query);
    const rows = this.#match(conditions);
    if (rows.length === 0) {
      if (options.upsert) this.insert([{ ...readEqualFields(conditions), ...(fields ?? update) }]);
      return;
    }
    this.#withStatement('UPDATE documents SET json = ? WHERE id = ?', (statement) => {
      for (const { id, document } of fields ? rows : rows.slice(0, 1)) {
        const changed: StoreDocument = fields ? { ...document, ...fields } : { _id: document['_id'], ...update };
        if (String(changed['_id']) !== id) throw new Error('An update may not change the _id of a document');
        statement.run([JSON.stringify(changed), id]);
      }
    });
  }

  /** Fails as a whole when one of the ids is taken. Answers the documents as they are stored. */
  insert(documents: readonly object[]): DocumentTexts {
    return this.#withStatement('INSERT INTO documents (id, json) VALUES (?, ?)', (statement) =>
      joinTexts(
        documents.map((given) => {
          const document: StoreDocument = { _id: randomUUID(), ...given };
          const text = JSON.stringify(document);
          statement.run([String(document['_id']), text]);
          return text;
        }),
      ),
    );
  }

  remove(query: object): number {
    const conditions = parseQuery(query);
    if (conditions.length === 0) return this.#database.run('DELETE FROM documents').changes;
    const rows = this.#match(conditions);
    this.#withStatement('DELETE FROM documents WHERE id = ?', (statement) => {
      for (const { id } of rows) statement.run([id]);
    });
    return rows.length;
  }

  /** A statement lives for one operation: after a failure the library would fail its next use too. */
  #withStatement<Result>(sql: string, run: (statement: Statement) => Result): Result {
    const statement = this.#database.prepare(sql);
    try {
      return run(statement);
    } finally {
      statement.finalize();
    }
  }

  #match(conditions: readonly Condition[]): Row[] {
    const ids = listIds(conditions);
    const read = (texts: Iterable<string>): Row[] => parseMatches(texts, conditions);
    if (ids === undefined) return this.#readTexts(read);
    return this.#withStatement('SELECT json FROM documents WHERE id = ?', (statement) =>
      read(ids.flatMap((id) => statement.all([id]).map(readJson))),
    );
  }

  /**
   * All documents, oldest first. The database joins the texts, and they are handed on as bytes: tens of thousands take a quarter of
   * the time that they take one by one.
   */
  *readParts(): Generator<Buffer> {
    const documents = 'SELECT rowid AS place, json FROM documents WHERE rowid > ? ORDER BY rowid LIMIT ?';
    const list = `SELECT max(place) AS last, CAST('[' || group_concat(json) || ']' AS BLOB) AS list FROM (${documents})`;
    let place = 0;
    let count = 100;
    for (;;) {
      const row = this.#withStatement(list, (statement) => statement.get([place, count]));
      const part = row?.['list'];
      if (!(part instanceof Uint8Array)) return;
      const isTooLong = part.length > 2 * partLength && count > 1;
      count = Math.min(2000, Math.max(1, Math.round((count * partLength) / part.length)));
      if (isTooLong) continue;
      place = Number(row?.['last']);
      yield Buffer.from(part.buffer);
    }
  }

  /** Oldest first. */
  #readTexts<Result>(read: (texts: Iterable<string>) => Result): Result {
    return this.#withStatement('SELECT json FROM documents ORDER BY rowid', (statement) =>
      read(mapLazily(statement.iterate(), readJson)),
    );
  }
}

function parseMatches(texts: Iterable<string>, conditions: readonly Condition[]): Row[] {
  const rows: Row[] = [];
  for (const text of texts) {
    const document: unknown = JSON.parse(text);
    if (isRecord(document) && isMatch(document, conditions)) rows.push({ id: String(document['_id']), document });
  }
  return rows;
}

function readJson(row: QueryResult): string {
  if (typeof row['json'] !== 'string') throw new Error('A stored document is no text');
  return row['json'];
}

function* mapLazily<From, To>(values: Iterable<From>, convert: (value: From) => To): Generator<To> {
  for (const value of values) yield convert(value);
}

/** The fields of a "$set" modifier; none for a whole document. */
function readFieldSet(update: object): object | undefined {
  const modifiers = Object.entries(update).filter(([key]) => key.startsWith('$'));
  if (modifiers.length === 0) return undefined;
  const [key, fields]: [string, unknown] = modifiers[0] ?? ['', undefined];
  if (key !== '$set' || !isRecord(fields) || Object.keys(update).length > 1) throw new Error(`Unknown update ${key}`);
  return fields;
}

function readEqualFields(conditions: readonly Condition[]): StoreDocument {
  return Object.fromEntries(
    conditions.flatMap((condition) => (condition.kind === 'equals' ? [[condition.field, condition.value]] : [])),
  );
}
