export interface Page<T> {
  entries: T[];
  more: boolean;
}

/**
 * The first entries of a sorted list. Entries of the same instant stay together, since the next page begins below the
 * last instant; `more` is true only with a page that has something on it.
 */
export function firstPage<T>(
  entries: readonly T[],
  size: number,
  instantOf: (entry: T) => string | null | undefined,
): Page<T> {
  let end = Math.min(size, entries.length);
  const last = entries[end - 1];
  if (last === undefined) return { entries: [], more: false };
  for (let next = entries[end]; next !== undefined && instantOf(next) === instantOf(last); next = entries[end]) end++;
  return { entries: entries.slice(0, end), more: end < entries.length };
}

/**
 * The first page of what is wanted of a long sorted list. It is read only as far as the page needs, which may be far: a
 * filter can leave little.
 */
export function readPage<T>(
  read: (limit: number) => T[],
  isWanted: (entry: T) => boolean,
  size: number,
  instantOf: (entry: T) => string | null | undefined,
): Page<T> {
  for (let limit = 200; ; limit *= 4) {
    const found = read(limit);
    const page = firstPage(found.filter(isWanted), size, instantOf);
    if (page.more || found.length < limit) return page;
  }
}

export const newestFirst =
  <T>(instantOf: (entry: T) => string | null | undefined) =>
  (a: T, b: T): number => {
    const [first, second] = [instantOf(a) ?? '', instantOf(b) ?? ''];
    return first < second ? 1 : first > second ? -1 : 0;
  };
