/*
 * Collects people from the Invite view into a PendingPeople list and shows them as cards with
 * their roles. Each batch that Invite reports is added, the cards are drawn, Invite refreshes its
 * suggestions, and the host hears "members:updated". Roles are set in a dialog of their own and
 * written back to the list. The view sends nothing: a host reads invitees when it is ready,
 * calling takeTyped before that.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { openDialog } from '../../base/overlay/dialog';
import { track } from '../../base/tracking/tracking';
import { getPermissionGroupLabel } from '../../model/board_labels';
import { getOwnerPermissions, hasPermission } from '../../model/permissions/permissions';
import type { User } from '../../model/user';
import type { ShellEntityManager } from '../app/contracts';
import { type AnyBoard, boardNames, followBoard, kindLabel, membersOf } from '../board/kinds';
import { signedInUser } from '../common/signed_in';
import { Invite, type InviteSource } from '../invite/invite';
import type { Invitee } from './invites';
import { MemberPermissions } from './member_permissions';
import { drawPendingPerson } from './member_template';
import { PendingPeople } from './pending_people';

export interface PeopleToAddOptions {
  entityManager: ShellEntityManager;
  entityType: BoardKind;
  /** Absent while the board is being made. */
  model?: AnyBoard;
  /**
   * People who are on the list from the start, such as those chosen before the dialog was opened.
   */
  prefilledUsersToAdd?: readonly { userId: string }[] | undefined;
}

/**
 * Sources without a name here add people just the same, but their finish is not tracked.
 */
const sourceNames: Partial<Record<InviteSource, string>> = { google: 'google contacts', csv: 'upload csv contacts' };

/** Gathers the people who are about to be added to a board, with their roles. Its host invites them. */
export class PeopleToAdd extends View<{ 'members:updated': [{ numMembers: number }] }> {
  readonly #pending: PendingPeople;
  readonly #invite: Invite;

  constructor(private readonly options: PeopleToAddOptions) {
    super();
    const { entityManager, entityType, model, prefilledUsersToAdd = [] } = options;
    this.el.className = 'people-to-add';
    // A function rather than a list, since members may join while the view is open. Before the
    // board exists, only its maker counts as present.
    const getMembers = (): User[] => (model ? membersOf(entityManager, model) : [signedInUser(entityManager)]);
    // People invited to a template get READ_ONLY, and no role can be chosen for them here.
    this.#pending = new PendingPeople(model?.isTypeTemplate() ? 'READ_ONLY' : 'DEFAULT', getMembers);
    this.#pending.add(
      ...entityManager.getCollection('USER').filterByIds(prefilledUsersToAdd.map(({ userId }) => userId)),
    );

    // Asked anew on each call, so that Invite leaves out both the members and those who already
    // have a card.
    const getUsersToExclude = (): User[] => [...getMembers(), ...this.#pending.users];
    this.#invite = this.addView('invite', new Invite({ entityManager, model, getUsersToExclude })).render();
    const name = `${entityType.toLowerCase()} invite members`;
    this.#invite.on('view:google-contacts-opened', () => track(`${name} [google contacts]`));
    // The tracked count is of all the people who came from the source, including those whom the
    // list then skips as duplicates or members.
    this.#invite.on('event:add', (users, source) => {
      if (sourceNames[source]) track(`${name} [${sourceNames[source]} finished]`, { count: users.length });
      this.#pending.add(...users);
      this.#update();
    });
    // Somebody who joins from elsewhere loses their card at once, and the host learns the new
    // number.
    if (model) followBoard(this, entityManager, model, { changed: () => this.#update() });
  }

  /**
   * Worked out on each read, without those who are members by now, so it should be read right
   * before use.
   */
  get invitees(): Invitee[] {
    return this.#pending.invitees;
  }

  /** Takes an address that is still in the field. False when something else stands there, which is then marked. */
  takeTyped(): boolean {
    return this.#invite.takeTyped();
  }

  /**
   * The order counts: the host is told last, when the cards and the suggestions already match the
   * new list.
   */
  #update(): void {
    this.render();
    this.#invite.refreshSelectize();
    this.trigger('members:updated', { numMembers: this.#pending.users.length });
  }

  /**
   * The button that was clicked goes with its card, so the focus is put back into the field. The
   * role of the person is remembered in case they are added again.
   */
  #remove(user: User): void {
    this.#pending.remove(user);
    this.#update();
    this.#invite.focus();
  }

  #maySetRoles(): boolean {
    const { entityManager, entityType, model } = this.options;
    // A board that exists brings its own permissions; for one that is still being made, those of
    // an owner of this kind are taken.
    const permissions = model ? model.attributes.permissions : getOwnerPermissions(entityManager.user, entityType, {});
    return hasPermission(`${boardNames[entityType].prefix}/update/members/update/permissionGroup`, permissions);
  }

  #setRoles(): void {
    const dialog = new MemberPermissions(this.options.entityType, this.invitees);
    // Not when it has faded: the people may be invited before that.
    dialog.on('view:closing', () => {
      // A cancelled dialog has no result, and the loop then runs over nothing.
      for (const { user, role } of dialog.result?.invitees ?? []) this.#pending.setRole(user, role);
      this.render();
    });
    // The dialog takes the place of the one opened before under the same name, so they do not pile
    // up with each opening.
    void openDialog(this.replaceView('roles', dialog));
  }

  protected override template(): TemplateResult {
    // Read once, so that the cards, the hidden state of the list and the line below agree within
    // one render.
    const { invitees } = this;
    const hasRoles = !this.options.model?.isTypeTemplate();
    return html`${this.slot('invite')}
      <ul class="pending-people" aria-label=${i18n.getSingular('People to add')} ?hidden=${!invitees.length}>
        ${repeat(
          invitees,
          ({ user }) => user.id,
          ({ user, role }) =>
            drawPendingPerson(user, {
              note: hasRoles ? getPermissionGroupLabel(role) : undefined,
              onRemove: () => this.#remove(user),
            }),
        )}
      </ul>
      ${invitees.length && hasRoles ? this.#drawRolesLine() : nothing}`;
  }

  /**
   * The button is of type "button" because the view may stand in a form of its host, which a plain
   * button would submit.
   */
  #drawRolesLine(): TemplateResult {
    const entityTypeLabel = kindLabel(this.options.entityType);
    return html`<p class="roles-line">
      <span class="muted">
        ${i18n.getSingular('The people above will be added to your {{entityTypeLabel}}', { entityTypeLabel })}
      </span>
      <button type="button" class="btn small" ?disabled=${!this.#maySetRoles()} @click=${() => this.#setRoles()}>
        ${i18n.getSingular('Permissions')}
      </button>
    </p>`;
  }
}
