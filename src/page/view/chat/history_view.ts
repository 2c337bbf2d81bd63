import { html, nothing, render, type TemplateResult } from 'lit-html';
import { toInstant } from '../../../shared/days';
import { i18n } from '../../../shared/i18n/current';
import { getFormattedDateDiscussionHeader } from '../../base/date/util';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { hasOpened } from '../../base/overlay/layers';
import { serverNow } from '../../base/server_time/server_time';
import { writtenText } from '../../base/text/entity_names';
import { announce } from '../../kit/announce';
import { MessageScroller } from '../../kit/message_scroller';
import { RowList } from '../../kit/row_list';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import type { ContentRecord, ShellEntityManager } from '../app/contracts';
import { signedInUser } from '../common/signed_in';
import { canEditMessage } from '../discussion/rights';
import { ChatHistory } from './history';
import { drawHistoryTop, drawNoMessages, type HistoryRow, planRows } from './history_rows';
import { drawChatMessage } from './messages/chat_message';
import { MessageParts } from './messages/message_parts';
import { markupOfMessage } from './messages/message_text';
import { findUnread, ReadState, type UnreadMark } from './read_state';
import { UnreadMarks } from './unread_marks';

export interface ChatOptions {
  entityManager: ShellEntityManager;
  model: Discussion;
  currentAppContent?: ContentRecord | undefined;
}

const rowClass = 'history-message';
/** What people write at the same moment is on its way no longer than that, also over a slow line, where one message waits for the other. */
const crossingMs = 15_000;

