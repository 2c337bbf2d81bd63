/*
 * Shows the teams in two lists, by visibility, next to an editor for the open one. Rows, new teams
 * and changes in the collection do not open a team themselves: they trigger
 * 'controller/load/view', and whoever listens calls loadView(), which swaps the editor. The editor
 * also is the record of what is selected, so the lists have to be drawn again after a swap.
 * Changes to the teams come back through the collection's 'settled' event, which also picks
 * another team when the open one is gone.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import type { UserGroupVisibility } from '../../../shared/protocol/fields/user_group';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { UserGroup } from '../../model/user_group';
import type { ContentView, ScreenEvents, ShellEntityManager } from '../app/contracts';
import { followFaces } from '../avatar/face_template';
import { drawTeamFace } from '../avatar/team_face_template';
import { markAsSeen } from '../common/seen';
import { drawTool } from '../common/tool_button';
import { TeamsEmptyState } from './empty_state';
import { TeamNameForm } from './name_form';
import { createTeam, deleteTeam, isTeamOwner, removeFromTeam } from './team_changes';
import { UserGroupEdit } from './user_group_edit';

const USER_GROUPS_HELP_KEY = 'USER_GROUPS_HELP';

/**
 * The keys are the visibility values, so a list finds its texts by its own visibility. The texts
 * are functions, so they are looked up when drawn and not when the module loads.
 */
const lists = {
  MEMBERS: {
    title: () => i18n.getSingular('Your Groups'),
    placeholder: () => i18n.getSingular('You don’t have any groups yet. Create one using the [+] button above.'),
  },
  PLAN_MEMBERS: {
    title: () => i18n.getSingular('Groups in your Zuvo plan'),
    placeholder: () =>
      i18n.getSingular(
        'You don’t have any groups in your Zuvo plan yet. Create one using the [+] button above. These groups will be shared with everyone in your Zuvo plan.',
      ),
  },
};

/**
 * Without a team the options stay empty, and loadView() then takes the first team in order.
 */
const askFor = (team: UserGroup | undefined): void =>
  void Events.trigger('controller/load/view', 'user-groups', { ...(team && { userGroupId: team.id }) });

/** The person's teams, and the one that is open. */
export class UserGroups extends View<ScreenEvents> implements ContentView {
  /**
   * Undefined until the first loadView(). After that it is either the editor of a team or the
   * empty state.
   */
  #editor: UserGroupEdit | TeamsEmptyState | undefined;
  /** It opens ready for its first member. */
  #justMade: UserGroup | undefined;

  constructor(private readonly entityManager: ShellEntityManager) {
    super();
    this.el.className = 'user-groups';
    const teams = entityManager.getCollection('USER_GROUP');
    followFaces(this, entityManager, () => this.requestRender());
    this.listenTo(teams, 'settled', ({ added, origin }) => {
      const selected = this.#selected;
      // Teams that arrive while none is open bring up the first one. Own ones are left out,
      // because the 'named' handler in #toggleForm() opens them after it has set #justMade.
      const isFirst = origin !== 'own' && added.length > 0 && !selected;
      // The second half compares instances, not ids. If the open team was deleted, get() finds
      // nothing and the first remaining team is asked for; if another instance now has the same
      // id, that one is opened in its place.
      if (isFirst || (selected && teams.get(selected.id) !== selected))
        askFor(teams.get(selected?.id) ?? this.#ordered()[0]);
      // Names, counts and order may have changed even when the open team stays.
      this.requestRender();
    });
  }

  get #selected(): UserGroup | undefined {
    return this.#editor instanceof UserGroupEdit ? this.#editor.team : undefined;
  }

