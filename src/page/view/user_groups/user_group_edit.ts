/*
 * Shows one team and lets its picture, name, visibility and members be edited. The changes go
 * through the functions for team changes, and listeners on the team redraw the view when its data
 * changes, wherever that came from. Addresses that are not users yet are kept in a set and drawn
 * as pending rows until their message is answered. One method follows the members: it fetches
 * them, shows or removes the empty state, and asks for a redraw.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { UserGroupVisibilities } from '../../../shared/protocol/fields/user_group';
import { View } from '../../base/halvoran/view';
import { increment, track } from '../../base/tracking/tracking';
import { announce } from '../../kit/announce';
import { InlineEdit } from '../../kit/inline_edit';
import type { User } from '../../model/user';
import { UserGroup } from '../../model/user_group';
import type { ShellEntityManager } from '../app/contracts';
import { EditableAvatar } from '../avatar/avatar_editable';
import { followFaces } from '../avatar/face_template';
import { drawTool } from '../common/tool_button';
import { Invite } from '../invite/invite';
import { addressUser } from '../members/invites';
import { drawName, drawPerson } from '../members/member_template';
import { drawSelect } from '../widgets/select_template';
import { TeamsEmptyState } from './empty_state';
import { addToTeam, followWaitingAddresses, isTeamOwner, removeFromTeam, setTeamField } from './team_changes';

/** One team: its picture, name, visibility and members. */
export class UserGroupEdit extends View {
  readonly #name: InlineEdit;
  readonly #invite: Invite;
  /**
   * Shared by two owners: the avatar view gets it for its upload progress, and the template places
   * it beside that view.
   */
  readonly #progress = document.createElement('div');
  /** The addresses that the service has not answered for yet. */
  readonly #coming = new Set<string>();
  /**
   * An arrow function in a field, so it can be handed on as a callback and exists before the
   * constructor passes it. An answer may arrive after this view has been removed; then there is
   * nothing to redraw.
   */
  readonly #answered = (emails: readonly string[]): void => {
    for (const email of emails) this.#coming.delete(email);
    if (!this.isRemoved) this.#followMembers();
  };

  constructor(
    private readonly entityManager: ShellEntityManager,
    readonly team: UserGroup,
  ) {
    super(document.createElement('section'));
    this.el.className = 'user-group-edit';
    this.#name = new InlineEdit(document.createElement('div'), {
      value: team.get('name'),
      placeholder: i18n.getSingular('Group name'),
      opensOnClick: true,
      hasButtons: true,
      onBlur: 'ignore',
      validate: (name) => (name ? undefined : i18n.getSingular('Group name cannot be empty')),
    });
    this.#name.on('save', (name) => setTeamField(entityManager, team, 'name', name));
    // The inline edit is not added as a child view, so its end is tied to this view here.
    this.own(() => this.#name.destroy());

    this.#invite = this.addView(
      'invite',
      new Invite({
        entityManager,
        model: team,
        // A function and not a list, so that people who join while the view is open are excluded
        // too.
        getUsersToExclude: () => this.#members(),
        getUserGroupsToExclude: () => [team],
        allowInvitingLoggedInUser: true,
      }),
    ).render();
    this.#invite.on('event:add', (users) => this.#add(users));
    this.#addAvatar();

    // The editor's element is drawn by the editor itself, so a new name goes to it directly and
    // needs no render of this view.
    this.listenTo(team, 'change:name', () => this.#name.setValue(team.get('name')));
    this.listenTo(team, 'change:visibility', () => this.requestRender());
    this.listenTo(team, 'change:members', () => this.#followMembers());
    followFaces(this, entityManager, () => this.requestRender());
    // Has to precede the first look at the members, or a team with nobody but waiting addresses
    // would be shown as empty.
    for (const email of followWaitingAddresses(entityManager, team, this.#answered)) this.#coming.add(email);
    this.#followMembers();
  }

  focusInvite(): void {
    this.#invite.focus();
  }

  #members(): User[] {
    return this.entityManager.getCollection('USER_GROUP').getMembersAsUsers(this.team, this.entityManager);
  }

  /**
   * The signed-in user does not count: with only them as a member and no address waiting, the
   * empty state appears; one other member or a waiting address removes it. It can run many times,
   * so it adds the empty state only if there is none, which avoids building a second one with its
   * own arrow.
   */
  #followMembers(): void {
    const { entityManager, team } = this;
    const others = team.getMemberUserIds().filter((id) => id !== entityManager.user?.id);
    const redraw = (): void => this.requestRender();
    // Who can't be fetched has no row.
    for (const id of others) {
      // A failure redraws just as a success does, and the default error handling is skipped
      // because a missing row is the accepted outcome.
      entityManager.retrieveEntity({
        type: 'USER',
        id,
        success: redraw,
        error: redraw,
        skipDefaultErrorHandling: true,
      });
    }
    if (others.length || this.#coming.size) this.removeView('empty');
    else if (!this.hasView('empty')) this.addView('empty', new TeamsEmptyState(entityManager, 'INVITE')).render();
    redraw();
  }

  /**
   * Known people are members after the call; what it returns are the addresses to show as pending.
   */
  #add(users: readonly User[]): void {
    for (const email of addToTeam(this.entityManager, this.team, users, this.#answered)) this.#coming.add(email);
    this.#followMembers();
  }

  #addAvatar(): void {
    const { entityManager, team } = this;
    Object.assign(this.#progress, { className: 'progress', hidden: true });
    this.#progress.append(Object.assign(document.createElement('i'), { className: 'progress-bar' }));
    const avatar = new EditableAvatar({ entityManager, model: team, avatarUploadProgressEl: this.#progress });
    // Takes the address of an uploaded picture, or null when there is to be none.
    const store = (url: string | null): void => {
      setTeamField(entityManager, team, 'avatarUrl', url);
      track('discussion avatar uploaded');
      increment('#discussion avatars uploaded');
    };
    // A file has to be uploaded before there is an address to store. Anything else is stored as it
    // is, with undefined turned into null.
    avatar.on('event:avatar-changed', (picture) =>
      picture instanceof Blob ? avatar.uploadAvatar(picture, store) : store(picture ?? null),
    );
    this.addView('avatar', avatar).render();
  }

  protected override template(): TemplateResult {
    const { entityManager, team } = this;
    return html`<header>
        <div class="team-picture">${this.slot('avatar')}${this.#progress}</div>
        <div class="team-title keeps-short">
          <h1>${this.#name.el}</h1>
          <p class="muted">
            ${i18n.getSingular('Visible to')}
            ${drawSelect({
              label: i18n.getSingular('Visible to'),
              value: team.get('visibility'),
              values: Object.values(UserGroupVisibilities),
              textOf: UserGroup.GetVisibilityLabel,
              onChange: (value) =>
                setTeamField(entityManager, team, 'visibility', value) && announce(i18n.getSingular('Saved')),
            })}
          </p>
        </div>
      </header>
      <div id="add-members">${this.slot('invite')}</div>
      <ul class="people-rows" aria-label=${i18n.getSingular('Members')}>
        ${repeat(
          this.#members(),
          ({ id }) => id,
          (user) => this.#drawMember(user),
        )}
        ${[...this.#coming]
          .map(addressUser)
          .map(
            (user) =>
              html`<li class="row">${drawPerson(user)} ${drawName(user, i18n.getSingular('Is being added…'))}</li>`,
          )}
      </ul>
      ${this.slot('empty')}`;
  }

  /**
   * The same button leaves the group in the person's own row and removes somebody in another's.
   * The owner's row has a label in its place, so the owner can neither be removed nor leave from
   * here.
   */
  #drawMember(user: User): TemplateResult {
    const { entityManager, team } = this;
    const label = user === entityManager.user ? i18n.getSingular('Leave group') : i18n.getSingular('Remove from group');
    const className = 'small on-hover user-group-remove-member';
    const isOwner = isTeamOwner(team, user.id);
    return html`<li class="row" data-id=${user.id}>
      ${drawPerson(user)} ${drawName(user, user.get('email'))}
      ${isOwner ? html`<span class="end">${i18n.getSingular('(Owner)')}</span>` : nothing}
      ${isOwner ? nothing : drawTool('close', label, () => removeFromTeam(entityManager, team, user), { className, of: user.getDisplayName() })}
    </li>`;
  }
}