/** The scrolling messages of a chat with the marks of what is unread. It listens for all its rows. */
export class HistoryView extends View {
  readonly history: ChatHistory;
  readonly readState: ReadState;
  readonly #parts: MessageParts;
  readonly #scroller: MessageScroller;
  readonly #content = document.createElement('div');
  readonly #rows = new RowList<HistoryRow>(
    ({ key }) => key,
    (row) => this.#drawRow(row),
    (el, row) => this.#dress(el, row),
  );
  /** By message, what it looked like when it was drawn last. One that is missing is drawn again. */
  readonly #drawn = new Map<string, string>();
  #planned: readonly HistoryRow[] | undefined;
  readonly #marks: UnreadMarks;
  #hasBegun = false;
  #activeId: string | undefined;
  /** The message that the Tab key reaches; the newest one until the arrow keys have moved it. */
  #focusedId: string | undefined;
  /** To be brought into sight once it is drawn. */
  #soughtId: string | undefined;

  constructor(private readonly options: ChatOptions) {
    super();
    const { entityManager, model: discussion, currentAppContent } = options;
    const wrapper = Object.assign(document.createElement('div'), { className: 'history-wrapper', tabIndex: -1 });
    wrapper.append(this.#content);
    this.el.className = 'chat-history';
    this.#content.className = 'history';
    this.#rows.el.ariaLabel = i18n.getSingular('Messages');
    this.history = new ChatHistory(entityManager, discussion);
    this.readState = new ReadState(this, entityManager, discussion, this.history);
    this.#parts = new MessageParts(this, {
      entityManager,
      discussion,
      currentAppContent,
      redraw: (id) => this.#redraw(id),
      onEdit: (id) => (this.#soughtId = id),
    });
    this.#scroller = new MessageScroller(wrapper, this.#content, {
      itemClass: rowClass,
      onOldEnd: () => this.history.older === 'more' && this.#planned && this.history.loadOlder(),
      onMove: () => this.#marks.check(),
    });
    this.#marks = new UnreadMarks({
      scroller: this.#scroller,
      readState: this.readState,
      findLine: () => this.#findRow('unread'),
      reachLine: () => {
        this.history.reach(this.#marks.firstId);
        this.render();
        return this.#findRow('unread') ?? this.#rows.el.querySelector<HTMLElement>(':scope > li') ?? undefined;
      },
      redraw: () => this.#replan(),
    });
    this.own(() => {
      this.#scroller.destroy();
      this.history.destroy();
    });
    this.#follow();
    this.history.start();
  }

  /** The person has sent something. */
  showNewest(): void {
    this.#marks.set(undefined);
    this.#scroller.scrollToEnd();
  }

  editPreviousMessage(): void {
    const message = this.history.shown.findLast((each) => canEditMessage(this.options.entityManager, each));
    if (message) Events.trigger('message:startEdit', message.id);
  }

  override render(): this {
    const { history } = this;
    const { entityManager, model } = this.options;
    if (history.isReady && !this.#hasBegun) this.#begin();
    super.render();
    const rows = (this.#planned ??= history.isReady
      ? planRows(history.shown, { firstUnreadId: this.#marks.firstId, isSearching: history.search !== '' })
      : []);
    const isEmpty = !rows.length && history.older === 'none';
    this.el.classList.toggle('is-loading', !history.isReady);
    const line = this.#marks.firstId === undefined ? undefined : this.#findRow('unread');
    const stays = line?.nextElementSibling?.getAttribute('data-id') === this.#marks.firstId;
    const isAtLine = line && stays && !this.#scroller.isAtEnd && this.#scroller.placeOf(line) === 'within';
    this.#scroller.keepPlace(() => {
      render(
        html`${drawHistoryTop(entityManager, model, history)}${isEmpty ? drawNoMessages(entityManager, model, history.search !== '') : nothing}${this.#rows.el}`,
        this.#content,
      );
      this.#rows.show(rows, (row) => this.#isChanged(row));
    });
    // Below one that came late there may be a gap, which has just been filled.
    if (isAtLine && line.isConnected && this.#scroller.placeOf(line) === 'above') this.#scroller.show(line);
    if (this.#soughtId) this.#bringIntoSight(this.#soughtId);
    this.#soughtId = undefined;
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.#scroller.el}${this.#marks.drawFloating()}`;
  }

  #follow(): void {
    const { history } = this;
    const { entityManager, model } = this.options;
    this.listenTo(history, 'change', () => {
      const { firstId, since } = this.#marks;
      if (firstId && !history.known.some(({ id }) => id === firstId)) this.#marks.replace(this.#findUnread(since));
      else this.#marks.takeOlder(entityManager.user?.id, history.known);
      this.#replan();
    });
    this.listenTo(history, 'reset', () => {
      this.#hasBegun = false;
      this.#drawn.clear();
      this.#marks.set(undefined);
      this.#scroller.scrollToEnd();
    });
    this.listenTo(history, 'arrived', (messages) => this.#onArrived(messages));
    this.listenTo(model, 'change:lastDiscussionMessageCreatedAt', () => this.#hasBegun && this.readState.update());
    this.listenTo(Events, 'message:startEdit', (id) => {
      const message = entityManager.getCollection('DISCUSSION_MESSAGE').get(id);
      if (message && this.#findRow(id)) this.#parts.startEditing(message);
    });
    this.listenTo(Events, 'app:visibility', () => this.#marks.check());
    this.listenTo(Events, 'day:changed', () => this.#redraw());
    const list = this.#rows.el;
    const idAt = ({ target }: Event): string | undefined =>
      target instanceof Element ? target.closest<HTMLElement>(`.${rowClass}`)?.dataset['id'] : undefined;
    this.listenToDom(list, 'pointerover', (event) => this.#activate(idAt(event)));
    this.listenToDom(list, 'pointerleave', () => list.matches(':has(:focus-visible)') || this.#activate(undefined));
    this.listenToDom(list, 'focusin', (event) => {
      this.#focusedId = idAt(event);
      this.#activate(this.#focusedId);
    });
    this.listenToDom(list, 'keydown', (event) => this.#onKeyDown(event));
  }

  #begin(): void {
    this.#hasBegun = true;
    this.#marks.set(this.#findUnread());
    this.readState.update();
  }

  #onArrived(messages: readonly DiscussionMessage[]): void {
    if (!this.#hasBegun) return;
    const { inFocus } = this.readState;
    const { user } = this.options.entityManager;
    const news = messages.findLast((message) => message.get('createdBy') !== user?.id);
    if (news && (!inFocus || !this.#scroller.isAtEnd || this.#haveWaited(messages))) {
      // Who comes back finds the chat as they left it.
      if (!inFocus) this.#scroller.stopFollowing();
      const unread = this.#findUnread();
      if (unread) this.#marks.set(unread);
    }
    if (news && inFocus)
      announce(
        `${this.#parts.findAuthor(news)?.getFirstName() ?? ''}: ${writtenText(this.options.entityManager, markupOfMessage(this.options.entityManager, news))}`,
      );
    this.readState.update();
  }

  /**
   * Somebody had no connection when others wrote it. Much may come at once then, and some of it stand above what was there: that is
   * easily missed, also by whoever looks on.
   */
  #haveWaited(messages: readonly DiscussionMessage[]): boolean {
    const { user } = this.options.entityManager;
    const recently = toInstant(Date.parse(serverNow()) - crossingMs);
    return messages.some((message) => message.get('createdBy') !== user?.id && message.getCreatedAt() < recently);
  }

  /** `since` is that of a mark which stands already: what it counts may have been read by now. */
  #findUnread(since?: string): UnreadMark | undefined {
    return findUnread(signedInUser(this.options.entityManager), this.options.model, this.history.known, since);
  }

  // Rows

  #replan(): void {
    this.#planned = undefined;
    this.requestRender();
  }

  #redraw(id?: string): void {
    if (id === undefined) this.#drawn.clear();
    else this.#drawn.delete(id);
    this.requestRender();
  }

  #findRow(key: string): HTMLElement | undefined {
    return this.#rows.el.querySelector<HTMLElement>(`:scope > [data-id="${CSS.escape(key)}"]`) ?? undefined;
  }

  #bringIntoSight(id: string): void {
    const row = this.#findRow(id);
    if (row) this.#scroller.show(row, { align: 'nearest' });
  }

  #isTabStop(id: string): boolean {
    return id === this.#focusedId || id === this.#planned?.at(-1)?.key;
  }

  #lookOf(row: Extract<HistoryRow, { kind: 'message' }>): string {
    const { key } = row;
    return `${row.isGrouped} ${key === this.#activeId} ${this.#isTabStop(key)} ${this.history.controlsOf(key).join()}`;
  }

  #isChanged(row: HistoryRow): boolean {
    return row.kind === 'message' ? this.#drawn.get(row.key) !== this.#lookOf(row) : row.kind === 'unread';
  }

  #drawRow(row: HistoryRow): TemplateResult {
    if (row.kind === 'day') return html`<span>${getFormattedDateDiscussionHeader(row.time)}</span>`;
    if (row.kind === 'unread') return this.#marks.drawLine();
    const { history } = this;
    const { key, message, isGrouped } = row;
    this.#drawn.set(key, this.#lookOf(row));
    return drawChatMessage(this.#parts, message, {
      isGrouped,
      isActive: key === this.#activeId,
      search: history.search,
      controls: history.controlsOf(key),
      extend: (control) => void history.extend(message, control),
    });
  }

  #dress(el: HTMLElement, row: HistoryRow): void {
    if (row.kind !== 'message') {
      el.className = row.kind === 'day' ? 'discussion-date-marker' : 'discussion-window-marker unread-marker';
      return;
    }
    const { message, isGrouped } = row;
    el.className = `${rowClass} ${message.isTypeNotice() ? 'discussion-window-notice' : 'discussion-window-message'}`;
    el.classList.toggle('own-message', canEditMessage(this.options.entityManager, message));
    el.classList.toggle('is-grouped-child', isGrouped);
    el.classList.toggle('is-editing', message.id === this.#parts.editedId);
    el.tabIndex = this.#isTabStop(message.id) ? 0 : -1;
  }

  /** Tools that are in use stay: a picker stands at one, a drag holds the other. */
  #activate(id: string | undefined): void {
    const tools = this.#rows.el.querySelector('.message-tools');
    const isInUse = tools && (hasOpened(tools) || tools.querySelector('.drag-pressed'));
    if (id === this.#activeId || isInUse) return;
    this.#activeId = id;
    this.requestRender();
  }

  #onKeyDown(event: KeyboardEvent): void {
    const { target, key } = event;
    if (!(target instanceof HTMLElement) || !target.matches(`.${rowClass}`)) return;
    if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
    event.preventDefault();
    event.stopPropagation();
    const rows = [...this.#rows.el.querySelectorAll<HTMLElement>(`.${rowClass}`)];
    rows[rows.indexOf(target) + (key === 'ArrowUp' ? -1 : 1)]?.focus();
  }
}
