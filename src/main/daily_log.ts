import { appendFileSync, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';

export interface Log {
  info(text: string): void;
  error(text: string): void;
}

const keptDays = 5;
const dayMs = 24 * 60 * 60 * 1000;

/** Plain lines, one file for each day of the user's calendar; files older than five days go. */
export class DailyLog implements Log {
  readonly #folder: string;
  readonly #now: () => Date;
  #waiting = '';
  #day = '';
  #isFailing = false;

  constructor(folder: string, now = (): Date => new Date()) {
    this.#folder = folder;
    this.#now = now;
    mkdirSync(folder, { recursive: true });
  }

  info(text: string): void {
    this.#write('info', text);
  }

  error(text: string): void {
    this.#write('error', text);
  }

  /** Before the process ends: lines are written once a turn, not one by one. */
  flush(): void {
    const lines = this.#waiting;
    this.#waiting = '';
    if (lines === '') return;
    const day = localDay(this.#now());
    try {
      if (day !== this.#day) this.#startDay(day);
      appendFileSync(join(this.#folder, `${day}.log`), lines, { mode: 0o600 });
      this.#isFailing = false;
    } catch (error) {
      // A full disk must not stop the program, nor fill the terminal.
      if (!this.#isFailing) console.error(`The log could not be written: ${String(error)}`);
      this.#isFailing = true;
    }
  }

  #write(level: string, text: string): void {
    if (this.#waiting === '') setImmediate(() => this.flush());
    // A text of several lines stays one entry: only entries start at the edge.
    this.#waiting += `${this.#now().toISOString()} ${level} ${text.replace(/\r?\n|\r/g, '\n  ')}\n`;
  }

  #startDay(day: string): void {
    this.#day = day;
    const firstKept = localDay(new Date(this.#now().getTime() - keptDays * dayMs));
    for (const file of readdirSync(this.#folder)) {
      if (/^\d{4}-\d\d-\d\d\.log$/.test(file) && file < `${firstKept}.log`) rmSync(join(this.#folder, file));
    }
  }
}

function localDay(time: Date): string {
  const parts = [time.getFullYear(), time.getMonth() + 1, time.getDate()];
  return parts.map((part, index) => String(part).padStart(index === 0 ? 4 : 2, '0')).join('-');
}
