import { plainLetters } from '../base/text/util';

export interface TokenOption {
  id: string;
  name: string;
  group?: string;
}

export type Match<T> = { kind: 'option'; option: T } | { kind: 'create'; text: string };

interface Search<T> {
  text: string;
  searchText: (option: T) => string;
  /** Their order; options without a known group come last. */
  groups: readonly string[];
}

/** The options in which every typed word begins some word come first, then those that merely hold all of them. */
export function findMatches<T extends TokenOption>(options: readonly T[], search: Search<T>): Match<T>[] {
  const words = plainLetters(search.text).split(/\s+/).filter(Boolean);
  const ranked = options.flatMap((option) => {
    const text = plainLetters(search.searchText(option));
    if (!words.every((word) => text.includes(word))) return [];
    const startsAll = words.every((word) => ` ${text}`.includes(` ${word}`));
    const group = search.groups.indexOf(option.group ?? '');
    return [{ option, rank: (group < 0 ? search.groups.length : group) * 2 + (startsAll ? 0 : 1) }];
  });
  ranked.sort((a, b) => a.rank - b.rank);
  return ranked.map(({ option }) => ({ kind: 'option', option }));
}

/** Cuts pasted text into its parts, each once. */
export function splitPasted(text: string, separator: RegExp | undefined): string[] {
  if (!separator) return [];
  return [...new Set(text.split(separator).map((part) => part.trim()))].filter(Boolean);
}
