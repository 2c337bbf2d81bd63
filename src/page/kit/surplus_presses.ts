import { isCodeAwaited } from '../base/lazy';
import { canTakeFocus, textFields } from '../base/overlay/focus';
import { forgetOpenings, hasOpenedAt } from '../base/overlay/openings';

const pressable = 'a, button, input, summary';

/** Nobody has read in less what has come in the place of what was pressed. */
const readingMs = 500;
/** A double click is over: whoever still presses means each press. */
const doubleMs = 250;
/** How far a hand strays between two clicks, in pixels, and a finger between two taps. */
const [straying, strayingOfFinger] = [6, 20];

interface Press {
  /** The key, or the button of the mouse. */
  what: string;
  at: number;
  x: number;
  y: number;
  path: readonly EventTarget[];
}

/** The newest that was not ignored. */
let last: Press = { what: '', at: 0, x: 0, y: 0, path: [] };

function take(press: Press): void {
  last = press;
  forgetOpenings();
}

const controlIn = (path: readonly EventTarget[]): EventTarget | undefined =>
  path.find((el) => el instanceof Element && el.matches(pressable));

/**
 * Whoever clears a list presses where the next entry comes. A button that removes its entry at once says so by `data-removes`, with a
 * word for what it removes: the same button of the next entry takes the next press, but not the second one of a double click.
 */
function isNextRemoval(path: readonly EventTarget[]): boolean {
  const [before, now] = [last.path, path].map((each) => controlIn(each));
  const removed = now instanceof HTMLElement ? now.dataset['removes'] : undefined;
  return removed !== undefined && before instanceof HTMLElement && before.dataset['removes'] === removed;
}

function ignore(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/**
 * Enter, the space bar and a click press what a person means, and that once. The second of two quick presses belongs to the first one:
 * it does nothing to what that has opened, nor to what stood behind something that it has taken away, such as the button behind a dialog.
 * Neither does a key that is held. Where the first has changed nothing, both together mean what they always do, such as selecting a word.
 * Called once, at the start.
 */
export function ignoreSurplusPresses(): void {
  ignoreSurplusKeys();
  ignoreSurplusClicks();
}

function ignoreSurplusKeys(): void {
  const isMeant = (target: Element, event: KeyboardEvent): boolean => {
    if (isNextRemoval(event.composedPath())) return !event.repeat && event.timeStamp - last.at >= doubleMs;
    const [pressed] = last.path;
    if (!(pressed instanceof HTMLElement) || canTakeFocus(pressed) || target.matches(textFields)) return true;
    // On a map the first press ends a name, and the second begins the next branch.
    const main = target.closest('main');
    return !target.matches(pressable) && main !== null && last.path.includes(main);
  };
  addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, target, timeStamp } = event;
      const isAgain = key === last.what && (repeat || timeStamp - last.at < readingMs);
      if (isAgain && (key === 'Enter' || key === ' ') && target instanceof Element && !isMeant(target, event)) {
        // Whoever clears a list fast is heard again, as with the mouse.
        if (repeat || !isNextRemoval(event.composedPath())) last.at = timeStamp;
        ignore(event);
        return;
      }
      take({ what: key, at: timeStamp, x: 0, y: 0, path: event.composedPath() });
      // What the first press has opened would be pressed, too.
      const isHeld = key === 'Enter' && repeat && target instanceof Element;
      if (isHeld && target.matches(pressable)) event.preventDefault();
    },
    true,
  );
}

const restOfClick = ['mousedown', 'pointerup', 'mouseup', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const;

function ignoreSurplusClicks(): void {
  let isIgnored = false;
  const isMeant = ({ path, at }: Press): boolean => {
    const [target] = path;
    if (!(target instanceof Element)) return true;
    if (hasOpenedAt(target)) return false;
    if (isNextRemoval(path)) return at - last.at >= doubleMs;
    // A name that was pressed may have become a field.
    if (target.closest(textFields)) return true;
    const pressed = controlIn(last.path);
    // The hand has rested: another control has come there. And what the first press opens may still be on its way.
    return pressed === controlIn(path) && !(pressed && isCodeAwaited());
  };
  addEventListener(
    'pointerdown',
    (event) => {
      const { pointerType, button, clientX: x, clientY: y, timeStamp: at } = event;
      const press = { what: `${pointerType} ${button}`, at, x, y, path: event.composedPath() };
      const reach = pointerType === 'touch' ? strayingOfFinger : straying;
      const isAgain =
        press.what === last.what && at - last.at < readingMs && Math.hypot(x - last.x, y - last.y) < reach;
      isIgnored = isAgain && !isMeant(press);
      if (isIgnored) ignore(event);
      else take(press);
    },
    true,
  );
  addEventListener('keydown', () => (isIgnored = false), true);
  for (const type of restOfClick) {
    // A click without a count comes from a key or from the program.
    addEventListener(type, (event) => isIgnored && (type !== 'click' || event.detail > 0) && ignore(event), true);
  }
}
