import { nothing, type TemplateResult } from 'lit-html';
import { Events } from '../../base/halvoran/events';
import type { EntityStore } from '../../collection/entities';
import type { AnyBoard } from '../board/kinds';
import { getPresenterMessage } from '../board/live_share';
import { drawTool } from '../common/tool_button';

/** The sign in the header while a board is shared live. It brings back a bar that was dismissed. */
export function drawPresenterModeButton(board: AnyBoard, store: EntityStore): TemplateResult | typeof nothing {
  const hint = getPresenterMessage(board, store);
  const show = (): unknown => Events.trigger('presentation:showControls');
  return hint ? drawTool('live', hint, show, { className: 'live-button' }) : nothing;
}
