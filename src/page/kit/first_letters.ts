import type { View } from '../base/halvoran/view';

/** As much of the browser's class as is used here. */
interface TextInput extends EventTarget {
  readonly text: string;
  updateText(start: number, end: number, text: string): void;
  updateSelection(start: number, end: number): void;
  updateControlBounds(bounds: DOMRect): void;
  updateSelectionBounds(bounds: DOMRect): void;
}

declare const EditContext: (new () => TextInput) | undefined;

export interface FirstLetters<Item> {
  /** Has the keys while something is selected. */
  readonly el: HTMLElement;
  /** What letters are for now, if for anything. */
  findItem(): Item | undefined;
  /** In the window. */
  rectOf(item: Item): DOMRect | undefined;
  beginEdit(item: Item, text: string): unknown;
}

/** Names of keys are words; Ctrl with Alt is how some systems tell of AltGr. */
export const isPrintable = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  !/^[A-Z]\w+$|^\s*$/.test(key) && !metaKey && (!ctrlKey || altKey);

/**
 * Whoever selects something and types writes in it. What a key writes with an accent before it, or in an input method, comes only as
 * text, and only to where text can be typed: while letters are for an item, `el` says that it is such a place. So no key that is
 * printable may be prevented then. The editor opens when the text is there: moving the focus would break a composition.
 * Answers what to call when something else is selected.
 */
export function takeFirstLetters<Item>(owner: View, options: FirstLetters<Item>): () => void {
  const { el } = options;
  if (typeof EditContext === 'undefined') {
    owner.listenToDom(el, 'keypress', (event) => {
      const item = isPrintable(event) ? options.findItem() : undefined;
      if (!item) return;
      event.preventDefault();
      options.beginEdit(item, event.key);
    });
    return () => undefined;
  }
  const input = new EditContext();
  const shown = Object.assign(document.createElement('div'), { className: 'composed-text' });
  let isComposing = false;
  const follow = (): void => {
    const item = options.findItem();
    const { text } = input;
    const rect = item && options.rectOf(item);
    shown.textContent = text;
    if (isComposing && text && rect) {
      shown.style.left = `${rect.left + rect.width / 2}px`;
      shown.style.top = `${rect.top + rect.height / 2}px`;
      if (!shown.isConnected) document.body.append(shown);
      input.updateControlBounds(rect);
      input.updateSelectionBounds(rect);
      return;
    }
    shown.remove();
    if (isComposing) return;
    input.updateText(0, text.length, '');
    input.updateSelection(0, 0);
    if (item && text.trim()) options.beginEdit(item, text);
  };
  // The browser keeps such an input for as long as it has listeners, and with them the whole screen.
  owner.listenToDom(input, 'compositionstart', () => (isComposing = true));
  const end = (): void => {
    isComposing = false;
    follow();
  };
  owner.listenToDom(input, 'compositionend', end);
  // Whoever presses something else has written this word: the press then ends the edit as any other.
  const isOutside = ({ clientX: x, clientY: y }: PointerEvent): boolean => {
    const item = options.findItem();
    const { left = 0, right = 0, top = 0, bottom = 0 } = (item && options.rectOf(item)) ?? {};
    return x < left || x > right || y < top || y > bottom;
  };
  owner.listenToDom(window, 'pointerdown', (event) => isComposing && isOutside(event) && end(), { capture: true });
  input.addEventListener('textupdate', follow);
  owner.own(() => input.removeEventListener('textupdate', follow));
  owner.own(() => shown.remove());
  const attach = (): void => {
    const wanted = options.findItem() ? input : null;
    if (Reflect.get(el, 'editContext') !== wanted) Reflect.set(el, 'editContext', wanted);
  };
  // What letters are for hangs on more than the selection, such as rights.
  owner.listenToDom(el, 'focus', attach);
  owner.listenToDom(el, 'keydown', attach);
  return attach;
}
