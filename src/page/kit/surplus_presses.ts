import { isCodeAwaited } from '../base/lazy';
import { canTakeFocus, textFields } from '../base/overlay/focus';
import { forgetOpenings, hasOpenedAt } from '../base/overlay/openings';

const pressable = 'a, button, input, summary';

/** Nobody has read in less what has come in the place of what was pressed. */
const readingMs = 500;
/** How far a hand strays between two clicks, in pixels. */
const straying = 10;

interface Press {
  /** The key, or the button of the mouse. */
  what: string;
  at: number;
  x: number;
  y: number;
  path: readonly EventTarget[];
}

const controlIn = (path: readonly EventTarget[]): Element | undefined =>
  path.find((el): el is Element => el instanceof Element && el.matches(pressable));

/**
 * Enter, the space bar and a click press what a person means, and that once. The second of two quick presses belongs to the first one:
 * it does nothing to what that has opened, nor to what stood behind something that it has taken away, such as the button behind a dialog.
 * Neither does a key that is held. Where the first has changed nothing, both together mean what they always do, such as selecting a word.
 * Called once, at the start.
 */
export function ignoreSurplusPresses(): void {
  let last: Press = { what: '', at: 0, x: 0, y: 0, path: [] };
  const isFirst = (press: Press): void => {
    last = press;
    forgetOpenings();
  };
  const isLeft = (pressed: EventTarget | undefined, target: Element): boolean => {
    if (!(pressed instanceof HTMLElement) || canTakeFocus(pressed) || target.matches(textFields)) return true;
    // On a map the first press ends a name, and the second begins the next branch.
    const main = target.closest('main');
    return !target.matches(pressable) && main !== null && last.path.includes(main);
  };
  ignoreKeys();
  ignoreClicks();

  function ignoreKeys(): void {
    addEventListener(
      'keydown',
      (event) => {
        const { key, repeat, target, timeStamp } = event;
        const isAgain = key === last.what && (repeat || timeStamp - last.at < readingMs);
        const isPress = key === 'Enter' || key === ' ';
        if (isAgain && isPress && target instanceof Element && !isLeft(last.path[0], target)) {
          last.at = timeStamp;
          event.preventDefault();
          event.stopImmediatePropagation();
          return;
        }
        isFirst({ what: key, at: timeStamp, x: 0, y: 0, path: event.composedPath() });
        // What the first press has opened would be pressed, too.
        const isHeld = key === 'Enter' && repeat && target instanceof Element;
        if (isHeld && target.matches(pressable)) event.preventDefault();
      },
      true,
    );
  }

  function ignoreClicks(): void {
    let isIgnored = false;
    const ignore = (event: Event): void => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    const isMeant = (path: readonly EventTarget[]): boolean => {
      const [target] = path;
      if (!(target instanceof Element)) return true;
      const pressed = controlIn(last.path);
      // What it opens is still on its way.
      const isAwaited = pressed !== undefined && pressed === controlIn(path) && isCodeAwaited();
      return !isAwaited && !hasOpenedAt(target) && isLeft(pressed, controlIn(path) ?? target);
    };
    addEventListener(
      'pointerdown',
      (event) => {
        const { pointerType, button, clientX: x, clientY: y, timeStamp: at } = event;
        const press = { what: `${pointerType} ${button}`, at, x, y, path: event.composedPath() };
        const isNear = Math.hypot(x - last.x, y - last.y) < straying;
        isIgnored = press.what === last.what && at - last.at < readingMs && isNear && !isMeant(press.path);
        if (isIgnored) ignore(event);
        else isFirst(press);
      },
      true,
    );
    addEventListener('keydown', () => (isIgnored = false), true);
    for (const type of ['mousedown', 'pointerup', 'mouseup', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const) {
      // A click without a count comes from a key or from the program.
      addEventListener(type, (event) => isIgnored && (type !== 'click' || event.detail > 0) && ignore(event), true);
    }
  }
}
