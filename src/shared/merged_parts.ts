import { compare, type Difference } from './differences';

/** How many parts may be looked at while two lists are compared. Lists that have less in common count as replaced. */
const maxLooks = 10_000_000;

/** What one of the writers has made of the same stretch of the first list. */
type Merge = (base: readonly string[], mine: readonly string[], held: readonly string[]) => readonly string[];

/** Merges two versions of a long list. Only the stretches that both have changed are handed on. */
export function mergedParts(
  base: readonly string[],
  mine: readonly string[],
  held: readonly string[],
  merge: Merge,
): string[] {
  const maxSteps = Math.min(500, Math.ceil(maxLooks / (base.length + 1)));
  const versions = [mine, held].map((parts) => new Version(parts, compare(base, parts, maxSteps)));
  const [own, other] = versions as [Version, Version];
  const merged: (readonly string[])[] = [];
  let place = 0;
  for (;;) {
    const from = Math.min(own.next, other.next);
    merged.push(base.slice(place, from));
    if (from === Infinity) return merged.flat();
    for (const version of versions) version.begin(from);
    let to = from;
    // What touches, or overlaps, is one stretch.
    while (own.next <= to || other.next <= to) to = Math.max(to, (own.next <= to ? own : other).take());
    const [ours, theirs] = [own.upTo(to), other.upTo(to)];
    if (!own.hasChanged) merged.push(theirs);
    else merged.push(other.hasChanged ? merge(base.slice(from, to), ours, theirs) : ours);
    place = to;
  }
}

class Version {
  hasChanged = false;
  #start = 0;
  #count = 0;
  /** How much further on a place of the first list is in this one. */
  #shift = 0;

  constructor(
    private readonly parts: readonly string[],
    private readonly differences: readonly Difference[],
  ) {}

  get next(): number {
    return this.differences[this.#count]?.from ?? Infinity;
  }

  begin(place: number): void {
    this.#start = place + this.#shift;
    this.hasChanged = false;
  }

  /** Goes over the next difference, and answers where it ends in the first list. */
  take(): number {
    const { to = 0, end = 0 } = this.differences[this.#count++] ?? {};
    this.#shift = end - to;
    this.hasChanged = true;
    return to;
  }

  upTo(place: number): readonly string[] {
    return this.parts.slice(this.#start, place + this.#shift);
  }
}
