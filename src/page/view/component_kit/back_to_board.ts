/*
 * Draws the button that leads back to the board, or the item on it, where the person was before,
 * by a fragment that it hands to the router.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';

/** Where the person came from: a board, and perhaps something on it. */
export interface PreviousBoard {
  prevBoardId?: string | undefined;
  prevBoardType?: BoardKind | undefined;
  prevBoardEntityId?: string | undefined;
}

/**
 * A kind that is missing or unknown counts as a whiteboard.
 */
function wayTo(kind: string | undefined): { board: string; item: string; label: string } {
  if (kind === 'PAPER') return { board: 'mindmaps', item: 'branches', label: i18n.getSingular('Back to Mind Map') };
  if (kind === 'PROJECT') return { board: 'projects', item: 'tasks', label: i18n.getSingular('Back to Task Board') };
  return { board: 'whiteboards', item: 'whiteboard-elements', label: i18n.getSingular('Back to Whiteboard') };
}

export function drawBackToBoard(previous: PreviousBoard): TemplateResult | typeof nothing {
  const { prevBoardId, prevBoardType, prevBoardEntityId } = previous;
  if (!prevBoardId) return nothing;
  const { board, item, label } = wayTo(prevBoardType);
  // An item's address stands without its board: type PROJECT, board b1 and item t1 give tasks/t1,
  // and without the item projects/b1. The board id still decides whether there is a button at all.
  const fragment = prevBoardEntityId ? `${item}/${prevBoardEntityId}` : `${board}/${prevBoardId}`;
  return html`<button
    type="button"
    class="btn back-to-board"
    title=${label}
    @click=${() => Events.trigger('router/navigate', fragment, { trigger: true })}
  >
    <i class="icon-arrow-left"></i><span class="tool-label">${label}</span>
  </button>`;
}
