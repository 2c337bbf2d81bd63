import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import { User } from '../../model/user';
import { drawFace, drawFacePicture } from '../avatar/face_template';
import { kindOf } from '../board/kinds';

/** A chat as plain markup, for rows in which its name stands beside it: the other person, its picture, or its first letters. */
export function drawChatFace(
  store: EntityStore,
  discussion: Discussion,
  { showPresence = false } = {},
): TemplateResult {
  const other = discussion.isOneToOneDiscussion() ? discussion.getOtherMember(store) : undefined;
  if (other) {
    const isContact = store.user?.isCurrentContact(other.id) === true;
    return drawFace(other, { isDecorative: true, showPresence: showPresence && isContact });
  }
  const { background, foreground: color } = discussion.getPalette();
  const board = discussion.getParent(store);
  return html`<span class="avatar face" aria-hidden="true"
    ><span class="initials" style=${styleMap({ color, background })}
      >${User.GetInitials(discussion.getDiscussionName(store, false).name)}</span
    >${drawFacePicture(discussion.get('avatarUrl'))}${board ? html`<span class="board-sign"><i class="icon-${boardIcons[kindOf(board)]}"></i></span>` : nothing}</span
  >`;
}

export const boardIcons = { PROJECT: 'task-board', PAPER: 'mind-map', PROJECT_BOARD: 'whiteboard' } as const;
