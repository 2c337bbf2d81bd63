export const logsKey = 'consoleWrapper.logs';
const longestStore = 1_048_576;
const batchLength = 262_144;

/** The rolling store of captured lines in the web view's own storage, the oldest first. */
export class LogStore {
  /** Lines dropped by the limit and not yet told. */
  trimmedLogCount = 0;
  #waiting = '';

  /** The lines of one turn are written together: each write takes the whole store. */
  append(line: string): void {
    if (!this.#waiting) queueMicrotask(() => this.#flush());
    this.#waiting += `${line}\n`;
  }

  read(): string {
    this.#flush();
    return this.#stored();
  }

  /** Takes away what the service has stored; lines that came meanwhile stay. */
  remove(text: string): void {
    const all = this.read();
    const at = all.indexOf(text);
    if (at >= 0) localStorage.setItem(logsKey, all.slice(0, at) + all.slice(at + text.length));
  }

  #stored(): string {
    return localStorage.getItem(logsKey) ?? '';
  }

  #flush(): void {
    if (!this.#waiting) return;
    try {
      const text = this.#stored() + this.#waiting;
      this.#waiting = '';
      localStorage.setItem(logsKey, this.#trim(text));
    } catch {
      // A full storage loses these lines; the console has them all the same.
    }
  }

  #trim(text: string): string {
    let from = 0;
    while (text.length - from > longestStore) {
      from = text.indexOf('\n', from) + 1;
      this.trimmedLogCount++;
    }
    return text.slice(from);
  }
}

/** Whole lines in texts of about 256 KiB; a longer line goes alone. */
export function splitIntoBatches(text: string): string[] {
  const lines = text.split('\n').filter(Boolean);
  const perBatch = Math.max(1, Math.floor((batchLength * lines.length) / text.length));
  const batches: string[] = [];
  for (let from = 0; from < lines.length; from += perBatch) {
    batches.push(`${lines.slice(from, from + perBatch).join('\n')}\n`);
  }
  return batches;
}
