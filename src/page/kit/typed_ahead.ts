import { isCodeAwaited } from '../base/lazy';
import { fields } from '../base/overlay/focus';

/** What has the keys when a screen has just opened, or something has been pressed. None of them knows what to do with letters. */
const pressed = 'body, main, a, button, li, .edge-panel';

const isWritten = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  // The key for third characters counts as both of these.
  ['Backspace', 'Enter'].includes(key) || (key.length === 1 && ctrlKey === altKey && !metaKey);

/**
 * Whoever opens something goes on typing at once. While its code is on its way, the letters wait and are then written into the field
 * that gets the focus; a blank or Enter would press the button again. Called once, at the start.
 */
export function keepTypedAhead(): void {
  let typed = '';
  /** Its press may have left the focus where it was. */
  let hasPressedButton = false;
  const capture = { capture: true };
  const isWaiting = (target: EventTarget | null): boolean =>
    isCodeAwaited() &&
    target instanceof Element &&
    !target.matches(fields) &&
    (hasPressedButton || target.matches(pressed));
  addEventListener(
    'pointerdown',
    ({ target }) => {
      typed = '';
      hasPressedButton = target instanceof Element && target.closest('button') !== null;
    },
    capture,
  );
  addEventListener(
    'keydown',
    (event) => {
      const { key, target } = event;
      if (!isWaiting(target)) typed = '';
      else if (isWritten(event)) {
        event.preventDefault();
        event.stopImmediatePropagation();
        if (key === 'Backspace') typed = typed.slice(0, -1);
        else if (key !== 'Enter') typed += key;
      }
    },
    capture,
  );
  addEventListener('focusin', ({ target }) => {
    // A panel has the focus first, until its field is there.
    if (!(target instanceof Element) || !target.matches(fields)) return;
    const text = typed;
    typed = '';
    if (!text || !isCodeAwaited()) return;
    // Not before the field is ready for it: whoever gives the focus may have more to do.
    queueMicrotask(() => document.execCommand('insertText', false, text));
  });
}