  #ordered(): readonly UserGroup[] {
    return this.entityManager.getCollection('USER_GROUP').getAvailableForUse().models;
  }

  /**
   * An id that finds no team leads to the empty state, not to the first team. The first team is
   * taken only when no id is given.
   */
  loadView(_mode: string, { userGroupId }: Readonly<Record<string, unknown>> = {}): void {
    const { entityManager } = this;
    const team =
      typeof userGroupId === 'string' ? entityManager.getCollection('USER_GROUP').get(userGroupId) : this.#ordered()[0];
    // Asking for the open team again keeps its editor, with whatever is being typed there. The
    // check on #editor lets the very first call through, when both sides may be undefined.
    if (this.#editor && team === this.#selected) return;
    const editor = team ? new UserGroupEdit(entityManager, team) : new TeamsEmptyState(entityManager, 'CREATE');
    // The editor has to be in place before the lists are drawn: the slot shows it, and #selected
    // reads the highlighted row from it.
    this.#editor = this.replaceView('editor', editor).render();
    this.render();
    // Focus comes after render(), once the editor is part of the page. Teams opened in another way
    // do not take the focus.
    if (editor instanceof UserGroupEdit && team === this.#justMade) editor.focusInvite();
    this.#justMade = undefined;
  }

  /**
   * The form is kept under the visibility as its name, so both lists can have one open, and a
   * second press on the same button closes it.
   */
  #toggleForm(visibility: UserGroupVisibility, button: HTMLElement): void {
    markAsSeen(this.entityManager, 'WEBAPP_ONBOARDING_USER_GROUPS_CREATE');
    if (this.#editor instanceof TeamsEmptyState) this.#editor.removeOnboarding();
    // Focus goes back to the button, as the field that had it is gone.
    const close = (): void => {
      this.removeView(visibility);
      this.render();
      button.focus();
    };
    if (this.hasView(visibility)) return close();
    const form = this.addView(visibility, new TeamNameForm()).render();
    form.on('view:closed', close);
    // Closing comes first, since it moves the focus to the button; the new team's invite field
    // takes it afterwards. #justMade is set before askFor(), because loadView() compares against
    // it.
    form.on('named', (name) => {
      close();
      this.#justMade = createTeam(this.entityManager, { name, visibility });
      askFor(this.#justMade);
    });
    this.render();
    form.focus();
  }

  protected override template(): TemplateResult {
    const teams = this.#ordered();
    // Without a user the help counts as not seen and shows.
    const hasHelp = !this.entityManager.user?.hasSeenInfoMessage(USER_GROUPS_HELP_KEY);
    return html`<div class="team-lists">
        ${(['MEMBERS', 'PLAN_MEMBERS'] as const).map((visibility) =>
          this.#drawList(
            visibility,
            teams.filter((team) => team.get('visibility') === visibility),
          ),
        )}
        ${hasHelp ? this.#drawHelp() : nothing}
      </div>
      <div class="team-editor">${this.slot('editor')}</div>`;
  }

  /**
   * The form for a new team appears between the heading and the rows. Rows are keyed by team id,
   * so when a rename changes the order, a row's elements move along with its team.
   */
  #drawList(visibility: UserGroupVisibility, teams: readonly UserGroup[]): TemplateResult {
    const { title, placeholder } = lists[visibility];
    return html`<section class="user-groups-list" data-visibility=${visibility}>
      <header class="user-group-heading">
        <h3>${title()}</h3>
        ${drawTool('plus', i18n.getSingular('Create a group'), (button) => this.#toggleForm(visibility, button), {
          isPressed: this.hasView(visibility),
        })}
      </header>
      ${this.slot(visibility)}
      ${
        teams.length
          ? html`<ul>
              ${repeat(
                teams,
                ({ id }) => id,
                (team) => this.#drawRow(team),
              )}
            </ul>`
          : html`<p class="small muted no-groups">${placeholder()}</p>`
      }
    </section>`;
  }

  #drawRow(team: UserGroup): TemplateResult {
    const { entityManager } = this;
    const { user } = entityManager;
    const owner = entityManager.getCollection('USER').get(team.get('createdBy'));
    const createdBy = owner?.getDisplayName() ?? i18n.getSingular('an unknown user');
    const isSelected = team === this.#selected;
    // The owner gets the tool to delete and any other member the one to leave. Somebody who is
    // neither sees no tool, for instance in a plan's team they do not belong to.
    let tool: unknown = nothing;
    if (isTeamOwner(team, user?.id)) {
      tool = drawTool('close', i18n.getSingular('Delete group'), () => deleteTeam(entityManager, team), {
        of: team.get('name'),
      });
    } else if (user && team.isUserMember(user.id)) {
      tool = drawTool('close', i18n.getSingular('Leave group'), () => removeFromTeam(entityManager, team, user), {
        of: team.get('name'),
      });
    }
    return html`<li class="team-row">
      <button
        type="button"
        class="row ${isSelected ? 'selected' : ''}"
        aria-current=${isSelected}
        @click=${() => askFor(team)}
      >
        ${drawTeamFace(team)}
        <span class="main">
          <strong><bdi class="clip">${team.get('name')}</bdi> (${team.getNumMembers()})</strong>
          <span class="small clip">${i18n.getSingular('Created by {{createdBy}}', { createdBy })}</span>
        </span>
      </button>
      ${tool}
    </li>`;
  }

  #drawHelp(): TemplateResult {
    // Marked first, then drawn: template() asks the user again whether this key was seen.
    const close = (): void => {
      markAsSeen(this.entityManager, USER_GROUPS_HELP_KEY);
      this.render();
    };
    return html`<aside class="members-tip teams-help">
      <p class="small">
        ${i18n.getSingular('A group saves you from choosing the same people again: add it to a board, or mention it in a chat.')}
      </p>
      ${drawTool('close', i18n.getSingular('Close'), close, { className: 'small close-help' })}
    </aside>`;
  }
}
