import type { Completion, HostBridge } from '../../../shared/bridge/host_bridge';
import type { StoreDocument, StoreLoss, StorePart } from '../../../shared/bridge/values';

/** The part of the bridge that reaches the document databases of the main process. */
export type StoreBridge = Pick<
  HostBridge,
  'storeLoad' | 'storeRead' | 'storeFind' | 'storeFindOne' | 'storeUpdate' | 'storeInsert' | 'storeRemove'
>;

/** One document database of the main process. Requests are carried out in the order in which they are made. */
export class LocalStore {
  constructor(
    readonly name: string,
    /** Looked up at each request: the page's own bridge does not exist yet while modules are loaded. */
    private readonly bridge: () => StoreBridge = () => hostBridge,
  ) {}

  /** Tells once when the database has begun anew without what it held. */
  load(): Promise<StoreLoss | undefined> {
    return answered((done) => this.bridge().storeLoad(this.name, done));
  }

  /** Everything, part by part. */
  async read(): Promise<StorePart[]> {
    return (await answered<StorePart[]>((done) => this.bridge().storeRead(this.name, done))) ?? [];
  }

  async find(query: object = {}): Promise<StoreDocument[]> {
    return (await answered<StoreDocument[]>((done) => this.bridge().storeFind(this.name, query, done))) ?? [];
  }

  findOne(query: object): Promise<StoreDocument | undefined> {
    return answered((done) => this.bridge().storeFindOne(this.name, query, done));
  }

  /** Replaces the document that matches, or inserts it. */
  put(query: object, document: object): Promise<void> {
    return answered((done) => this.bridge().storeUpdate(this.name, query, document, { upsert: true }, done));
  }

  /** Fails when one of the documents is stored already. */
  async insert(documents: readonly object[]): Promise<void> {
    await answered((done) => this.bridge().storeInsert(this.name, documents, done));
  }

  async remove(query: object): Promise<number> {
    return (await answered<number>((done) => this.bridge().storeRemove(this.name, query, done))) ?? 0;
  }
}

/** Copies everything stored here into a folder of its own and answers its path; without a copy nothing may be emptied. */
export const copyStoresAside = (): Promise<string> => answered<string>((done) => hostBridge.storeCopyAside(done));

function answered<Result>(request: (done: Completion<Result>) => void): Promise<Result> {
  return new Promise((resolve, reject) => {
    request((failure, result) => {
      if (failure) reject(failure);
      // The channel table says which requests have a result; those without one resolve to nothing.
      else resolve(result as Result);
    });
  });
}
