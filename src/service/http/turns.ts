/** Lets heavy pieces of work run one after the other. The next is that of whoever has waited longest without one. */
export class Turns {
  /** What waits to begin, by person. Whoever has had a turn goes to the end. */
  readonly #waiting = new Map<string, (() => void)[]>();
  /** While others wait, one piece of work may take this long at a time. */
  readonly #shareMs: number;
  #holder: { userId: string; makeRoom?: () => void } | undefined;

  constructor(shareMs = Infinity) {
    this.#shareMs = shareMs;
  }

  /** Once the signal comes the work has to end, and may take another turn. */
  async take<T>(userId: string, run: (endNow: AbortSignal) => Promise<T>): Promise<T> {
    await new Promise<void>((start) => {
      const own = this.#waiting.get(userId);
      if (own) own.push(start);
      else this.#waiting.set(userId, [start]);
      this.#goOn();
    });
    const ending = new AbortController();
    const shareEnd = this.#shareMs === Infinity ? undefined : setTimeout(() => this.#limit(ending), this.#shareMs);
    try {
      return await run(ending.signal);
    } finally {
      clearTimeout(shareEnd);
      this.#holder = undefined;
      const rest = this.#waiting.get(userId);
      this.#waiting.delete(userId);
      if (rest?.length) this.#waiting.set(userId, rest);
      this.#goOn();
    }
  }

  /** From now on the work ends as soon as somebody else waits. */
  #limit(ending: AbortController): void {
    if (this.#holder) this.#holder.makeRoom = () => ending.abort();
    this.#goOn();
  }

  #goOn(): void {
    for (const [userId, starts] of this.#waiting) {
      if (!this.#holder) {
        this.#holder = { userId };
        starts.shift()?.();
      } else if (this.#holder.userId !== userId) this.#holder.makeRoom?.();
    }
  }
}
