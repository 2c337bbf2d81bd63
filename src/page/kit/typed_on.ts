import { textFields } from '../base/overlay/focus';
import { debounce } from '../base/timing/debounce';

const pauseMs = 700;

/**
 * The text that somebody is writing has gone. Whoever is in the middle of a word sees that late: until they pause, their keys are
 * meant for that text, and do nothing.
 */
export function dropTypedOn(): void {
  const ending = new AbortController();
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

/** The same for all that is written in an element, such as a panel about something that was deleted. */
export function dropTypedOnIn(el: Element): void {
  const at = document.activeElement;
  if (at?.matches(textFields) && el.contains(at)) dropTypedOn();
}
