/*
 * Draws the pieces of which the lists of people are made: a face or envelope, a name with a note,
 * the card of a person to be added, and the role select. The functions keep no state; what the
 * user does goes back through the callbacks onRemove and onChange. Only the card touches the page
 * itself, to hold its list at its height.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { getPermissionGroupLabel } from '../../model/board_labels';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { nameWith } from '../common/tool_button';
import { isAddress, type Role, rolesOf } from './invites';

/** Somebody who is known by their address only has an envelope for a face. */
export const drawPerson = (user: User): TemplateResult =>
  isAddress(user)
    ? html`<span class="avatar face pending" aria-hidden="true"><i class="icon-email"></i></span>`
    : drawFace(user, { isDecorative: true });

/**
 * The title gives the whole name where it is clipped, and bdi keeps a name written from right to
 * left from disturbing the text around it. An undefined, false or empty note draws nothing.
 */
export function drawName(user: User, note?: string | false): TemplateResult {
  const name = user.getDisplayName();
  return html`<span class="main">
    <strong class="clip" title=${name}><bdi>${name}</bdi></strong>
    ${note ? html`<span class="small muted clip">${note}</span>` : nothing}
  </span>`;
}

/** The card of somebody who is about to be added; it stands in a list of the class "pending-people". */
export const drawPendingPerson = (
  user: User,
  { onRemove, note }: { onRemove: () => void; note?: string | undefined },
): TemplateResult => {
  // Works from currentTarget, the button, as the target of the click may be the icon inside it.
  const remove = ({ currentTarget }: Event): void => {
    const list = currentTarget instanceof Element && currentTarget.closest('ul');
    // A dialog in the middle of the window that shrank would take the next card away from under the pointer.
    if (list) list.style.minHeight = `${list.offsetHeight}px`;
    // Has to come after the measuring: once the card is gone, the list would already be lower.
    onRemove();
  };
  return html`<li class="member" data-id=${user.id}>
    ${drawPerson(user)} ${drawName(user, note)}
    <button
      type="button"
      class="btn btn-icon remove"
      data-removes="person"
      title=${i18n.getSingular('Remove person')}
      aria-label=${nameWith(i18n.getSingular('Remove person'), user.getDisplayName())}
      @click=${remove}
    >
      <i class="icon-close"></i>
    </button>
  </li>`;
};

interface RoleChoice {
  kind: BoardKind;
  user: User;
  role: string | undefined;
  /**
   * Without it the select can be used, so a caller who must forbid changes has to say so.
   */
  isDisabled?: boolean;
  onChange: (role: Role) => void;
}

export function drawRoleSelect({ kind, user, role, isDisabled = false, onChange }: RoleChoice): TemplateResult {
  // The options are drawn from this same array, so selectedIndex leads straight to the role.
  // Without a selection the index is -1, which finds nothing, and onChange is not called.
  const roles = rolesOf(kind);
  const choose = ({ target }: Event): void => {
    const chosen = target instanceof HTMLSelectElement ? roles[target.selectedIndex] : undefined;
    if (chosen) onChange(chosen);
  };
  // The user changes the select behind the template's back. With live, each render compares with
  // what the option really shows, so a choice that was not accepted jumps back to the given role.
  return html`<select
    class="member-role"
    aria-label=${i18n.getSingular('Role of {{name}}', { name: user.getDisplayName() })}
    ?disabled=${isDisabled}
    @change=${choose}
  >
    ${roles.map(
      (each) => html`<option value=${each} .selected=${live(each === role)}>${getPermissionGroupLabel(each)}</option>`,
    )}
  </select>`;
}
