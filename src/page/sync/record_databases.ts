import type { StoreLoss, StorePart } from '../../shared/bridge/values';
import { isDamage } from '../../shared/data_faults';
import type { Attributes } from '../../shared/protocol/patch';
import { runSafely } from './run_safely';
import { idleTurn, inSlices } from './slices';
import type { DocStore } from './storage/doc_store';
import { noteWrite } from './storage/failing_writes';
import { LocalStore } from './storage/local_store';

interface Database {
  store: LocalStore;
  /** The ids on disk, which only this page writes; none while nobody has read or emptied the database. */
  stored: Set<string> | undefined;
  wanted: Set<string>;
  /** Could not be written; the next write tries again, and so does a while. */
  missed: Set<string>;
  /** The emptying in progress: what is written afterwards must not be removed by it. */
  emptying?: Promise<void>;
  /** A reading that was begun ahead; it counts only until something is to be written. */
  ahead?: Promise<StorePart[]> | undefined;
}

/** Documents that are still to be taken. */
export interface Following {
  hasMore(): boolean;
  /** Once the next ones can be taken without a wait. */
  arrived(): Promise<void>;
  next(): Attributes[] | undefined;
}

/** The count of local writes in progress, and its mark on disk. */
export type WriteMarks = Pick<typeof DocStore, 'setDbUpdateInProgress' | 'unsetDbUpdateInProgress' | 'whenMarked'>;

export interface RecordDatabasesOptions<Name extends string> {
  /** What is to stand on disk for this id now; nothing removes it. */
  recordOf: (name: Name, id: string) => object | undefined;
  marks: WriteMarks;
  /** Hears of a database whose contents are no longer known. */
  onFailure: (name: Name, error: unknown) => void | Promise<void>;
  storeOf?: (name: Name) => LocalStore;
}

const tryAgainAfterMs = 5000;
/** More documents than this in one request would hold the page while they are made into text. */
const documentsInOneRequest = 250;
/** More than an edit changes: what was loaded stands at the service, and can wait until its screen is drawn. */
const documentsOfAnEdit = 50;
const longestIdleWaitMs = 300;

/**
 * Databases that follow records in memory. A write names a record, not its contents: what reaches the disk is the record as it is at
 * the time of writing. So what was asked for twice is written once, and no late write can bring back what is gone.
 */
export class RecordDatabases<Name extends string> {
  readonly #databases = new Map<Name, Database>();
  readonly #losses = new Map<Name, StoreLoss>();
  #callbacks: (() => void)[] = [];
  #run: Promise<void> | undefined;

  constructor(private readonly options: RecordDatabasesOptions<Name>) {}

  get names(): Name[] {
    return [...this.#databases.keys()];
  }

  has(name: Name): boolean {
    return this.#databases.has(name);
  }

  /** Rejects when a database can't be opened; those that could be stay usable, and a second call opens the rest. */
  async load(names: readonly Name[]): Promise<void> {
    const { storeOf = (name) => new LocalStore(name) } = this.options;
    const missing = names.filter((name) => !this.has(name));
    const loads = await Promise.allSettled(
      missing.map(async (name) => {
        const store = storeOf(name);
        const loss = await store.load();
        if (loss) this.#losses.set(name, loss);
        this.#databases.set(name, { store, stored: undefined, wanted: new Set(), missed: new Set() });
      }),
    );
    for (const load of loads) if (load.status === 'rejected') throw load.reason;
  }

  /** After a failure: a damaged database has begun anew by now, any other failure comes again. */
  async reopen(name: Name): Promise<void> {
    this.#databases.delete(name);
    await this.load([name]);
  }

  /** What went with a database that has begun anew; nothing when all is there. */
  lossOf(name: Name): StoreLoss | undefined {
    return this.#losses.get(name);
  }

  /** Whether some of what was stored could not be read, and was not replaced since then. */
  get hasLosses(): boolean {
    return this.#losses.size > 0;
  }

  /** Nothing is written any more. */
  close(): void {
    this.#databases.clear();
  }

  /** Asks for a write of these records; the callback runs once it has ended, at once without a database. */
  write(name: Name, ids: readonly string[], callback?: () => void): void {
    const database = this.#databases.get(name);
    if (!database) {
      callback?.();
      return;
    }
    dropAhead(database);
    for (const id of [...database.missed, ...ids]) database.wanted.add(id);
    database.missed.clear();
    if (callback) this.#callbacks.push(callback);
    if (callback || ids.length) this.#run ??= this.#writeAll();
  }

  /** The records that are to be written, or could not be. */
  unwritten(name: Name): string[] {
    const database = this.#databases.get(name);
    return database ? [...database.wanted, ...database.missed] : [];
  }

  get isIdle(): boolean {
    return this.#run === undefined;
  }

  /** Once everything asked for until now is on disk. */
  async written(): Promise<void> {
    while (this.#run) await this.#run;
  }

  /** Begins to read what `readAll` will probably be asked for. */
  readAhead(name: Name): void {
    const database = this.#databases.get(name);
    if (!database || !this.isIdle) return;
    database.ahead = database.store.read();
    // A damaged database begins anew with this failure: it must be told even if nobody asks any more.
    database.ahead.catch((error: unknown) => this.#fail(name, database, error));
  }

  /** Rejects when the database can't be read. */
  async readAll(name: Name): Promise<Attributes[]> {
    const database = this.#databases.get(name);
    if (!database) return [];
    const documents: Attributes[] = [];
    for (const part of await this.#read(database)) {
      await part.arrived();
      for (const document of part.read()) documents.push(document);
    }
    database.stored = idsOf(documents);
    return documents;
  }

  /** What can't be read counts as empty, and as a failure. */
  async readWhatIsThere(name: Name): Promise<Attributes[]> {
    try {
      return await this.readAll(name);
    } catch (error) {
      await this.#failToRead(name, error);
      return [];
    }
  }

  /** The same part by part, so that nobody waits for documents that no screen shows yet. What can't be read is told to `onLoss`. */
  async readFollowing(name: Name, onLoss: () => void): Promise<Following> {
    const database = this.#databases.get(name);
    let parts: StorePart[] = [];
    try {
      if (database) parts = await this.#read(database);
    } catch (error) {
      await this.#failToRead(name, error);
    }
    const stored = new Set<string>();
    return {
      hasMore: () => parts.length > 0,
      // What fails here fails again when it is read.
      arrived: async () => parts[0]?.arrived().catch(() => undefined),
      next: () => {
        const part = parts.shift();
        if (!part) return undefined;
        let documents: Attributes[] = [];
        try {
          documents = part.read();
        } catch (error) {
          void this.#failToRead(name, error);
          onLoss();
        }
        for (const { _id: id } of documents) stored.add(String(id));
        if (database && !parts.length) database.stored ??= stored;
        return documents;
      },
    };
  }

  #read(database: Database): Promise<StorePart[]> {
    const reading = database.ahead ?? database.store.read();
    database.ahead = undefined;
    return reading;
  }

  async #failToRead(name: Name, error: unknown): Promise<void> {
    const database = this.#databases.get(name);
    if (!database) return;
    this.#losses.set(name, {});
    await this.#fail(name, database, error);
  }

  /** Empties a database and gives up the writes that still wait for it. */
  empty(name: Name): Promise<void> {
    const database = this.#databases.get(name);
    if (!database) return Promise.resolve();
    dropAhead(database);
    this.#losses.delete(name);
    database.wanted.clear();
    database.missed.clear();
    database.emptying = this.#empty(name, database);
    return database.emptying;
  }

  async #empty(name: Name, database: Database): Promise<void> {
    const { marks } = this.options;
    marks.setDbUpdateInProgress();
    database.stored = new Set();
    try {
      await marks.whenMarked();
      const numRemoved = await database.store.remove({});
      console.log('EM: cleaned DB', { entityType: name, numRemoved });
    } catch (error) {
      await this.#fail(name, database, error);
    } finally {
      marks.unsetDbUpdateInProgress();
    }
  }

