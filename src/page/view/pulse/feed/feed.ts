import { html, nothing, render, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { conf } from '../../../base/conf';
import { Events } from '../../../base/halvoran/events';
import { slot } from '../../../base/halvoran/slot';
import { View } from '../../../base/halvoran/view';
import { serverNow } from '../../../base/server_time/server_time';
import { MessageScroller } from '../../../kit/message_scroller';
import { RowList } from '../../../kit/row_list';
import type { DiscussionMessage } from '../../../model/discussion_message';
import { MessageParts } from '../../chat/messages/message_parts';
import { drawSpinner } from '../../common/states';
import { drawPulseMessage } from '../message';
import { fetchMessages, type PulseOptions } from '../util';
import { type FeedSettings, pageSize } from './settings';

/** The pulses of a team or a person, newest first and page by page; or one pulse with all its comments. */
export class PulseFeed extends View {
  readonly #options: PulseOptions;
  readonly #content = Object.assign(document.createElement('div'), { className: 'pulse-column' });
  readonly #scroller: MessageScroller;
  readonly #parts: MessageParts;
  readonly #rows: RowList<DiscussionMessage>;
  #settings: FeedSettings;
  #state: 'idle' | 'loading' | 'failed' | 'done' = 'idle';
  /** The service's pages reach back to this time. */
  #cursor: string | undefined;
  /** So many are shown of those that are held here, wherever the pages end. */
  #limit = pageSize;
  #shown: readonly DiscussionMessage[] = [];
  #hasHidden = false;
  #stale: Set<string> | 'all' = 'all';
  #cancel: (() => void) | undefined;

  constructor(options: PulseOptions, settings: FeedSettings) {
    super();
    const { entityManager, discussion } = options;
    this.#options = options;
    this.#settings = settings;
    this.el.className = settings.thread ? 'pulse-feed is-thread' : 'pulse-feed';
    this.el.append(this.#content);
    this.#scroller = new MessageScroller(this.el, this.#content, {
      itemClass: 'pulse-message',
      newestAt: settings.thread ? 'bottom' : 'top',
      onOldEnd: () => this.#showOlder(),
    });
    this.own(() => this.#scroller.destroy());
    this.#parts = new MessageParts(this, {
      ...options,
      redraw: (id) => this.#redraw(id),
      onEdit: (id) => this.after(0, () => this.#bringIntoSight(id)),
    });
    this.#rows = new RowList(
      ({ id }) => id,
      (message) => drawPulseMessage(entityManager, this.#parts, message, this.#settings),
      (row, message) => (row.className = message.isReply() ? 'pulse-message is-comment' : 'pulse-message'),
    );
    this.listenTo(entityManager.getCollection('DISCUSSION_MESSAGE'), 'settled', ({ added, removed }) => {
      if ([...added, ...removed].some((message) => message.get('discussionId') === discussion.id)) this.requestRender();
    });
    this.listenTo(discussion, 'event:reInit', () => this.show(this.#settings));
    this.listenTo(Events, 'day:changed', () => this.#redraw());
    this.listenTo(Events, 'app:network', (state) => state === 'online' && this.#state === 'failed' && this.#load());
  }

  start(): this {
    this.show(this.#settings);
    return this.render();
  }

  /** Loads from the newest page again. What is held here shows at once, and rows that still belong stay as they are. */
  show(settings: FeedSettings): void {
    const { entityManager, discussion } = this.#options;
    this.#cancel?.();
    this.#settings = settings;
    this.#cursor = undefined;
    this.#limit = Math.max(pageSize, this.#shown.filter(settings.includes).length);
    // Only a discussion with this mark is told when all data has been loaded anew.
    if (!discussion.lastDiscussionMessageCreatedAt)
      entityManager.setDiscussionLoaded(discussion, serverNow(), conf.supportOffline);
    // To the service no authors mean everybody.
    if (discussion.isPersisted() && settings.request.createdByUserIds?.length !== 0) this.#load();
    else this.#state = 'done';
    this.requestRender();
  }

  showNewest(): void {
    this.#scroller.scrollToEnd();
  }

  editPreviousMessage(): void {
    const { user } = this.#options.entityManager;
    const own = this.#shown.filter((message) => message.get('createdBy') === user?.id);
    const latest = own.at(this.#settings.thread ? -1 : 0);
    if (latest) this.#parts.startEditing(latest);
  }

  override render(): this {
    const stale = this.#stale;
    this.#stale = new Set();
    this.#select();
    this.#scroller.keepPlace(() => {
      this.#rows.show(this.#shown, ({ id }) => stale === 'all' || stale.has(id));
      render(html`${slot(this.#rows.el)}${this.#drawEnd()}`, this.#content);
    });
    return this;
  }

  #redraw(id?: string): void {
    if (id === undefined) this.#stale = 'all';
    else if (this.#stale !== 'all') this.#stale.add(id);
    this.requestRender();
  }

  #bringIntoSight(id: string): void {
    const row = this.#rows.el.querySelector(`:scope > [data-id="${CSS.escape(id)}"]`);
    if (row) this.#scroller.show(row, { align: 'nearest' });
  }

  #select(): void {
    const { entityManager, discussion } = this.#options;
    const { includes, thread } = this.#settings;
    const held = entityManager.getCollection('DISCUSSION_MESSAGE').inTimeOrder(discussion.id).filter(includes);
    const cursor = this.#cursor;
    this.#shown = thread
      ? [thread, ...held]
      : held
          .toReversed()
          .filter((message, at) => at < this.#limit || (cursor !== undefined && message.getCreatedAt() >= cursor));
    this.#hasHidden = this.#shown.length < held.length;
  }

  /** Without the service it goes on with what is held here. */
  #showOlder(): void {
    if (this.#state === 'idle') this.#load();
    else if (this.#state !== 'loading' && this.#hasHidden) {
      this.#limit = this.#shown.length + pageSize;
      this.requestRender();
    }
  }

  #load(): void {
    const { request, thread } = this.#settings;
    const lt = this.#cursor;
    this.#state = 'loading';
    this.requestRender();
    this.#cancel = fetchMessages(this, this.#options, { ...request, ...(lt && { lt }) }, (page) => {
      // A page without anything older would be asked for again and again.
      const isOlder = page?.oldest !== undefined && (lt === undefined || page.oldest < lt);
      if (isOlder) this.#cursor = page.oldest;
      if (page) this.#state = page.more && isOlder && !thread ? 'idle' : 'done';
      else this.#state = 'failed';
      this.requestRender();
    });
  }

  #drawEnd(): TemplateResult | typeof nothing {
    const { thread, emptyText } = this.#settings;
    switch (this.#state) {
      case 'failed':
        return html`<p class="pulse-state unable-to-load-messages" role="status">
          ${i18n.getSingular('Your pulse is currently offline.')}
          <button type="button" class="link" @click=${() => this.#load()}>${i18n.getSingular('Retry')}</button>
        </p>`;
      case 'loading':
        return html`<p class="pulse-state">${drawSpinner('small')}</p>`;
      case 'idle':
        return html`<p class="pulse-state">
          <button type="button" class="link" @click=${() => this.#load()}>${i18n.getSingular('And more...')}</button>
        </p>`;
      case 'done':
        if (this.#shown.length > (thread ? 1 : 0)) return nothing;
        return html`<div class="empty">
          <span class="sign"><i class="icon-${thread ? 'comment' : 'pulse'}"></i></span>
          <p>${emptyText}</p>
        </div>`;
    }
  }
}
