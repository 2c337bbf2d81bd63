import { holdViewsIn, isHeld } from '../base/halvoran/view';
import { drags } from './drag/drag';

// Whoever ticks one row after the other aims at where the next one stands, while the last tick may bring, take or move rows.

/** Since the last tick. */
const stillMs = 3000;

let end: (() => void) | undefined;
const waiting = new Set<() => void>();

export const areRowsStill = (el: Element): boolean => isHeld(el);

/** Called with each tick: from now on nothing in this place comes, goes or moves, until the pointer leaves it or some time has passed. */
export function keepRowsStill(place: HTMLElement): void {
  end?.();
  const listening = new AbortController();
  const { signal } = listening;
  const timer = setTimeout(letRowsMove, stillMs);
  end = () => {
    clearTimeout(timer);
    listening.abort();
  };
  // A finger leaves with each tap.
  place.addEventListener('pointerleave', ({ pointerType }) => pointerType !== 'touch' && letRowsMove(), { signal });
  place.addEventListener('beforeinput', letRowsMove, { signal });
  holdViewsIn(place);
}

/** Also for what the person does to the rows themselves. */
export function letRowsMove(): void {
  if (!end) return;
  end();
  end = undefined;
  const runs = [...waiting];
  waiting.clear();
  holdViewsIn(undefined);
  for (const run of runs) run();
}
drags.on('end', letRowsMove);

/** At once unless they stand still. */
export function whenRowsMove(el: Element, run: () => void): void {
  if (areRowsStill(el)) waiting.add(run);
  else run();
}
