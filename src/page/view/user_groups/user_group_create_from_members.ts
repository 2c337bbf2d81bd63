/*
 * Shows one of three things in the same place: a button, a form for the name, or a note that the
 * group exists with a link to it. Which one follows from whether a team has been created and
 * whether the form is present as a child view, so a change to either is followed by a render.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { EntityStore } from '../../collection/entities';
import type { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import { TeamNameForm } from './name_form';
import { createTeam } from './team_changes';

/** Makes a team of the people in a chat. */
export class UserGroupCreateFromMembers extends View {
  #team: UserGroup | undefined;

  constructor(private readonly options: { entityManager: EntityStore; memberUsers: readonly User[] }) {
    super();
    this.el.className = 'team-from-members';
  }

  #askForName(): void {
    const form = this.addView('name', new TeamNameForm()).render();
    // The form must go before the render, as the template asks whether it is there. The focus was
    // inside it, so it moves to the first button now drawn: the link to the new group, or the
    // create button after Escape.
    const end = (): void => {
      this.removeView('name');
      this.render().el.querySelector('button')?.focus();
    };
    form.on('view:closed', end);
    form.on('named', (name) => {
      this.#team = createTeam(this.options.entityManager, { name, others: this.options.memberUsers });
      end();
    });
    this.render();
    // Works only once the render above has put the form into its slot.
    form.focus();
  }

  protected override template(): TemplateResult {
    const team = this.#team;
    if (team) {
      const open = (): unknown => Events.trigger('controller/load/view', 'user-groups', { userGroupId: team.id });
      return html`<p class="group-created" role="status">
        <span class="saved"><i class="icon-check"></i>${i18n.getSingular('Group Created')}</span>
        <button type="button" class="link" @click=${open}>${i18n.getSingular('view')}</button>
      </p>`;
    }
    if (this.hasView('name')) return html`${this.slot('name')}`;
    return html`<button type="button" class="btn create-group" @click=${() => this.#askForName()}>
      <i class="icon-teams"></i>${i18n.getSingular('Create Group from Members')}
    </button>`;
  }
}
