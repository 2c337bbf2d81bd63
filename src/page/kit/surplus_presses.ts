import { canTakeFocus, textFields } from '../base/overlay/focus';

const pressable = 'a, button, input, summary';
/** Nobody has read in less what has come in the place of what was pressed. */
const readingMs = 500;

/**
 * Enter and the space bar press what a person means, and that once. The second of two quick presses was meant for what the first one
 * has taken away, such as a dialog: what has the focus now is not pressed, be it the button that had opened it. Neither is it by a
 * key that is held. Called once, at the start.
 */
export function ignoreSurplusKeys(): void {
  let last = { key: '', at: 0, path: [] as (EventTarget | null)[] };
  const isMeant = (target: Element): boolean => {
    const [pressed] = last.path;
    if (!(pressed instanceof HTMLElement) || canTakeFocus(pressed) || target.matches(textFields)) return true;
    // On a map the first press ends a name, and the second begins the next branch.
    return !target.matches(pressable) && last.path.includes(target.closest('main'));
  };
  addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target, timeStamp } = event;
      const isAgain = key === last.key && (repeat || timeStamp - last.at < readingMs);
      if (isAgain && (key === 'Enter' || key === ' ') && target instanceof Element && !isMeant(target)) {
        last.at = timeStamp;
        event.preventDefault();
        event.stopImmediatePropagation();
        return;
      }
      last = { key, at: timeStamp, path: event.composedPath() };
      // What the first press has opened would be pressed, too.
      const isHeld = key === 'Enter' && repeat && target instanceof Element;
      if (isHeld && target.matches(pressable)) event.preventDefault();
    },
    true,
  );
}
