import type { EntityKind } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { inSlices } from './slices';
import type { DocStore } from './storage/doc_store';
import { LocalStore } from './storage/local_store';

interface Database {
  store: LocalStore;
  /** The ids on disk, which only this page writes; none while nobody has read or emptied the database. */
  stored: Set<string> | undefined;
  wanted: Set<string>;
}

type Marks = Pick<typeof DocStore, 'set' | 'setDbUpdateInProgress' | 'unsetDbUpdateInProgress' | 'whenMarked'>;

/** More documents than this in one request would hold the page while they are made into text. */
const documentsInOneRequest = 500;

/**
 * The local databases, one for each kind. A write names an entity, not its contents: what reaches the disk is the record that the
 * service has confirmed at the time of writing, and an entity without one leaves the disk. So writes asked for twice are made once,
 * and none can bring back what is gone.
 */
export class EntityDatabases {
  readonly #databases = new Map<EntityKind, Database>();
  #callbacks: (() => void)[] = [];
  #run: Promise<void> | undefined;

  constructor(
    private readonly options: {
      recordOf: (kind: EntityKind, id: string) => Attributes | undefined;
      marks: Marks;
      storeOf?: (name: string) => LocalStore;
    },
  ) {}

  get kinds(): EntityKind[] {
    return [...this.#databases.keys()];
  }

  has(kind: EntityKind): boolean {
    return this.#databases.has(kind);
  }

  /** Rejects when a database can't be opened; those that could be stay usable, and a second call opens the rest. */
  async load(kinds: readonly EntityKind[]): Promise<void> {
    const { storeOf = (name) => new LocalStore(name) } = this.options;
    const missing = kinds.filter((kind) => !this.has(kind));
    await Promise.all(
      missing.map(async (kind) => {
        const store = storeOf(kind);
        await store.load();
        this.#databases.set(kind, { store, stored: undefined, wanted: new Set() });
      }),
    );
  }

  /** Asks for a write of these entities; the callback runs once it has ended, at once for a kind without a database. */
  write(kind: EntityKind, ids: readonly string[], callback?: () => void): void {
    const database = this.#databases.get(kind);
    if (!database) {
      callback?.();
      return;
    }
    for (const id of ids) database.wanted.add(id);
    if (callback) this.#callbacks.push(callback);
    this.#run ??= this.#writeAll();
  }

  /** Once everything asked for until now is on disk. */
  async written(): Promise<void> {
    while (this.#run) await this.#run;
  }

  /** A database that can't be read counts as empty; the next full load fills it anew. */
  async readAll(kind: EntityKind): Promise<Attributes[]> {
    const database = this.#databases.get(kind);
    if (!database) return [];
    try {
      const documents = await database.store.find();
      database.stored = new Set(documents.map(({ _id }) => String(_id)));
      return documents;
    } catch (error) {
      await this.#fail(kind, database, error);
      return [];
    }
  }

  /** Empties a database and gives up the writes that still wait for it. */
  async empty(kind: EntityKind): Promise<void> {
    const database = this.#databases.get(kind);
    if (!database) return;
    const { marks } = this.options;
    marks.setDbUpdateInProgress();
    database.wanted.clear();
    const stored = new Set<string>();
    database.stored = stored;
    try {
      await marks.whenMarked();
      const numRemoved = await database.store.remove({});
      console.log('EM: cleaned DB', { entityType: kind, numRemoved });
    } catch (error) {
      await this.#fail(kind, database, error);
    } finally {
      marks.unsetDbUpdateInProgress();
    }
  }

  async #writeAll(): Promise<void> {
    const { marks } = this.options;
    marks.setDbUpdateInProgress();
    const start = Date.now();
    // The mark stands on disk before anything it covers. Until then, further requests of this turn join this run.
    await marks.whenMarked();
    while (this.#callbacks.length || [...this.#databases.values()].some(({ wanted }) => wanted.size)) {
      const callbacks = this.#callbacks;
      this.#callbacks = [];
      await Promise.all([...this.#databases].map(([kind, database]) => this.#writeWanted(kind, database)));
      for (const callback of callbacks) callback();
    }
    this.#run = undefined;
    marks.unsetDbUpdateInProgress();
    console.log('EM: processDatabaseQueue.finished(). time spent (s):', (Date.now() - start) / 1000);
  }

  async #writeWanted(kind: EntityKind, database: Database): Promise<void> {
    const ids = [...database.wanted];
    await inSlices(ids, documentsInOneRequest, async (slice) => {
      // Emptied meanwhile, the database wants nothing of this any more.
      const open = slice.filter((id) => database.wanted.delete(id));
      try {
        await Promise.all(this.#requests(kind, database, open));
      } catch (error) {
        await this.#fail(kind, database, error);
      }
    });
  }

  #requests(kind: EntityKind, { store, stored }: Database, ids: readonly string[]): Promise<unknown>[] {
    const requests: Promise<unknown>[] = [];
    const added: Attributes[] = [];
    const gone: string[] = [];
    for (const id of ids) {
      const record = this.options.recordOf(kind, id);
      if (record && stored && !stored.has(id)) {
        added.push(record);
        stored.add(id);
      } else if (record) {
        requests.push(store.put({ _id: id }, record));
      } else if (!stored || stored.delete(id)) {
        gone.push(id);
      }
    }
    if (added.length) requests.push(store.insert(added));
    if (gone.length) requests.push(store.remove({ _id: { $in: gone } }));
    return requests;
  }

  /** What is on disk is no longer known: the next start must load everything from the service. */
  async #fail(kind: EntityKind, database: Database, error: unknown): Promise<void> {
    console.error('EM: error updatting entity in DB', kind, error);
    database.stored = undefined;
    await this.options.marks.set('fullLoadNeeded', true);
  }
}
