/*
 * Answers the store requests of the bridge from nested maps, and protects texts by reversing them.
 * Store requests pass through one private method, which defers the work, asks for an injected
 * failure, logs the request, runs it and copies the result. Queries are matched by the functions
 * at the end, which know equality and two operators. A database has to be loaded before other
 * requests to it succeed.
 */
import type { HostBridge } from '../../../shared/bridge/host_bridge';
import type { StoreLoss, StorePart } from '../../../shared/bridge/values';
import { isRecord } from '../../../shared/json';
import type { StoreBridge } from './local_store';

type Document = Record<string, unknown>;

/** Few, so that also small stores have several. */
const documentsInOnePart = 5;

export interface MemoryBridgeOptions {
  /** Carries out a request and its answer in one step, later; at the end of the turn when not given. */
  later?: (step: () => void) => void;
  /** Gives the failure of a request, if it is to fail. */
  failureOf?: (operation: keyof StoreBridge, name: string) => Error | undefined;
}

/**
 * The stores of the main process in memory, for tests and simulations. What it holds outlives the page that wrote it, as a disk
 * would, and everything passes through JSON, as on the way to the real one.
 */
export class MemoryBridge implements StoreBridge, Pick<HostBridge, 'protectText' | 'unprotectText'> {
  /**
   * By database name, then by `_id`. Tests may change it directly, which skips the request log and
   * the copying.
   */
  readonly databases = new Map<string, Map<string, Document>>();
  /** Every request in the order in which it was carried out. */
  readonly requests: { operation: keyof StoreBridge; name: string }[] = [];
  /**
   * Shared by all databases, so generated ids do not repeat between them.
   */
  #lastId = 0;

  constructor(private readonly options: MemoryBridgeOptions = {}) {}

  /**
   * Hands out the held documents themselves, not copies, and an empty list for an unknown name.
   */
  documents(name: string): Document[] {
    return [...(this.databases.get(name)?.values() ?? [])];
  }

  /** The value that the key/value store holds. */
  valueOf(key: string): unknown {
    return this.documents('STORE').find((document) => document['key'] === key)?.['value'];
  }

