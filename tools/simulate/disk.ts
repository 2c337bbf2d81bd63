import type { Engine, MemoryDisk, StoreBridge } from '../../src/page/simulation/machine';
import type { Scheduler } from './scheduler';

/** A request of the page to its stores that has not been carried out yet. */
interface Pending {
  name: string;
  step: () => void;
}

/**
 * The local stores of one machine. Each database carries out its requests in their order, but none waits for another. What the
 * page was told to be stored outlives it; of what was under way when it died, each database holds as much as it had got to.
 */
export class Disk {
  /** Every message that has ever been on disk on its way to the service. */
  readonly promisedMessageIds = new Set<string>();
  /** Now and then a write fails, as on a full disk. */
  isBad = true;
  readonly #databases = new Map<string, MemoryDisk>();
  #pending: Pending[] = [];

  constructor(
    private readonly engine: Engine,
    private readonly scheduler: Scheduler,
  ) {}

  documents(name: string): Record<string, unknown>[] {
    return this.#databases.get(name)?.documents(name) ?? [];
  }

  /** The number of the last message of the service that has been taken in and saved. */
  get takenUpTo(): number {
    return Number(this.documents('STORE').find(({ key }) => key === 'sequenceNumber')?.['value'] ?? 0);
  }

  /** After a failed write everything is loaded anew at the next start. Until then the databases may lag behind. */
  get isTrusted(): boolean {
    return !this.documents('STORE').some(({ key, value }) => key === 'fullLoadNeeded' && value === true);
  }

  /** What a page reaches of the disk for as long as it lives. */
  bridge(isAlive: () => boolean): StoreBridge {
    const to =
      (operation: keyof StoreBridge) =>
      (name: string, ...rest: unknown[]): void => {
        if (isAlive()) Reflect.apply(this.#database(name)[operation], undefined, [name, ...rest]);
      };
    return {
      storeLoad: to('storeLoad'),
      storeRead: to('storeRead'),
      storeFind: to('storeFind'),
      storeFindOne: to('storeFindOne'),
      storeUpdate: to('storeUpdate'),
      storeInsert: to('storeInsert'),
      storeRemove: to('storeRemove'),
      protectText: (text, done) => this.#later('text', () => done(null, text)),
      unprotectText: (text, done) => this.#later('text', () => done(null, text)),
    };
  }

  /** The page is gone. */
  interrupt(): void {
    const pending = this.#pending;
    this.#pending = [];
    const names = new Set(pending.map(({ name }) => name));
    for (const name of names) {
      const steps = pending.filter((entry) => entry.name === name);
      for (const { step } of steps.slice(0, Math.floor(this.scheduler.random() * (steps.length + 1)))) step();
    }
  }

  #database(name: string): MemoryDisk {
    let database = this.#databases.get(name);
    if (!database) {
      database = this.engine.createDisk(
        (step) => this.#later(name, step),
        (operation) => this.#failureOf(name, operation),
      );
      this.#databases.set(name, database);
    }
    return database;
  }

  #failureOf(name: string, operation: keyof StoreBridge): Error | undefined {
    const isWrite = operation === 'storeInsert' || operation === 'storeUpdate' || operation === 'storeRemove';
    if (!isWrite || name === 'STORE' || !this.isBad || !this.scheduler.chance(0.001)) return undefined;
    return new Error('The disk is full');
  }

  #later(name: string, step: () => void): void {
    const carryOut = (): void => {
      step();
      if (name === 'OUTBOUND_MESSAGES') {
        for (const { _id } of this.documents(name)) this.promisedMessageIds.add(String(_id));
      }
    };
    this.#pending.push({ name, step: carryOut });
    // The next of the same database, whichever request the time belongs to.
    this.scheduler.after(
      this.scheduler.chance(0.05) ? this.scheduler.between(0, 400) : this.scheduler.between(0, 4),
      () => {
        const index = this.#pending.findIndex((pending) => pending.name === name);
        const [next] = index < 0 ? [] : this.#pending.splice(index, 1);
        next?.step();
      },
    );
  }
}
