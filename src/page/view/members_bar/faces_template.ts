/*
 * Draws a compact button with the first faces of a board and a counter for the rest. The members
 * are read afresh on each call, so the caller has to draw again when they change. A press hands
 * the same store, board and view type on to the members popover, which is anchored to the button.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import type { EntityStore } from '../../collection/entities';
import type { AvatarViewType } from '../avatar/avatar';
import { drawFace } from '../avatar/face_template';
import { type AnyBoard, membersOf } from '../board/kinds';
import { openMembersPopover } from './members_popover';

const mostFaces = 3;

interface FacesOptions {
  /** In pixels. */
  size?: number | undefined;
  viewType?: AvatarViewType | undefined;
}

/** The first members of a board and how many more it has; a press lists all. Nothing for templates, and for one person alone. */
export function drawMemberFaces(
  entityManager: EntityStore,
  model: AnyBoard,
  { size = 24, viewType }: FacesOptions = {},
): TemplateResult | typeof nothing {
  const users = membersOf(entityManager, model);
  if (model.isTypeTemplate() || users.length < 2) return nothing;
  // Zero or less when every face fits, which drops the counter: 5 members give +2, 3 give none,
  // and from 103 on it reads 99+.
  const more = users.length - mostFaces;
  const label = i18n.getPlural('1 member', '{{count}} members', { count: users.length });
  const open = (event: Event): void => {
    // The row around it opens the board.
    event.preventDefault();
    event.stopPropagation();
    // The button that holds the listener, not the face or counter inside it that was hit.
    if (event.currentTarget instanceof Element)
      openMembersPopover(event.currentTarget, { entityManager, model, viewType });
  };
  return html`<button
    type="button"
    class="avatar-group member-faces"
    style=${styleMap({ '--avatar-size': `${size}px` })}
    aria-haspopup="dialog"
    @click=${open}
  >
    ${users.slice(0, mostFaces).map((user) => drawFace(user, { isDecorative: true }))}
    ${more > 0 ? html`<span class="avatar more" aria-hidden="true">${more > 99 ? '99+' : `+${more}`}</span>` : nothing}
    <span class="screen-reader-only">${label}</span>
  </button>`;
}
