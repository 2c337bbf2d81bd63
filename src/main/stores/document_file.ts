import { randomUUID } from 'node:crypto';
import sqlite, { type Database, type Statement } from 'node-sqlite3-wasm';
import type { StoreDocument, StoreUpdateOptions } from '../../shared/bridge/values';
import { isRecord } from '../../shared/json';
import { joinTexts, type DocumentTexts } from './document_texts';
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
  readonly #selectTexts: Statement;
  readonly #selectText: Statement;
  readonly #insert: Statement;
  readonly #put: Statement;
  readonly #delete: Statement;

  constructor(path: string) {
    this.#database = new sqlite.Database(path);
    try {
      // Never a write-ahead log: a program that merely reads such a file can cost confirmed writes.
      for (const setting of [
        'auto_vacuum=FULL',
        'locking_mode=EXCLUSIVE',
        'journal_mode=TRUNCATE',
        'secure_delete=ON',
      ]) {
        this.#database.all(`PRAGMA ${setting}`);
      }
      this.#database.exec('CREATE TABLE IF NOT EXISTS documents (id TEXT NOT NULL UNIQUE, json TEXT NOT NULL)');
      this.#selectTexts = this.#database.prepare('SELECT json FROM documents ORDER BY rowid');
      this.#selectText = this.#database.prepare('SELECT json FROM documents WHERE id = ?');
      this.#insert = this.#database.prepare('INSERT INTO documents (id, json) VALUES (?, ?)');
      this.#put = this.#database.prepare(
        'INSERT INTO documents (id, json) VALUES (?, ?) ON CONFLICT (id) DO UPDATE SET json = excluded.json',
      );
      this.#delete = this.#database.prepare('DELETE FROM documents WHERE id = ?');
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
    return joinTexts(conditions.length === 0 ? this.#readTexts() : this.#match(conditions).map(toJson));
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
    for (const { id, document } of fields ? rows : rows.slice(0, 1)) {
      const changed: StoreDocument = fields
        ? { ...document, ...fields }
        : { ...update, ...('_id' in update ? {} : { _id: document['_id'] }) };
      if (String(changed['_id']) !== id) throw new Error('An update may not change the _id of a document');
      this.#put.run([id, JSON.stringify(changed)]);
    }
  }

  /** Fails as a whole when one of the ids is taken. */
  insert(documents: readonly object[]): StoreDocument[] {
    return documents.map((given) => {
      const document: StoreDocument = { _id: randomUUID(), ...given };
      this.#insert.run([String(document['_id']), JSON.stringify(document)]);
      return document;
    });
  }

  remove(query: object): number {
    const conditions = parseQuery(query);
    if (conditions.length === 0) return this.#database.run('DELETE FROM documents').changes;
    const rows = this.#match(conditions);
    for (const { id } of rows) this.#delete.run([id]);
    return rows.length;
  }

  #match(conditions: readonly Condition[]): Row[] {
    const ids = listIds(conditions);
    const texts = ids === undefined ? this.#readTexts() : ids.flatMap((id) => readJson(this.#selectText.all([id])));
    const rows: Row[] = [];
    for (const text of texts) {
      const document: unknown = JSON.parse(text);
      if (isRecord(document) && isMatch(document, conditions)) rows.push({ id: String(document['_id']), document });
    }
    return rows;
  }

  *#readTexts(): Generator<string> {
    for (const row of this.#selectTexts.iterate()) yield* readJson([row]);
  }
}

function readJson(rows: readonly object[]): string[] {
  return rows.flatMap((row) => ('json' in row && typeof row.json === 'string' ? [row.json] : []));
}

function toJson(row: Row): string {
  return JSON.stringify(row.document);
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
