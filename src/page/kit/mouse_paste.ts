import { textFields } from '../base/overlay/focus';

/**
 * On Linux the middle button pastes what is selected in any program. Beside a text field nobody means that: there the same button moves
 * a whiteboard, which would get a note each time. Called once, at the start.
 */
export function pasteByMouseWithinFields(): void {
  window.addEventListener('mouseup', (event) => {
    const { button, target } = event;
    const isInField = target instanceof Element && target.closest(textFields) !== null;
    if (button === 1 && !isInField) event.preventDefault();
  });
}
