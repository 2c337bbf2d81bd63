/*
 * Lists the members of a board as rows with a face, a name, a role select and, where allowed, a
 * button to remove them. The rows are drawn from the store each time the board or the faces
 * change, so the view keeps no list of its own. Changes go straight to the store through
 * setMemberRole and removeMember, and a successful one is announced with "saved".
 */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import { followFaces } from '../avatar/face_template';
import { removeMember, setMemberRole } from '../board/changes';
import { type AnyBoard, followBoard, kindLabel, kindOf, mayOnBoard, membersOf } from '../board/kinds';
import { drawTool } from '../common/tool_button';
import { drawName, drawPerson, drawRoleSelect } from './member_template';

/** Who is on a board. Those who may, change roles and remove people here. */
export class ListMembers extends View<{ saved: [] }> {
  constructor(
    private readonly store: EntityStore,
    private readonly board: AnyBoard,
  ) {
    // The view's own element is the list, so that the rows of the template are its direct
    // children.
    super(document.createElement('ul'));
    this.el.className = 'people-rows entity-members';
    // Both followers share one callback that only asks for a render.
    const changed = (): void => this.requestRender();
    followBoard(this, store, board, { changed });
    followFaces(this, store, changed);
  }

  protected override template(): TemplateResult {
    const users = membersOf(this.store, this.board);
    // Rows are keyed by user id, so a row keeps its elements, and with them the focus, when others
    // come or go.
    if (users.length)
      return html`${repeat(
        users,
        ({ id }) => id,
        (user) => this.#drawRow(user),
      )}`;
    const entityTypeLabel = kindLabel(kindOf(this.board));
    return html`<li class="row muted">${i18n.getSingular('No {{entityTypeLabel}} members', { entityTypeLabel })}</li>`;
  }

  #drawRow(user: User): TemplateResult {
    const { store, board } = this;
    const isOwner = user.id === board.attributes.ownerUserId;
    // Being the owner goes before a pending answer. For everybody else the note is false, and
    // drawName then leaves it out.
    const note = isOwner ? i18n.getSingular('Owner') : user.isPendingUser() && i18n.getSingular('awaiting response');
    // Removing oneself is the same action as removing another, but it is worded as leaving.
    const label = user === store.user ? i18n.getSingular('Leave board') : i18n.getSingular('Delete member');
    const mayRemove = store.user && board.getMemberDeletePermission(user.id, store.user);
    // Takes the outcome of both actions: setMemberRole gives it at once, removeMember through a
    // promise. A change that was not saved stays silent.
    const tell = (isSaved: boolean): unknown => isSaved && this.trigger('saved');
    // The owner is shown as ADMIN whatever the board says of their role, and nobody can change it
    // here. Without the right to remove, an empty span stands in the button's place.
    return html`<li class="row" data-id=${user.id}>
      ${drawPerson(user)} ${drawName(user, note)}
      ${drawRoleSelect({
        kind: kindOf(board),
        user,
        role: isOwner ? 'ADMIN' : board.getUserPermission(user.id),
        isDisabled: isOwner || !mayOnBoard(board, 'update/members/update/permissionGroup'),
        onChange: (role) => tell(setMemberRole(store, board, user.id, role)),
      })}
      ${
        mayRemove
          ? drawTool('close', label, () => removeMember(store, board, user.id).then(tell), {
              className: 'small on-hover',
              ...(user !== store.user && { of: user.getDisplayName() }),
            })
          : html`<span class="no-tool"></span>`
      }
    </li>`;
  }
}
