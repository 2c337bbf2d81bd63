import { copyFileSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { StoreDocument, StoreLoss, StoreUpdateOptions } from '../../shared/bridge/values';
import { isDamage } from '../../shared/data_faults';
import { DocumentFile } from './document_file';
import { DocumentTexts } from './document_texts';

/** Its messages are changes that no service has seen: they are made safe before all else. */
export const outboundMessages = 'OUTBOUND_MESSAGES';
/** What these hold stands nowhere else. */
const irreplaceable: readonly string[] = [outboundMessages, 'STORE', 'LASTING'];
/** How long what was read ahead waits for a page that may never ask. */
const readAheadMs = 60_000;
const namePattern = /^[A-Z][A-Z0-9_]*$/;

interface Operation {
  run: (file: DocumentFile) => void;
  resolve: () => void;
  reject: (error: unknown) => void;
}

/**
 * The page's local databases, by name. What is asked within one turn shares one transaction for each database, and is
 * answered after its commit.
 */
export class DocStore {
  readonly #folder: string;
  readonly #files = new Map<string, DocumentFile>();
  readonly #waiting = new Map<string, Operation[]>();
  /** Whole databases as they were read ahead. Each serves one request, and no other may have come between. */
  readonly #ahead = new Map<string, DocumentTexts>();
  #readingAhead: string | undefined;
  /** Databases that have begun anew without what they held, until the page has heard of it. */
  readonly #losses = new Map<string, StoreLoss>();
  /** An earlier start has made the databases: none may be missing. */
  readonly #isUsed: boolean;
  #isScheduled = false;
  #isClosed = false;

  /** Only while this program is the only one on the folder: locks that a killed one left are removed. */
  constructor(folder: string) {
    this.#folder = folder;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    for (const name of readdirSync(folder)) {
      if (name.endsWith('.db.lock')) rmSync(join(folder, name), { recursive: true });
    }
    this.#isUsed = this.#sizeOf('STORE') > 0;
  }

  /**
   * A database that is open stays as it is: a second object on its file would lose documents. One whose file is missing or empty
   * has lost what it held, like a damaged one: this fails once, and the next call tells of the loss.
   */
  async loadDatabase(name: string): Promise<StoreLoss | undefined> {
    if (this.#files.has(name)) return this.#takeLoss(name);
    if (!namePattern.test(name)) throw new Error(`No name of a database: ${name}`);
    const isLost = this.#isUsed && this.#sizeOf(name) === 0;
    try {
      this.#files.set(name, new DocumentFile(this.#pathOf(name)));
    } catch (error) {
      this.#replaceDamaged(name, error);
      throw error;
    }
    if (!isLost) return undefined;
    this.#losses.set(name, {});
    throw new Error(`The database ${name} was missing or empty`);
  }

  #takeLoss(name: string): StoreLoss | undefined {
    const loss = this.#losses.get(name);
    this.#losses.delete(name);
    return loss;
  }

  #sizeOf(name: string): number {
    return statSync(this.#pathOf(name), { throwIfNoEntry: false })?.size ?? 0;
  }

  /** Opens and reads the databases before the page asks for them. What fails is left to its request, which must learn of it. */
  async readAhead(): Promise<void> {
    const names = readdirSync(this.#folder).flatMap((file) => (file.endsWith('.db') ? [file.slice(0, -3)] : []));
    for (const name of names) {
      await nextTurn();
      if (this.#isClosed) return;
      if (namePattern.test(name) && !this.#files.has(name) && this.#sizeOf(name) > 0) await this.#readOneAhead(name);
    }
    setTimeout(() => this.#ahead.clear(), readAheadMs).unref();
  }

  /**
   * With breaks: meanwhile the browser starts, and has questions. The page may have loaded the database by the time that this fails, so
   * it stays open.
   */
  async #readOneAhead(name: string): Promise<void> {
    try {
      const file = new DocumentFile(this.#pathOf(name));
      this.#files.set(name, file);
      this.#readingAhead = name;
      const parts: Buffer[] = [];
      for (const part of file.readParts()) {
        parts.push(part);
        await nextTurn();
        // Asked for something by now, or closed.
        if (this.#readingAhead !== name || this.#isClosed) return;
      }
      this.#ahead.set(name, new DocumentTexts(parts));
    } catch {
      // The request for it fails alike.
    }
  }

  find(name: string, query: object): Promise<DocumentTexts> {
    const ahead = Object.keys(query).length === 0 ? this.#ahead.get(name) : undefined;
    return this.#ask(name, (file) => ahead ?? file.find(query));
  }

  findOne(name: string, query: object): Promise<StoreDocument | undefined> {
    return this.#ask(name, (file) => file.findOne(query));
  }

  update(name: string, query: object, update: object, options: StoreUpdateOptions = {}): Promise<void> {
    return this.#ask(name, (file) => file.attempt(() => file.update(query, update, options)));
  }

  insert(name: string, documents: object | readonly object[]): Promise<DocumentTexts> {
    return this.#ask(name, (file) =>
      file.attempt(() => file.insert(Array.isArray(documents) ? documents : [documents])),
    );
  }

  /** Answers the number of removed documents. */
  remove(name: string, query: object): Promise<number> {
    return this.#ask(name, (file) => file.attempt(() => file.remove(query)));
  }

  /** Copies the whole folder as it is now, so that what follows can lose nothing. Answers where the copy lies. */
  copyAside(): string {
    for (const name of this.#waiting.keys()) this.#work(name);
    const copy = `${this.#folder} ${new Date().toISOString().replace('T', ' ').replace('Z', '').replaceAll(':', '-')}`;
    mkdirSync(copy, { mode: 0o700 });
    try {
      for (const name of readdirSync(this.#folder).filter((file) => !file.endsWith('.lock'))) {
        copyFileSync(join(this.#folder, name), join(copy, name));
      }
    } catch (error) {
      rmSync(copy, { recursive: true });
      throw error;
    }
    return copy;
  }

  /** Carries out what was asked and closes the files. Nothing may be asked afterwards. */
  close(): void {
    this.#isClosed = true;
    for (const name of this.#waiting.keys()) this.#work(name);
    for (const file of this.#files.values()) file.close();
    this.#files.clear();
  }

  #pathOf(name: string): string {
    return join(this.#folder, `${name}.db`);
  }

  /** A damaged file would fail for ever. So only the request that finds the damage fails, and the database begins anew. */
  #replaceDamaged(name: string, error: unknown): void {
    if (!isDamage(error)) return;
    this.#files.get(name)?.close();
    this.#files.delete(name);
    const path = this.#pathOf(name);
    // Perhaps somebody can still make use of it.
    const keptFile = `${path}.${Date.now()}.damaged`;
    const isKept = irreplaceable.includes(name);
    if (isKept) renameSync(path, keptFile);
    this.#losses.set(name, isKept ? { keptFile } : {});
    // Left there, the journal would be taken for that of the new file.
    for (const file of [path, `${path}-journal`]) rmSync(file, { force: true });
    this.#files.set(name, new DocumentFile(path));
  }

  #ask<Result>(name: string, run: (file: DocumentFile) => Result): Promise<Result> {
    this.#ahead.delete(name);
    if (this.#readingAhead === name) this.#readingAhead = undefined;
    return new Promise((resolve, reject) => {
      let result: Result;
      const operation = {
        run: (file: DocumentFile): void => {
          result = run(file);
        },
        resolve: () => resolve(result),
        reject,
      };
      const waiting = this.#waiting.get(name);
      if (waiting) waiting.push(operation);
      else this.#waiting.set(name, [operation]);
      this.#schedule();
    });
  }

  #schedule(): void {
    if (this.#isScheduled) return;
    this.#isScheduled = true;
    setImmediate(() => {
      this.#isScheduled = false;
      const name = this.#waiting.has(outboundMessages) ? outboundMessages : this.#waiting.keys().next().value;
      if (name === undefined) return;
      this.#work(name);
      // One database a turn, so that answers leave while the next one is read.
      if (this.#waiting.size > 0) this.#schedule();
    });
  }

  #work(name: string): void {
    const operations = this.#waiting.get(name) ?? [];
    this.#waiting.delete(name);
    const file = this.#files.get(name);
    const answers: (() => void)[] = [];
    try {
      if (file === undefined) throw new Error(`The database ${name} is not loaded`);
      file.begin();
      for (const { run, resolve, reject } of operations) {
        try {
          run(file);
          answers.push(resolve);
        } catch (error) {
          // A full disk, for one, ends the whole transaction.
          if (!file.isInTransaction || isDamage(error)) throw error;
          answers.push(() => reject(error));
        }
      }
      file.commit();
    } catch (error) {
      for (const { reject } of operations) reject(error);
      file?.rollback();
      this.#replaceDamaged(name, error);
      return;
    }
    for (const answer of answers) answer();
  }
}
