import type { ShellMessageBox } from './messages';
import { createOverlay, element } from './style';

/** What closes the boxes that are open, by their ids. */
const closings = new Map<string, () => void>();

export function closeMessageBox(id: string): void {
  closings.get(id)?.();
}

/** Answers the index of the chosen button; Escape chooses `cancelId`. */
export function showMessageBox(options: ShellMessageBox, id: string): Promise<number> {
  const { title, message, detail, buttons = ['OK'], defaultId = 0, cancelId = 0 } = options;
  const { host, root } = createOverlay(style);
  const dialog = document.createElement('dialog');
  if (title) dialog.append(element('h1', 'title', title));
  dialog.append(element('p', 'message', message));
  if (detail) dialog.append(element('p', 'detail', detail));
  const row = element('div', 'buttons');
  dialog.append(row);
  root.append(dialog);
  document.documentElement.append(host);

  return new Promise((resolve) => {
    function answer(index: number): void {
      closings.delete(id);
      host.remove();
      resolve(index);
    }
    closings.set(id, () => answer(cancelId));
    for (const [index, label] of buttons.entries()) {
      const button = element('button', index === defaultId ? 'primary' : '', label);
      button.addEventListener('click', () => answer(index));
      row.append(button);
      if (index === defaultId) button.autofocus = true;
    }
    dialog.addEventListener('cancel', (event) => {
      event.preventDefault();
      answer(cancelId);
    });
    // Keys meant for the question must not reach the page below it.
    for (const type of ['keydown', 'keyup', 'keypress'])
      dialog.addEventListener(type, (event) => event.stopPropagation());
    dialog.showModal();
  });
}

const style = `
  dialog {
    width: min(440px, calc(100vw - 48px)); max-height: calc(100vh - 48px); padding: 24px; overflow: auto;
    border: 0; border-radius: 16px; background: var(--paper); color: inherit;
    box-shadow: var(--shadow-dialog, 0 24px 64px rgb(17 44 38 / 0.28));
  }
  dialog::backdrop { background: rgb(17 44 38 / 0.32); }
  h1 { margin: 0 0 8px; font-size: 17px; line-height: 24px; font-weight: 620; }
  p { margin: 0; white-space: pre-line; }
  .detail { margin-top: 8px; color: var(--quiet); }
  .buttons { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 24px; }
  button {
    min-width: 84px; height: 36px; padding: 0 16px; border: 1px solid var(--edge); border-radius: 8px;
    background: transparent;
  }
  button:hover { background: var(--over); }
  button:focus-visible { outline: 2px solid var(--go); outline-offset: 2px; }
  .primary { border-color: transparent; background: var(--go); color: var(--on-go); }
  .primary:hover { background: var(--go-strong); }
`;
