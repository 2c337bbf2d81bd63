import { holdViewsIn, isHeld } from '../base/halvoran/view';

// Whoever ticks one row after the other aims at where the next one stands, while the last tick may bring, take or move rows. So does
// whoever drags a row while others work, and the row itself must stay in the hand.

/** Since the last tick. */
const stillMs = 3000;

let still: { place: HTMLElement; end: () => void } | undefined;
const waiting = new Set<() => void>();

export const areRowsStill = (el: Element): boolean => isHeld(el);

/** From now on nothing in this place comes, goes or moves, until `letRowsMove`. */
export function holdRows(place: HTMLElement, end: () => void = () => undefined): void {
  still?.end();
  still = { place, end };
  holdViewsIn(place);
}

/** Called with each tick: from now on nothing in this place comes, goes or moves, until the pointer leaves it or some time has passed. */
export function keepRowsStill(place: HTMLElement): void {
  const listening = new AbortController();
  const { signal } = listening;
  const timer = setTimeout(letRowsMove, stillMs);
  const end = (): void => {
    clearTimeout(timer);
    listening.abort();
  };
  holdRows(place, end);
  // A finger leaves with each tap.
  place.addEventListener('pointerleave', ({ pointerType }) => pointerType !== 'touch' && letRowsMove(), { signal });
  place.addEventListener('beforeinput', letRowsMove, { signal });
}

/** Also for what the person does to the rows themselves. */
export function letRowsMove(): void {
  if (!still) return;
  still.end();
  still = undefined;
  const runs = [...waiting];
  waiting.clear();
  holdViewsIn(undefined);
  for (const run of runs) run();
}

/** At once unless they, or some of those in the element, stand still. */
export function whenRowsMove(el: Element, run: () => void): void {
  if (areRowsStill(el) || (still && el.contains(still.place))) waiting.add(run);
  else run();
}
