/*
 * Draws the switch between the modes of a board, with a button for each entry of modeIds. It keeps
 * no state: the caller passes the current mode, and a click only triggers an event on the board.
 * The mark therefore moves when the caller draws again with another mode.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { Project } from '../../model/project';
import { type ModeId, modeIds, modeLooks } from './modes';

/** These are looked at for a moment: their names show only then. */
const passing: readonly ModeId[] = ['archived', 'feed'];

/** A button for each mode, the current one marked. */
export function ProjectViewSwitcher(board: Project, current: ModeId | undefined): TemplateResult {
  // While current is undefined no button is active and each one has a title. Later the current
  // button alone goes without.
  const draw = (id: ModeId): TemplateResult => {
    const { icon, label } = modeLooks[id];
    return html`<button
      type="button"
      class=${classMap({ active: id === current, passing: passing.includes(id) })}
      aria-pressed=${id === current}
      aria-label=${label()}
      title=${id === current ? nothing : label()}
      data-placement="bottom"
      @click=${() => board.trigger('projectDisplayOptions:projectViewChange', id)}
    >
      <i class="icon-${icon}"></i><span>${label()}</span>
    </button>`;
  };
  return html`<div class="segmented project-view-switcher" role="group" aria-label=${i18n.getSingular('View')}>
    ${modeIds.map(draw)}
  </div>`;
}
