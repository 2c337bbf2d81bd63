import type { PaperView } from '../paper';

/** As much of the browser's class as is used here. */
interface TextInput extends EventTarget {
  readonly text: string;
  updateText(start: number, end: number, text: string): void;
  updateSelection(start: number, end: number): void;
  updateControlBounds(bounds: DOMRect): void;
  updateSelectionBounds(bounds: DOMRect): void;
}

declare const EditContext: (new () => TextInput) | undefined;

/**
 * Input methods and dead keys work only where text can be typed. While an item is selected the map says that it is such a place,
 * and what is composed there begins the edit. The editor opens only at the end: moving the focus would break the composition.
 */
export function editByComposing(map: PaperView): void {
  if (typeof EditContext === 'undefined') return;
  const input = new EditContext();
  const shown = Object.assign(document.createElement('div'), { className: 'map-composing' });
  let isComposing = false;
  const follow = (): void => {
    const item = map.typedItem;
    const { text } = input;
    const rect = item && map.getClientRect(item);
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
    if (item && text.trim()) map.commands.edit?.(item, { text });
  };
  // The browser keeps such an input for as long as it has listeners, and with them the whole map.
  map.listenToDom(input, 'compositionstart', () => (isComposing = true));
  map.listenToDom(input, 'compositionend', () => {
    isComposing = false;
    follow();
  });
  input.addEventListener('textupdate', follow);
  map.own(() => input.removeEventListener('textupdate', follow));
  const attach = (): void => void Reflect.set(map.focusEl, 'editContext', map.typedItem ? input : null);
  map.on('selectionChanged', attach);
  map.own(() => shown.remove());
}
