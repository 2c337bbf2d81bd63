import { letterOf } from '../base/shell/letter_of';
import { textFields } from '../base/overlay/focus';

/**
 * "Select all" means the text that one writes in. Elsewhere the browser would mark every word of the program, buttons and all, as
 * if an action could follow. Called once, at the start.
 */
export function selectAllWithinFields(): void {
  window.addEventListener('keydown', (event) => {
    const { ctrlKey, metaKey, altKey, target } = event;
    if (!(ctrlKey || metaKey) || altKey || letterOf(event) !== 'a') return;
    const isInField = target instanceof Element && target.closest(textFields) !== null;
    if (!isInField) event.preventDefault();
  });
}
