import { debounce } from '../base/timing/debounce';

const pauseMs = 700;
let dropping: AbortSignal | undefined;

/** Whether somebody may still be typing for a text that has gone. */
export const isTypedOn = (): boolean => dropping?.aborted === false;

/**
 * The text that somebody is writing has gone. Whoever is in the middle of a word sees that late: until they pause, their keys are
 * meant for that text, and do nothing.
 */
export function dropTypedOn(): void {
  const ending = new AbortController();
  dropping = ending.signal;
  const options = { signal: ending.signal, capture: true };
  const endSoon = debounce(() => ending.abort(), pauseMs);
  const drop = (event: KeyboardEvent): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
    endSoon();
  };
  addEventListener('keydown', drop, options);
  addEventListener('pointerdown', () => ending.abort(), options);
  endSoon();
}
