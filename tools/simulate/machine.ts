import { createHash } from 'node:crypto';
import type { SimulatedClient } from '../../src/page/simulation/machine';
import { isRecord } from '../../src/shared/json';
import { Disk } from './disk';
import type { BuiltEngine } from './evaluate';
import type { Network } from './network';
import type { Scheduler } from './scheduler';
import type { Answer } from './service';
import { textOf, type Trace } from './text';

/** Answers without a thread of its own, whose moment nobody could repeat. */
const digest = (_algorithm: 'SHA-256', data: Uint8Array): Promise<ArrayBuffer> =>
  Promise.resolve(new Uint8Array(createHash('sha256').update(data).digest()).buffer);

export interface MachineOptions {
  name: string;
  userId: string;
  engine: BuiltEngine;
  scheduler: Scheduler;
  network: Network;
  /** Hears of everything that happens. */
  trace: Trace | undefined;
  /** Hears of errors that the program has caught and logged. */
  onError: (error: Error) => void;
}

/** A person's machine: a clock, a disk and a connection. The program on it comes and goes. */
export class Machine {
  readonly name: string;
  readonly userId: string;
  readonly disk: Disk;
  isConnected = true;
  /**
   * Shifts only what Date tells. Timers and performance keep to the scheduler's time, and a change
   * takes effect at once in a running program.
   */
  clockAheadMs = 0;
  client: SimulatedClient | undefined;
  readonly #options: MachineOptions;
  readonly #localStorage = new Map<string, string>();
  /**
   * Replaced at each start, never revived: callbacks of an earlier start keep their own object and
   * stay dead.
   */
  #life = { isOver: true };

  constructor(options: MachineOptions) {
    const { name, userId, engine, scheduler } = options;
    this.#options = options;
    this.name = name;
    this.userId = userId;
    this.disk = new Disk(engine.idle, scheduler);
  }

  /**
   * A running program has to be killed first. Its life would not end here, and two programs would
   * then work on the same disk.
   */
  start(): void {
    const { scheduler, engine, trace } = this.#options;
    const life = { isOver: false };
    this.#life = life;
    this.client = engine.evaluate(this.#globals(life)).createClient(scheduler.random);
    trace?.(`${this.name} starts`);
    this.#carryOn(this.client.start(this.userId));
  }

  signInAgain(): void {
    this.#options.trace?.(`${this.name} signs in again`);
    if (this.client) this.#carryOn(this.client.signInAgain(this.userId));
  }

  /** Ends at any point, in the middle of whatever it does. */
  kill(): void {
    this.#options.trace?.(`${this.name} is killed`);
    // Has to come before the interruption: the disk still carries out some waiting steps then, and
    // store requests that these lead to are dropped only once the life is over.
    this.#life.isOver = true;
    this.client = undefined;
    this.disk.interrupt();
  }

  async close(): Promise<void> {
    const { client } = this;
    if (!client) return;
    this.#options.trace?.(`${this.name} closes`);
    await client.close();
    // By now the machine may have been killed and started again; the new program must go on.
    if (this.client === client) this.kill();
  }

  /** What fails only because the program has gone is no fault. */
  #carryOn(running: Promise<void>): void {
    // Taken now, as a later start may have put another life in place by the time the promise
    // fails. An error thrown below becomes an unhandled rejection.
    const life = this.#life;
    running.catch((error: unknown) => {
      if (!life.isOver) throw error;
    });
  }

