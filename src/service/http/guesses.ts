import { minuteMs } from '../../shared/days';
import { Refusal } from '../core/refusal';
import { Line } from './line';

const freeGuesses = 5;
const memoryMs = 15 * minuteMs;
const maxNames = 10_000;
/** After the free ones a name takes one guess in this time. A few callers may wait for theirs. */
const slow = { atOnce: 1, places: 4, restMs: 3000 };

interface Tries {
  wrong: number;
  since: number;
  line: Line;
}

/**
 * Keeps passwords from being guessed, without shutting out whoever knows them: after a few wrong ones all who try under
 * the same name wait for each other.
 */
export class Guesses {
  readonly #tries = new Map<string, Tries>();
  /** Apart: only who knows a password gets here, so nobody can push others out with names that they invent. */
  readonly #codes = new Map<string, Tries>();

  async judge(name: string, left: AbortSignal, isRight: () => Promise<boolean>): Promise<boolean> {
    const tries = triesOf(this.#tries, name);
    if (tries.wrong >= freeGuesses) return tries.line.pass(left, isRight);
    // Counted before the outcome is known: guesses that are sent side by side would all be free otherwise.
    tries.wrong++;
    let isWrong = false;
    try {
      isWrong = !(await isRight());
    } finally {
      if (!isWrong) tries.wrong--;
      // What nobody has judged says nothing about the name, and takes no room from others.
      if (tries.wrong === 0 && this.#tries.get(name) === tries) this.#tries.delete(name);
    }
    return !isWrong;
  }

  /** For codes so short that even slow guesses would find one: after a few, none is taken for a while. */
  countCode(name: string): void {
    const tries = triesOf(this.#codes, name);
    if (tries.wrong >= freeGuesses) throw new Refusal(429, 'TOO_MANY_ATTEMPTS');
    tries.wrong++;
  }

  forget(name: string): void {
    this.#tries.delete(name);
  }

  forgetCodes(name: string): void {
    this.#codes.delete(name);
  }
}

function triesOf(held: Map<string, Tries>, name: string): Tries {
  const now = Date.now();
  const known = held.get(name);
  if (known && now - known.since <= memoryMs) return known;
  held.delete(name);
  const [oldest] = held.keys();
  if (oldest !== undefined && held.size >= maxNames) held.delete(oldest);
  const tries = { wrong: 0, since: now, line: new Line(slow) };
  held.set(name, tries);
  return tries;
}
