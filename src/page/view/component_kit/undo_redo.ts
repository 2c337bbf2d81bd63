/*
 * Draws an undo and a redo button that are enabled as the undo manager allows. The manager is
 * asked once, at construction; after that each 'undo_manager/undo_state' event replaces both flags
 * and requests a render. A click changes no flag here, it only triggers an event, so a button's
 * look follows the next state that is announced.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { ShellEntityManager } from '../app/contracts';
import { drawTool } from '../common/tool_button';

/** The two buttons, for a tray. */
export class ViewUndoRedo extends View {
  #state: { undo: boolean; redo: boolean };

  constructor({ entityManager }: { entityManager: Pick<ShellEntityManager, 'undoManager'> }) {
    super();
    if (!entityManager) throw new Error('entityManager is required');
    this.el.id = 'undo-buttons-container';
    this.el.className = 'tray-part';
    const { undoManager } = entityManager;
    this.#state = { undo: undoManager.hasUndo(), redo: undoManager.hasRedo() };
    this.listenTo(Events, 'undo_manager/undo_state', (state) => {
      this.#state = state;
      this.requestRender();
    });
  }

  protected override template(): TemplateResult {
    // The name is event ending, class and state key at once: 'undo' triggers undo_manager/undo and
    // is disabled while #state.undo is false.
    const draw = (name: 'undo' | 'redo', label: string): TemplateResult =>
      drawTool(name, label, () => Events.trigger(`undo_manager/${name}`), {
        className: name,
        isDisabled: !this.#state[name],
      });
    return html`${draw('undo', i18n.getSingular('Undo'))}${draw('redo', i18n.getSingular('Redo'))}`;
  }
}
