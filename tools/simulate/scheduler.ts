import { setImmediate } from 'node:timers/promises';

interface Entry {
  at: number;
  order: number;
  run: () => void;
}

const start = Date.parse('2026-05-04T08:00:00.000Z');

/** Numbers from 0 to 1, the same for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = Math.imul(seed, 0x9e3779b1) >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** The one clock of a simulation: everything that happens later stands here, and happens one by one. */
export class Scheduler {
  now = start;
  readonly random: () => number;
  /** A heap: each entry comes before those at twice its place. */
  readonly #entries: Entry[] = [];
  #order = 0;

  constructor(seed: number) {
    this.random = randomFrom(seed);
  }

  chance(part: number): boolean {
    return this.random() < part;
  }

  between(from: number, to: number): number {
    return from + this.random() * (to - from);
  }

  newId(): string {
    const [a = '', b = '', c = '', d = ''] = [0, 1, 2, 3].map(() =>
      Math.floor(this.random() * 2 ** 32)
        .toString(16)
        .padStart(8, '0'),
    );
    return `${a}-${b.slice(0, 4)}-4${b.slice(5)}-a${c.slice(1, 4)}-${c.slice(4)}${d}`;
  }

  after(delayMs: number, run: () => void): void {
    const entry = { at: this.now + Math.max(0, delayMs), order: this.#order++, run };
    const entries = this.#entries;
    let place = entries.length;
    while (place > 0) {
      const above = (place - 1) >> 1;
      const parent = entries[above];
      if (!parent || !isBefore(entry, parent)) break;
      entries[place] = parent;
      place = above;
    }
    entries[place] = entry;
  }

  wait(delayMs: number): Promise<void> {
    return new Promise((resolve) => this.after(delayMs, resolve));
  }

  /** Runs everything up to a time that lies so far ahead. What each step leads to at once ends before the next. */
  async run(durationMs: number): Promise<void> {
    const end = this.now + durationMs;
    for (let next = this.#entries[0]; next && next.at <= end; next = this.#entries[0]) {
      this.#removeFirst();
      this.now = Math.max(this.now, next.at);
      next.run();
      await setImmediate();
    }
    this.now = end;
  }

  #removeFirst(): void {
    const entries = this.#entries;
    const last = entries.pop();
    if (!last || !entries.length) return;
    let place = 0;
    for (;;) {
      let child = place * 2 + 1;
      const [left, right] = [entries[child], entries[child + 1]];
      if (left && right && isBefore(right, left)) child++;
      const smaller = entries[child];
      if (!smaller || isBefore(last, smaller)) break;
      entries[place] = smaller;
      place = child;
    }
    entries[place] = last;
  }
}

const isBefore = (a: Entry, b: Entry): boolean => a.at < b.at || (a.at === b.at && a.order < b.order);
