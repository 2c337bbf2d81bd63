/*
 * Draws the list of keyboard shortcuts for the whiteboard and writes control combinations the way
 * the platform does. Rows are plain arrays that are filtered by the right to edit before they
 * become markup.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isMac } from '../paper/menus/shortcuts';

/** As menus write it. */
export const withControl = (key: string): string => (isMac() ? `⌘${key}` : `CTRL+${key}`);

export function drawShortcuts(mayEdit: boolean): TemplateResult {
  const arrows = '← ↑ → ↓';
  // Each row is its description followed by its keys, and each key gets a box of its own. The
  // arrows are one string and so share a box. Without the right to edit, seven of the fifteen rows
  // are false and the filter drops them, leaving eight.
  const keys = [
    mayEdit && [i18n.getSingular('New note, section, list; without a selection'), 'N', 'S', 'L'],
    mayEdit && [i18n.getSingular('Pen; without a selection'), 'P'],
    [i18n.getSingular('Select, write or open'), 'Enter'],
    [i18n.getSingular('Next element; while writing, next note'), 'Tab'],
    [i18n.getSingular('Select a neighbor'), 'Alt', arrows],
    mayEdit && [i18n.getSingular('Move; further with Shift'), arrows],
    mayEdit && [i18n.getSingular('Resize'), withControl(arrows)],
    [i18n.getSingular('Comments; in a list, new row'), withControl('Enter')],
    mayEdit && [i18n.getSingular('Duplicate'), withControl('D')],
    mayEdit && [i18n.getSingular('Put into a section'), withControl('G')],
    [i18n.getSingular('Select several'), 'Shift', i18n.getSingular('Drag')],
    [i18n.getSingular('Move the board'), i18n.getSingular('Space'), i18n.getSingular('Drag')],
    mayEdit && [i18n.getSingular('Move without snapping'), 'Alt', i18n.getSingular('Drag')],
    [i18n.getSingular('Zoom'), '+', '−', '0'],
    [i18n.getSingular('Fit to screen'), 'Home'],
  ];
  return html`<dl class="whiteboard-keys">
    ${keys
      .filter((row) => row !== false)
      .map(
        ([does, ...pressed]) =>
          html`<dt>${does}</dt>
            <dd>${pressed.map((key) => html`<kbd>${key}</kbd>`)}</dd>`,
      )}
  </dl>`;
}
