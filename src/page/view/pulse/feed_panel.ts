import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Cache } from '../../base/cache/cache';
import { createMomentFast, getFormattedDateDiscussionHeader } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { tabs } from '../../kit/tabs';
import type { DiscussionMessage } from '../../model/discussion_message';
import { drawFace, followFaces } from '../avatar/face_template';
import { followWriting, handBackComment } from '../common/lost_words';
import { signedInUser } from '../common/signed_in';
import { drawSpinner } from '../common/states';
import { PulseFeed } from './feed/feed';
import {
  answerFeed,
  type DayFilter,
  dayFilters,
  dayOfFilter,
  type FeedSettings,
  teamFeed,
  userFeed,
} from './feed/settings';
import { PulseForm } from './form';
import { drawUserBlock } from './user_block';
import { findTeam, isPulse, openPulse, type PulseOptions, type PulseRoute } from './util';

const filterKey = 'pulse.team-feed.filterBy';
const defaultFilterBy = 'today';

/** The feed that the route asks for, with its heading and, where the person may write, the form. */
export class PulseFeedPanel extends View {
  readonly #options: PulseOptions;
  readonly #route: PulseRoute;
  #filterBy: DayFilter;
  #thread: DiscussionMessage | undefined;
  #feed: PulseFeed | undefined;
  /** What the feed on show asks the service for. */
  #question = '';

  constructor(options: PulseOptions, route: PulseRoute) {
    super();
    const { entityManager, discussion } = options;
    this.#options = options;
    this.#route = route;
    const stored = entityManager.getStorage().get(filterKey);
    this.#filterBy = dayFilters.find((filter) => filter === stored) ?? defaultFilterBy;
    this.el.className = 'pulse-feed-panel';
    const update = (): void => this.#update();
    // Whoever was taken out gets another pulse, and no answer about this one.
    this.listenTo(discussion, 'change:members', () => discussion.isLoggedInUserMember(entityManager) && update());
    this.listenTo(entityManager.getCollection('USER_GROUP'), 'settled', update);
    this.listenTo(Events, 'day:changed', update);
    followFaces(this, entityManager, update);
  }

  start(): this {
    const { discussionMessageId } = this.#route;
    if (discussionMessageId) this.#openThread(discussionMessageId);
    else this.#update();
    return this.render();
  }

  #openThread(id: string): void {
    const { entityManager, discussion } = this.#options;
    const success = (message: DiscussionMessage): void => {
      if (this.isRemoved) return;
      if (!isPulse(message) || message.get('discussionId') !== discussion.id) return this.#leave();
      this.#thread = message;
      const handBackWords = followWriting(this, entityManager, message);
      this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'remove', (gone) => {
        if (gone !== message) return;
        // A reload of all data drops it too; then it is opened anew.
        if (!message.isDeleted()) return this.#leave(this.#route);
        handBackWords();
        new Cache({ entityManager }).updateTaskAddCommentCache(id);
        // With the sketch that was for it: nobody need be asked for that again.
        this.removeView('form');
        this.#leave({ userId: message.get('createdBy') });
      });
      this.#update();
    };
    entityManager.retrieveEntity({
      type: 'DISCUSSION_MESSAGE',
      id,
      skipDefaultErrorHandling: true,
      success,
      error: ({ status }) => {
        if (status === 403 || status === 404) handBackComment(entityManager, id, status === 403);
        this.#leave();
      },
    });
  }

  /** Not while the shell is still placing this screen. */
  #leave(route?: PulseRoute): void {
    if (!this.isRemoved) this.after(0, () => openPulse(route));
  }

  /** Nothing when the person or the team is not known. */
  #findSettings(): FeedSettings | undefined {
    const { entityManager, discussion } = this.#options;
    const { userId, teamId } = this.#route;
    if (this.#thread) return answerFeed(this.#thread);
    const user = entityManager.getCollection('USER').get(userId);
    if (userId) return user && userFeed(user);
    if (!teamId) return teamFeed(undefined, this.#filterBy);
    const userIds = findTeam(entityManager, discussion, teamId)?.getPulseSortedMemberUserIds(entityManager);
    return userIds && teamFeed(userIds.toSorted(), this.#filterBy);
  }

  /** Feed and form stay through all changes, and with them whatever is half written. */
  #update(): void {
    if (this.#route.discussionMessageId && !this.#thread) return;
    const settings = this.#findSettings();
    if (!settings) return this.#leave();
    const question = JSON.stringify(settings.request);
    if (!this.#feed) this.#feed = this.addView('feed', new PulseFeed(this.#options, settings)).start();
    else if (question !== this.#question) this.#feed.show(settings);
    this.#question = question;
    const mayWrite = settings.request.createdByUserIds?.includes(signedInUser(this.#options.entityManager).id) ?? true;
    if (mayWrite && !this.hasView('form')) this.addView('form', this.#makeForm()).render();
    if (!mayWrite) this.removeView('form');
    this.requestRender();
  }

  #makeForm(): PulseForm {
    return new PulseForm({
      ...this.#options,
      replyDiscussionMessageId: this.#thread?.id,
      onEditPreviousMessage: () => this.#feed?.editPreviousMessage(),
      // What one has just written must be seen.
      onSent: () =>
        this.#hasDays && this.#filterBy === 'yesterday' ? this.#choose('today') : this.#feed?.showNewest(),
    });
  }

  /** One person's pulses and the comments on one are shown whole. */
  get #hasDays(): boolean {
    return !this.#thread && !this.#route.userId;
  }

  /** What is open now is open next time, too. */
  #choose(filterBy: DayFilter): void {
    this.#filterBy = filterBy;
    this.#options.entityManager.getStorage().set(filterKey, filterBy);
    this.#update();
    this.#feed?.showNewest();
  }

  protected override template(): TemplateResult {
    if (!this.#feed) return html`<p class="pulse-state">${drawSpinner()}</p>`;
    const form = this.hasView('form') ? html`<div class="pulse-column">${this.slot('form')}</div>` : nothing;
    if (this.#thread)
      return html`${this.slot('feed')}
        <div class="pulse-foot">${form}</div>`;
    return html`<div class="pulse-head">
        <div class="pulse-column pulse-heading">${this.#hasDays ? this.#drawDay() : this.#drawPerson()}</div>
        ${form}
      </div>
      ${this.slot('feed')}`;
  }

  #drawPerson(): unknown {
    const { entityManager } = this.#options;
    const user = entityManager.getCollection('USER').get(this.#route.userId);
    if (!user || user === entityManager.user) return html`<h1>${i18n.getSingular('Your pulses')}</h1>`;
    return html`${drawFace(user, { size: 44, isDecorative: true })}${drawUserBlock(entityManager, user)}`;
  }

  #drawDay(): TemplateResult {
    const day = dayOfFilter(this.#filterBy);
    const labels = {
      today: i18n.getSingular('Today'),
      yesterday: i18n.getSingular('Yesterday'),
      all: i18n.getSingular('All'),
    };
    return html`<h1 class="clip">
        ${day ? getFormattedDateDiscussionHeader(createMomentFast(`${day}T12:00`)) : i18n.getSingular('All pulses')}
      </h1>
      ${tabs(
        dayFilters.map((id) => ({ id, label: labels[id] })),
        this.#filterBy,
        (filter) => this.#choose(filter),
        i18n.getSingular('Day'),
      )}`;
  }
}
