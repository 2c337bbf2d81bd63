// In no screen of the program.
import { EmojiInputArea, type PickerPosition } from './input_area';

export { toImage, toShort } from './convert';

const areas = new WeakMap<Element, EmojiInputArea>();

/** Puts a text with emoji in the place of a field. The owner ends it by `destroyInputElement`. */
export function setupInputElement(
  element: HTMLElement,
  position: PickerPosition,
  container?: Element,
  completionParent?: Element,
  standalone = false,
): EmojiInputArea {
  destroyInputElement(element);
  const area = new EmojiInputArea(element, { position, container, completionParent, isStandalone: standalone });
  areas.set(element, area);
  return area;
}

/** Gives the field back, with the text that was typed. */
export function destroyInputElement(element: Element): void {
  areas.get(element)?.destroy();
  areas.delete(element);
}