  async #writeAll(): Promise<void> {
    const { marks } = this.options;
    marks.setDbUpdateInProgress();
    // The mark stands on disk before anything it covers. Until then, further requests of this turn join this run.
    await marks.whenMarked();
    while (this.#callbacks.length || [...this.#databases.values()].some(({ wanted }) => wanted.size)) {
      const callbacks = this.#callbacks;
      this.#callbacks = [];
      await Promise.all([...this.#databases].map(([name, database]) => this.#writeWanted(name, database)));
      for (const callback of callbacks) runSafely(callback);
    }
    this.#run = undefined;
    marks.unsetDbUpdateInProgress();
  }

  async #writeWanted(name: Name, database: Database): Promise<void> {
    await database.emptying;
    await inSlices([...database.wanted], documentsInOneRequest, async (slice) => {
      if (slice.length > documentsOfAnEdit) await idleTurn(longestIdleWaitMs);
      // Emptied meanwhile, the database wants nothing of this any more.
      const ids = slice.filter((id) => database.wanted.delete(id));
      try {
        await Promise.all(this.#requests(name, database, ids));
        noteWrite(name);
      } catch (error) {
        for (const id of ids) database.missed.add(id);
        noteWrite(name, error);
        setTimeout(() => this.#tryAgain(name), tryAgainAfterMs);
        await this.#fail(name, database, error);
      }
    });
  }

  #requests(name: Name, { store, stored }: Database, ids: readonly string[]): Promise<unknown>[] {
    const requests: Promise<unknown>[] = [];
    const added: { id: string; record: object }[] = [];
    const gone: string[] = [];
    for (const id of ids) {
      const record = this.options.recordOf(name, id);
      if (record && stored && !stored.has(id)) {
        added.push({ id, record });
        stored.add(id);
      } else if (record) {
        requests.push(store.put({ _id: id }, record));
      } else if (!stored || stored.delete(id)) {
        gone.push(id);
      }
    }
    if (added.length) {
      // One that is stored after all makes the whole insert fail. But a damaged database has lost all others with this failure.
      const putEach = (error: unknown): Promise<unknown> => {
        if (isDamage(error)) throw error;
        return Promise.all(added.map(({ id, record }) => store.put({ _id: id }, record)));
      };
      requests.push(store.insert(added.map(({ record }) => record)).catch(putEach));
    }
    if (gone.length) requests.push(store.remove({ _id: { $in: gone } }));
    return requests;
  }

  #tryAgain(name: Name): void {
    const missed = this.#databases.get(name)?.missed;
    if (missed?.size) this.write(name, [...missed]);
  }

  async #fail(name: Name, database: Database, error: unknown): Promise<void> {
    console.error('EM: error updatting entity in DB', name, error);
    database.stored = undefined;
    await this.options.onFailure(name, error);
  }
}

/** What was read is older than what will stand there. The main process holds a long list until its last part was asked for. */
function dropAhead(database: Database): void {
  const { ahead } = database;
  database.ahead = undefined;
  ahead?.then((parts) => parts.at(-1)?.arrived()).catch(() => undefined);
}

const idsOf = (documents: readonly Attributes[]): Set<string> => new Set(documents.map(({ _id }) => String(_id)));
