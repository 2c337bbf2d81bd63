/*
 * Lets roles be chosen for people who have not been invited yet. The dialog works on copies of the
 * invitees, writes each choice into its copy, and hands the copies over as its result when the
 * form is submitted. Whoever opened it applies them; a dialog closed in another way leaves the
 * roles as they were.
 */
import { html, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import { Dialog } from '../../base/overlay/dialog';
import { kindLabel } from '../board/kinds';
import { drawCancelButton, drawCloseButton, onSubmit } from '../common/dialog_parts';
import { siteLink } from '../common/site_links';
import type { Invitee } from './invites';
import { drawName, drawPerson, drawRoleSelect } from './member_template';

/** Sets the roles of the people who are about to be invited. Cancelled, it gives nothing. */
export class MemberPermissions extends Dialog<{ invitees: readonly Invitee[] }> {
  /**
   * Holds the choices until the form is submitted.
   */
  readonly #invitees: Invitee[];

  constructor(
    private readonly kind: BoardKind,
    invitees: readonly Invitee[],
  ) {
    super();
    // Each entry is copied because the selects write to its role: with the caller's own objects,
    // cancelling could not undo a choice. The users inside are still the shared records.
    this.#invitees = invitees.map((invitee) => ({ ...invitee }));
  }

  protected override template(): TemplateResult {
    const { kind } = this;
    // Whiteboards share the help page of the task boards.
    const help = kind === 'PAPER' ? '/help/mind-map-permissions' : '/help/task-board-permissions';
    // A choice needs no render, since the select already shows it and nothing else here depends on
    // the role. The order of the invitees stays that of the caller, and people whose role was not
    // touched are part of the result as well.
    return html`<form
      class="modal member-permissions"
      @submit=${onSubmit(() => this.close({ invitees: this.#invitees }))}
    >
      <header>
        <h2>${i18n.getSingular('{{entityTypeLabel}} permissions', { entityTypeLabel: kindLabel(kind) })}</h2>
        ${drawCloseButton()}
      </header>
      <div class="body">
        <p class="members-tip">
          <i class="icon-help"></i>
          <span>
            <strong>${i18n.getSingular('ZuvoTip')}:</strong>
            ${i18n.getSingular('Permissions help you control what others can see and edit')}.
            ${siteLink(i18n.getSingular('Tell me more!'), help)}
          </span>
        </p>
        <ul class="people-rows">
          ${this.#invitees.map(
            (invitee) =>
              html`<li class="row">
                ${drawPerson(invitee.user)} ${drawName(invitee.user)}
                ${drawRoleSelect({ kind, ...invitee, onChange: (role) => (invitee.role = role) })}
              </li>`,
          )}
        </ul>
      </div>
      <footer>
        ${drawCancelButton()}
        <button class="btn btn-primary">${i18n.getSingular('Set permissions')}</button>
      </footer>
    </form>`;
  }
}
