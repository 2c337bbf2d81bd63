/*
 * Finds a picture for a board and draws it as an image. A stored thumbnail or preview comes first;
 * without one, or when it fails to load, a built-in drawing is picked from the board's class,
 * view, theme or id. The same pick serves both cases, so a board looks alike whichever way it got
 * there.
 */
import { html, type TemplateResult } from 'lit-html';
import { Paper } from '../../model/paper';
import { Project } from '../../model/project';
import type { AnyBoard } from './kinds';

/** A drawing for each way in which a board can look. */
export const boardArt = {
  organic: new URL('../../assets/art/tile-organic.svg', import.meta.url).href,
  speed: new URL('../../assets/art/tile-boxes.svg', import.meta.url).href,
  radial: new URL('../../assets/art/tile-radial.svg', import.meta.url).href,
  ai: new URL('../../assets/art/tile-ai.svg', import.meta.url).href,
  CANVAS: new URL('../../assets/art/tile-canvas.svg', import.meta.url).href,
  WORKFLOW: new URL('../../assets/art/tile-workflow.svg', import.meta.url).href,
  GANTT: new URL('../../assets/art/tile-gantt.svg', import.meta.url).href,
  whiteboard: new URL('../../assets/art/tile-whiteboard.svg', import.meta.url).href,
};

/**
 * The place in this list is worked out from a board's id, so adding or moving an entry changes the
 * picture of existing maps.
 */
const smallMaps = [
  new URL('../../assets/art/template-party.svg', import.meta.url).href,
  new URL('../../assets/art/template-book.svg', import.meta.url).href,
  new URL('../../assets/art/template-learned.svg', import.meta.url).href,
  new URL('../../assets/art/template-week.svg', import.meta.url).href,
  new URL('../../assets/art/template-trip.svg', import.meta.url).href,
  new URL('../../assets/art/template-move.svg', import.meta.url).href,
];

function artOf(board: AnyBoard): string {
  // A task board with no view set is drawn as a workflow.
  if (board instanceof Project) return boardArt[board.get('defaultView') ?? 'WORKFLOW'];
  if (!(board instanceof Paper)) return boardArt.whiteboard;
  if (board.isRadialTheme()) return boardArt.radial;
  // Each map keeps its own.
  const number = Number.parseInt(board.id.slice(-4), 16) || 0;
  // Four hex digits give 0 to 65535: an id ending in "001f" gives 31, and 31 % 6 is 1, the second
  // drawing. A tail that cannot be parsed counts as 0.
  return smallMaps[number % smallMaps.length] ?? boardArt.organic;
}

/** The board's own picture, or a drawing of its kind. */
export function drawBoardArt(board: AnyBoard): TemplateResult {
  const { thumbnailUrl, previewImageUrl } = board.attributes;
  // Without the comparison, a drawing that fails to load itself would be set again at each error,
  // without end.
  const fallBack = ({ target }: Event): void => {
    if (target instanceof HTMLImageElement && target.src !== artOf(board)) target.src = artOf(board);
  };
  return html`<img
    class="board-art"
    src=${thumbnailUrl || previewImageUrl || artOf(board)}
    alt=""
    draggable="false"
    @error=${fallBack}
  />`;
}
