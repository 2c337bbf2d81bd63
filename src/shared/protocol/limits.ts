/** Lists of hundreds of ids come in the address of a request. */
export const maxHeaderSize = 256 * 1024;

/**
 * How much one person may send at once. The service answers everybody in one thread, so nothing that is sent may keep it busy for
 * long. What it derives by itself may be more, and so may a record of an earlier version: that can still be read, and shrink.
 */
export const limits = {
  /** Letters of one text: a long book. */
  text: 1_000_000,
  /** Letters that people see of one text, unless it is notes. A browser can still lay them out at once. */
  written: 100_000,
  /** Letters of one message, and of one record. */
  message: 4_000_000,
  /** Entries of one list, or members of one record. */
  list: 10_000,
  /** Bytes of all that stands on one board: thousands of tasks, each with a page of notes. */
  board: 40_000_000,
  /** New entries or patches in one change. A category may be drawn round a map of 2,000 branches, and its undo names each. */
  change: 2_500,
  /** Entries that are looked at for one change, when its patches change a long list in turns. */
  looks: 2_000_000,
  /** Patches of one change that take in what others have written: for each, all that stands there is compared. */
  merged: 10,
  /** How deep branches and categories stand within each other. */
  levels: 500,
  /** Steps of the way to a value within a record. */
  path: 20,
  /** Lists and records within each other: deeper ones would exhaust the stack of every program that walks through them. */
  nesting: 200,
} as const;

/** Hits on one page of a search. Clients reckon with it when they ask for the next one. */
export const searchPageSize = 50;

export interface Size {
  /** Letters of the longest text. */
  text: number;
  /** Entries of the longest list. */
  list: number;
  /** Letters of the whole, about as many as its JSON text has. */
  message: number;
}

export function sizeOf(value: unknown): Size {
  const size = { text: 0, list: 0, message: 0 };
  measure(value, size);
  return size;
}

function measure(value: unknown, size: Size): void {
  size.message += 3;
  if (typeof value === 'string') {
    size.text = Math.max(size.text, value.length);
    size.message += value.length;
  } else if (Array.isArray(value)) {
    size.list = Math.max(size.list, value.length);
    for (const entry of value) measure(entry, size);
  } else if (typeof value === 'object' && value !== null) {
    let count = 0;
    for (const name in value) {
      count++;
      size.message += name.length + 3;
      measure((value as Readonly<Record<string, unknown>>)[name], size);
    }
    size.list = Math.max(size.list, count);
  }
}

/** Whether it keeps to the limits, or is no larger than what was there before. */
export const fits = (size: Size, former?: Size): boolean =>
  (['text', 'list', 'message'] as const).every((name) => size[name] <= Math.max(limits[name], former?.[name] ?? 0));
