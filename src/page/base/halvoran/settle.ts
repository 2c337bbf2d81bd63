/** Something that gathers changes and speaks of them once they are all made. */
export interface Settling {
  /** Tells what was gathered and forgets it. */
  tellSettled(): void;
}

/** More rounds than any honest chain of changes needs: two listeners that answer each other without end. */
const mostRounds = 100;

/** Where a change came from: the person's own edit, a message of the service, or a load in bulk. */
export type Origin = 'own' | 'live' | 'load';

let origin: Origin = 'own';
export const currentOrigin = (): Origin => origin;

/** All that `run` changes has this origin. */
export function withOrigin<T>(given: Origin, run: () => T): T {
  const outer = origin;
  origin = given;
  try {
    return run();
  } finally {
    origin = outer;
  }
}

let depth = 0;
const waiting = new Set<Settling>();

/** Joins all changes that `run` makes, anywhere on the page, into one round of `settled` events at its end. */
export function settle<T>(run: () => T): T {
  depth++;
  try {
    return run();
  } finally {
    try {
      // Told while still counting as inside: what the listeners change joins the next round.
      if (depth === 1) tellAll();
    } finally {
      depth--;
    }
  }
}

/** To be called inside `settle`. */
export function willSettle(collection: Settling): void {
  waiting.add(collection);
}

function tellAll(): void {
  for (let round = 0; waiting.size; round++) {
    if (round === mostRounds) {
      waiting.clear();
      throw new Error('Listeners of "settled" keep changing what they listen to');
    }
    const told = [...waiting];
    waiting.clear();
    for (const collection of told) collection.tellSettled();
  }
}