  /**
   * Loading again keeps what is there, and no loss is ever reported.
   */
  storeLoad: StoreBridge['storeLoad'] = (name, done) => {
    this.#answer<StoreLoss | undefined>('storeLoad', name, done, () => {
      if (!this.databases.has(name)) this.databases.set(name, new Map());
      return undefined;
    });
  };

  storeFind: StoreBridge['storeFind'] = (name, query, done) => {
    this.#answer('storeFind', name, done, (database) => matching(database, query).map(([, entry]) => entry));
  };

  /**
   * Goes through `storeFind`, so it is logged, and can be made to fail, under that name only.
   */
  storeRead: StoreBridge['storeRead'] = (name, done) => {
    this.storeFind(name, {}, (failure, documents = []) => {
      if (failure) return done(failure);
      // Keeps each index divisible by the part size: 12 documents give starts 0, 5 and 10, the
      // last part holding two. An empty database gives no parts.
      const starts = documents.flatMap((_document, at) => (at % documentsInOnePart ? [] : [at]));
      const partAt = (at: number): StorePart => ({
        arrived: () => Promise.resolve(),
        read: () => documents.slice(at, at + documentsInOnePart),
      });
      done(null, starts.map(partAt));
    });
  };

  storeFindOne: StoreBridge['storeFindOne'] = (name, query, done) => {
    this.#answer<Document | undefined>('storeFindOne', name, done, (database) => matching(database, query)[0]?.[1]);
  };

  storeUpdate: StoreBridge['storeUpdate'] = (name, query, update, options, done) => {
    // Copied at the call, not when the step runs, so later changes by the caller don't reach the
    // store.
    const given = copy<Document>(update);
    this.#answer('storeUpdate', name, done, (database) => {
      const found = matching(database, query)[0];
      if (!found && !options.upsert) return undefined;
      const [id, held] = found ?? [this.#idOf(given), {}];
      const { $set: fields } = given;
      // With `$set`, fields are merged: { a: 1, b: 2 } and $set { b: 3 } give { a: 1, b: 3 }.
      // Without it the document is replaced whole. Either way the id found stays, whatever `_id`
      // was given.
      database.set(id, { ...(isRecord(fields) ? { ...held, ...fields } : given), _id: id });
      return undefined;
    });
  };

  storeInsert: StoreBridge['storeInsert'] = (name, documents, done) => {
    const given = copy<Document[]>(Array.isArray(documents) ? documents : [documents]);
    this.#answer('storeInsert', name, done, (database) => {
      const entries = given.map((entry) => ({ ...entry, _id: this.#idOf(entry) }));
      // Looked for before anything is stored, so a refused insert leaves the database unchanged.
      const known = entries.find(({ _id }) => database.has(_id));
      if (known) throw new Error(`${name} holds ${known._id} already`);
      for (const entry of entries) database.set(entry._id, entry);
      return entries;
    });
  };

  storeRemove: StoreBridge['storeRemove'] = (name, query, done) => {
    this.#answer('storeRemove', name, done, (database) => {
      const found = matching(database, query);
      for (const [id] of found) database.delete(id);
      return found.length;
    });
  };

  /**
   * 'token-123' becomes '321-nekot', and the same reversal restores it. Neither text request is
   * logged or reaches `failureOf`.
   */
  protectText: HostBridge['protectText'] = (text, done) => {
    this.#later(() => done(null, text.split('').toReversed().join('')));
  };

  unprotectText: HostBridge['unprotectText'] = (text, done) => {
    this.#later(() => done(null, text.split('').toReversed().join('')));
  };

  #answer<Result>(
    operation: keyof StoreBridge,
    name: string,
    done: (failure?: Error | null, result?: Result) => void,
    run: (database: Map<string, Document>) => Result,
  ): void {
    // A request failed by `failureOf` or for want of loading is not logged; one that throws while
    // running is. The successful `done` stands outside the try, so an exception from the callback
    // can't call it a second time with a failure.
    this.#later(() => {
      let result: Result;
      try {
        const failure = this.options.failureOf?.(operation, name);
        if (failure) throw failure;
        const database = this.databases.get(name);
        if (!database && operation !== 'storeLoad') throw new Error(`${name} was never loaded`);
        this.requests.push({ operation, name });
        result = copy(run(database ?? new Map()));
      } catch (error) {
        done(error instanceof Error ? error : new Error(String(error)));
        return;
      }
      done(null, result);
    });
  }

  #idOf({ _id: id }: Document): string {
    return typeof id === 'string' ? id : String(++this.#lastId);
  }

  /**
   * Microtasks keep the order of the calls; a given `later` decides the order itself.
   */
  #later(step: () => void): void {
    (this.options.later ?? queueMicrotask)(step);
  }
}

/**
 * Undefined is passed by, as it has no JSON text to parse. Inside objects, fields that are
 * undefined disappear.
 */
const copy = <T>(value: unknown): T => (value === undefined ? undefined : JSON.parse(JSON.stringify(value))) as T;

/**
 * A text `_id` is looked up directly, but the rest of the query must fit as well. Otherwise all
 * documents are scanned in insertion order, which decides the one that `storeFindOne` and
 * `storeUpdate` take.
 */
function matching(database: ReadonlyMap<string, Document>, query: object): [id: string, document: Document][] {
  const wanted: unknown = '_id' in query ? query._id : undefined;
  if (typeof wanted !== 'string') return [...database].filter(([, entry]) => fits(entry, query));
  const document = database.get(wanted);
  return document && fits(document, query) ? [[wanted, document]] : [];
}

/**
 * An empty query fits everything. A record as wanted value is read as operators, never compared as
 * a nested object.
 */
function fits(document: Document, query: object): boolean {
  return Object.entries(query).every(([key, wanted]: [string, unknown]) => {
    const value = document[key];
    if (!isRecord(wanted)) return value === wanted;
    return Object.entries(wanted).every(([operator, operand]) => compares(operator, value, operand));
  });
}

function compares(operator: string, value: unknown, operand: unknown): boolean {
  switch (operator) {
    case '$in':
      return Array.isArray(operand) && operand.includes(value);
    case '$ne':
      // Also true for a document that lacks the field.
      return value !== operand;
    default:
      // Thrown inside a request, this reaches its `done` as the failure.
      throw new Error(`Unknown operator ${operator}`);
  }
}
