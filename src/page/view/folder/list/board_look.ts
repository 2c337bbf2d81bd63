import { html, nothing, type TemplateResult } from 'lit-html';
import { getViewTag } from '../../../base/board/util';
import { Paper } from '../../../model/paper';
import { Project } from '../../../model/project';
import type { User } from '../../../model/user';
import { drawFace } from '../../avatar/face_template';
import type { boardArt } from '../../board/board_art';
import type { AnyBoard } from '../../board/kinds';

export type Look = Exclude<keyof typeof boardArt, 'ai'>;

function lookOf(board: AnyBoard): Look {
  if (board instanceof Paper) return board.isRadialTheme() ? 'radial' : board.isOrganicTheme() ? 'organic' : 'speed';
  return board instanceof Project ? (board.get('defaultView') ?? 'WORKFLOW') : 'whiteboard';
}

const signs: Readonly<Record<Look, readonly [icon: string, hue: string]>> = {
  organic: ['mind-map', ''],
  radial: ['mind-map', ''],
  speed: ['mind-map', ''],
  CANVAS: ['canvas', 'hue-10'],
  GANTT: ['gantt', 'hue-10'],
  WORKFLOW: ['task-board', 'hue-10'],
  whiteboard: ['whiteboard', 'hue-1'],
};

/** The small coloured sign that tells the kind of a board. */
export function drawKind(board: AnyBoard): TemplateResult {
  const [icon, hue] = signs[lookOf(board)];
  const { name } = getViewTag(board);
  return html`<span class="board-kind ${hue}" role="img" aria-label=${name} title=${name}
    ><i class="icon-${icon}"></i
  ></span>`;
}

/** The first faces, and the number of the others. */
export function drawMembers(
  members: readonly User[],
  most = 3,
  drawOne: (user: User) => unknown = drawFace,
): TemplateResult {
  const others = members.slice(most);
  const names = (): string => others.map((user) => user.getDisplayName()).join(', ');
  return html`<span class="avatar-group board-members"
    >${members.slice(0, most).map((user) => drawOne(user))}${
      others.length ? html`<span class="avatar s more" title=${names()}>+${others.length}</span>` : nothing
    }</span
  >`;
}