  #globals(life: { isOver: boolean }): Record<string, unknown> {
    const { scheduler, trace } = this.#options;
    const isAlive = (): boolean => !life.isOver;
    const now = (): number => Math.floor(scheduler.now + this.clockAheadMs);
    const timers = new Set<number>();
    let lastTimer = 0;
    // Numbers begin at 1, so no timer is falsy. Clearing only forgets the number: the scheduler
    // still calls, but finds nothing to run. A missing, negative or unreadable delay becomes 1 ms.
    const setTimer = (run: () => void, delayMs = 0): number => {
      const timer = ++lastTimer;
      timers.add(timer);
      scheduler.after(Math.max(1, Number(delayMs) || 0), () => {
        if (timers.delete(timer) && isAlive()) run();
      });
      return timer;
    };
    const log = (...given: unknown[]): void => trace?.(`${this.name}: ${given.map(textOf).join(' ')}`);
    const logError = (...given: unknown[]): void => {
      log(...given);
      // Errors are also found as values of a logged object, one level deep.
      for (const value of given.flatMap((entry) => (isRecord(entry) ? Object.values(entry) : [entry]))) {
        if (value instanceof Error) this.#options.onError(value);
      }
    };
    // The members of Math are not enumerable, so a plain spread would lose them; their descriptors
    // are copied and only the random one is replaced.
    const globals: Record<string, unknown> = {
      Date: clockOf(now),
      Math: Object.defineProperties(
        {},
        { ...Object.getOwnPropertyDescriptors(Math), random: { value: scheduler.random } },
      ),
      setTimeout: setTimer,
      clearTimeout: (timer: number) => timers.delete(timer),
      setInterval: () => {
        throw new Error('The simulation has no intervals');
      },
      performance: { now: () => scheduler.now },
      console: { log, info: log, warn: log, error: logError, debug: log },
      crypto: { randomUUID: () => scheduler.newId(), subtle: { digest } },
      fetch: (url: string, init: FetchInit) => this.#fetch(url, init, isAlive),
      EventSource: this.#eventSource(isAlive),
      hostBridge: this.disk.bridge(isAlive),
      localStorage: storageOver(this.#localStorage),
      MessageChannel: undefined,
      document: undefined,
      window: undefined,
      navigator: { onLine: true, userAgent: 'simulation' },
      location: undefined,
    };
    return { ...globals, globalThis: globals, self: globals };
  }

  /**
   * Stays unsettled if the program has died. Aborting rejects at once but does not call the
   * request back: the service may still carry it out, and the later answer has no effect on a
   * settled promise.
   */
  #fetch(url: string, { method, headers, body, signal }: FetchInit, isAlive: () => boolean): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const fail = (): void => reject(new TypeError('Failed to fetch'));
      if (signal.aborted) return fail();
      signal.addEventListener('abort', fail, { once: true });
      // Asked anew on the way there and back, so a connection lost in between costs the answer.
      // The life is left out: what a killed program has sent can still arrive.
      const isConnected = (): boolean => this.isConnected;
      this.#options.network.send({ method, url, headers, body }, isConnected, (answer: Answer | undefined) => {
        if (!isAlive()) return;
        if (!answer) return fail();
        const { status, text } = answer;
        resolve({ status, ok: status < 300, statusText: '', text: () => Promise.resolve(text) });
      });
    });
  }

  #eventSource(isAlive: () => boolean): unknown {
    const { network } = this.#options;
    const isConnected = (): boolean => this.isConnected && isAlive();
    return class {
      static readonly CLOSED = 2;
      readonly CLOSED = 2;
      readyState = 0;
      readonly #listeners = new Map<string, ((event: unknown) => void)[]>();
      readonly #stream: { close(): void };

      constructor(address: string) {
        // The network reports only after a delay, which leaves the program time to add its
        // listeners.
        this.#stream = network.open(address, isConnected, {
          open: () => this.#tell('open', 1),
          message: (data) => this.#tell('message', 1, data),
          // 0 means that the network tries again by itself, 2 that it has given up.
          error: (isClosed) => this.#tell('error', isClosed ? 2 : 0),
        });
      }

      addEventListener(type: string, listener: (event: unknown) => void): void {
        // A new list each time, so one that is being told its event does not grow meanwhile.
        this.#listeners.set(type, [...(this.#listeners.get(type) ?? []), listener]);
      }

      close(): void {
        this.readyState = 2;
        this.#stream.close();
      }

      #tell(type: string, readyState: number, data?: string): void {
        if (!isAlive()) return;
        this.readyState = readyState;
        for (const listener of this.#listeners.get(type) ?? []) listener({ data });
      }
    };
  }
}

interface FetchInit {
  method: string;
  headers: Record<string, string>;
  body?: string;
  signal: AbortSignal;
}

/**
 * Without arguments a date takes the machine's time; with some, as in new Date(0), it behaves as
 * usual.
 */
const clockOf = (now: () => number): unknown =>
  class extends Date {
    constructor(...given: unknown[]) {
      super(...((given.length ? given : [now()]) as [number]));
    }

    static override now(): number {
      return now();
    }
  };

/**
 * Like a browser's storage it keeps strings, so 5 comes back as "5", and answers null for what is
 * missing.
 */
const storageOver = (values: Map<string, string>): object => ({
  getItem: (key: string) => values.get(key) ?? null,
  setItem: (key: string, value: unknown) => void values.set(key, String(value)),
  removeItem: (key: string) => void values.delete(key),
  clear: () => values.clear(),
  key: (index: number) => [...values.keys()][index] ?? null,
  get length() {
    return values.size;
  },
});
