import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { isMac } from '../paper/menus/shortcuts';

/** As menus write it. */
export const withControl = (key: string): string => (isMac() ? `⌘${key}` : `CTRL+${key}`);

export function drawShortcuts(): TemplateResult {
  const arrows = '← ↑ → ↓';
  const keys = [
    [i18n.getSingular('New note, section, list; without a selection'), 'N', 'S', 'L'],
    [i18n.getSingular('Pen; without a selection'), 'P'],
    [i18n.getSingular('Select, write or open'), 'Enter'],
    [i18n.getSingular('Next element; while writing, next note'), 'Tab'],
    [i18n.getSingular('Select a neighbor'), 'Alt', arrows],
    [i18n.getSingular('Move; further with Shift'), arrows],
    [i18n.getSingular('Resize'), withControl(arrows)],
    [i18n.getSingular('Comments; in a list, new row'), withControl('Enter')],
    [i18n.getSingular('Duplicate'), withControl('D')],
    [i18n.getSingular('Put into a section'), withControl('G')],
    [i18n.getSingular('Select several'), 'Shift', i18n.getSingular('Drag')],
    [i18n.getSingular('Move the board'), i18n.getSingular('Space'), i18n.getSingular('Drag')],
    [i18n.getSingular('Move without snapping'), 'Alt', i18n.getSingular('Drag')],
    [i18n.getSingular('Zoom'), '+', '−', '0'],
    [i18n.getSingular('Fit to screen'), 'Home'],
  ];
  return html`<dl class="whiteboard-keys">
    ${keys.map(
      ([does, ...pressed]) =>
        html`<dt>${does}</dt>
          <dd>${pressed.map((key) => html`<kbd>${key}</kbd>`)}</dd>`,
    )}
  </dl>`;
}
