/*
 * Draws the side menu of the pulse: a row for everyone and one for each listed team, which unfold
 * to show their members. Who has written today is worked out from the messages in the store at
 * each render, so a fetch just fills the store and the "settled" listener does the redrawing. What
 * is unfolded lives in the entity manager's storage and not in the view, and therefore outlasts
 * it. The constructor only subscribes; start() has to be called for the first load and the first
 * drawing.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { isRecord } from '../../../shared/json';
import { today } from '../../base/date/today';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import type { User } from '../../model/user';
import type { UserGroup } from '../../model/user_group';
import { followFaces } from '../avatar/face_template';
import { drawTeamFace } from '../avatar/team_face_template';
import { drawPulseFace } from './user_block';
import {
  dayBounds,
  fetchMessages,
  openPulse,
  otherTeamId,
  type PulseOptions,
  type PulseRoute,
  pulseTeams,
  todaysWriters,
} from './util';

/**
 * Under this key lies a record from row key to "is collapsed", so false means unfolded.
 */
const foldingKey = 'pulseUserGroupsCollapsedState';

/** Everyone and the teams, each with its people. Whoever hasn't written today is faded. */
export class MenuPanel extends View {
  constructor(
    private readonly options: PulseOptions,
    private readonly route: PulseRoute,
  ) {
    super(document.createElement('nav'));
    const { entityManager, discussion } = options;
    this.el.className = 'menu-panel pulse-menu';
    this.el.ariaLabel = i18n.getSingular('Teams');
    const redraw = (): void => this.requestRender();
    this.listenTo(discussion, 'change:members', redraw);
    this.listenTo(discussion, 'event:reInit', () => this.#loadToday());
    this.listenTo(entityManager.getCollection('USER_GROUP'), 'settled', redraw);
    // Both directions matter: a new pulse takes the fading from its author, and a removed one may
    // bring it back.
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', ({ added, removed }) => {
      if ([...added, ...removed].some((message) => message.get('discussionId') === discussion.id)) redraw();
    });
    // Yesterday's writers no longer count once the day changes, although no message has been added
    // or removed.
    this.listenTo(Events, 'day:changed', redraw);
    followFaces(this, entityManager, redraw);
  }

  start(): this {
    this.#loadToday();
    return this.render();
  }

  /**
   * Without a callback: the answer reaches the menu through the store. A discussion that is not
   * persisted yet is not asked about. The null leaves comments out of the request, as they don't
   * count as somebody's pulse for the day.
   */
  #loadToday(): void {
    if (this.options.discussion.isPersisted())
      fetchMessages(this, this.options, { ...dayBounds(today()), replyDiscussionMessageId: null });
  }

  /**
   * What is stored may have any shape. Anything but a record counts as nothing stored, and the
   * values stay unknown until they are compared.
   */
  get #folding(): Readonly<Record<string, unknown>> {
    const stored = this.options.entityManager.getStorage().getObj(foldingKey);
    return isRecord(stored) ? stored : {};
  }

  protected override template(): TemplateResult {
    const { entityManager, discussion } = this.options;
    // Worked out once per render and handed to the rows, rather than searched for again for each
    // member.
    const writers = todaysWriters(entityManager, discussion);
    // pulseTeams puts "Other" last, so finding it in first place means that no real team is there.
    // It is still listed when the route points at it, as the current feed would otherwise have no
    // row.
    const teams = pulseTeams(entityManager, discussion);
    // Without any team "Other" would be everyone once more.
    const listed = teams[0]?.id === otherTeamId && this.route.teamId !== otherTeamId ? [] : teams;
    return html`${this.#drawRow(undefined, writers)}${listed.length ? html`<hr />` : nothing}
    ${repeat(
      listed,
      ({ id }) => id,
      (team) => this.#drawRow(team, writers),
    )}`;
  }

  /** Without a team the row of everyone. */
  #drawRow(team: UserGroup | undefined, writers: ReadonlySet<string | undefined>): TemplateResult {
    const { entityManager, discussion } = this.options;
    const { userId, discussionMessageId, teamId } = this.route;
    const key = team?.id ?? 'everyone';
    const label = team?.get('name') ?? i18n.getSingular('Everyone');
    // The fallback serves the row of everyone, which has no team to ask.
    const ids = team?.getPulseSortedMemberUserIds(entityManager) ?? discussion.getMemberUserIds(entityManager);
    const members = entityManager.getCollection('USER').filterByIds(ids);
    // Just an explicit false unfolds a row, so one without a stored state starts folded.
    const isOpen = this.#folding[key] === false;
    // In the row of everyone both team ids are undefined and therefore equal. With { userId:
    // 'ben', teamId: 'crew' } no row is active; Ben's entry among the members is marked instead.
    const isActive = !userId && !discussionMessageId && teamId === team?.id;
    // Storing isOpen as "collapsed" flips the state: an open row stores true and is folded by the
    // next render. The record is read again at the click, so that the states of other rows are
    // kept.
    const toggle = (): void => {
      entityManager.getStorage().setObj(foldingKey, { ...this.#folding, [key]: isOpen });
      this.render();
    };
    const picture =
      team && team.id !== otherTeamId ? drawTeamFace(team) : html`<i class="icon-${team ? 'user' : 'shared'}"></i>`;
    // lit calls the callback of repeat when the list is put into the page, so a folded row draws
    // no members.
    const people = html`<ul class="team-members">
      ${repeat(
        members,
        ({ id }) => id,
        (user) => this.#drawMember(user, writers.has(user.id)),
      )}
    </ul>`;
    return html`<div class="pulse-team" data-id=${key}>
      <button
        type="button"
        class="btn btn-quiet btn-icon small fold"
        aria-expanded=${isOpen}
        aria-label=${i18n.getSingular('Members of {{teamName}}', { teamName: label })}
        @click=${toggle}
      >
        <i class="icon-chevron-right"></i>
      </button>
      <button
        type="button"
        class="nav-item ${isActive ? 'active' : ''}"
        aria-current=${isActive ? 'page' : nothing}
        @click=${() => isActive || openPulse(team && { teamId: team.id })}
      >
        ${picture}<bdi class="clip">${label}</bdi><span class="end">${members.length}</span>
      </button>
      ${isOpen ? people : nothing}
    </div>`;
  }

  /**
   * The label is both tooltip and spoken text of the face, so the missing pulse is not told by
   * fading alone.
   */
  #drawMember(user: User, hasWritten: boolean): TemplateResult {
    const userName = user.getDisplayName();
    const label = hasWritten ? userName : i18n.getSingular("{{userName}} hasn't posted today", { userName });
    return html`<li
      class="pulse-team-member ${hasWritten ? '' : 'faded'}"
      aria-current=${user.id === this.route.userId ? 'page' : nothing}
    >
      ${drawPulseFace(user, 32, label)}
    </li>`;
  }
}
