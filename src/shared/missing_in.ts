/** The entries of the second list that the first one lacks. */
export function missingIn<T>(list: readonly T[] = [], others: readonly T[] = []): T[] {
  const held = new Set(list);
  return others.filter((entry) => !held.has(entry));
}
