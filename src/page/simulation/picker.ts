/** Chooses by chance, the same for the same seed. */
export class Picker {
  #count = 0;

  constructor(private readonly random: () => number) {}

  below(end: number): number {
    return Math.floor(this.random() * end);
  }

  chance(part: number): boolean {
    return this.random() < part;
  }

  one<const L extends readonly [unknown, ...unknown[]]>(list: L): L[number];
  one<T>(list: readonly T[]): T | undefined;
  one(list: readonly unknown[]): unknown {
    return list[this.below(list.length)];
  }

  some<T>(list: readonly T[], most = 3): T[] {
    return list.filter(() => this.chance(Math.min(1, most / 2 / list.length)));
  }

  /** A text that no other edit has written. */
  text(): string {
    return `t${++this.#count}-${this.below(1e6)}`;
  }
}
