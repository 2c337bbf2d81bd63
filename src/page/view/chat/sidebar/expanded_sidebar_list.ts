/*
 * Finds the chats that fit the present search and order, and draws a growing first part of them as
 * rows. Store events lead to a requested redraw, and those that affect task numbers also drop the
 * cached counts, which the next row in need of them builds again. Each render finds the chats
 * anew, widens the drawn part if the selected chat lies beyond it, and reports 'drawn'. Clicks and
 * arrow keys are handled once for the whole list, not per row.
 */
import type { TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { touches } from '../../../base/halvoran/collection';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { EndMark } from '../../../kit/end_mark';
import { RowList } from '../../../kit/row_list';
import { tellPlaces } from '../../../kit/row_places';
import type { Discussion } from '../../../model/discussion';
import type { RequestHandle } from '../../../sync/service_types';
import { followFaces } from '../../avatar/face_template';
import type { MessageTexts } from '../messages/message_text';
import type { PeopleSidebar } from '../sidebar';
import { loadPeopleTasks } from '../tasks/load';
import { drawDiscussionsListItem, makePreviews } from './expanded_sidebar_list_item';
import { countPeopleTasks, findChats, type ListQuestion, type TaskCounts } from './list_rules';

/** More than fill a tall window. */
const pageSize = 30;

/** One row for each chat. It listens for all of them, and draws further pages as their end comes near. */
export class PeopleDiscussionsList extends View<{ drawn: [] }> {
  /**
   * All chats found by the last render, including those beyond the drawn rows.
   */
  chats: readonly Discussion[] = [];
  readonly #rows: RowList<Discussion>;
  readonly #end = new EndMark(this, () => {
    // The drawn part grows by a page at a time, from 30 rows to 60 to 90, and is never cut back
    // except by restart.
    this.#reach += pageSize;
    this.render();
  });
  readonly #texts: MessageTexts;
  #reach = pageSize;
  /** Counted when they are next shown. */
  #counts: Map<string, TaskCounts> | undefined;
  #request: RequestHandle | undefined;

  constructor(
    private readonly sidebar: PeopleSidebar,
    private readonly question: () => Pick<ListQuestion, 'sortBy' | 'searchText'>,
  ) {
    super();
    const store = sidebar.entityManager;
    // Out of sight it rests; it is asked to draw when the strip comes back.
    const redraw = (): void => {
      if (!sidebar.isHidden) this.requestRender();
    };
    // The counts are dropped even when nothing is redrawn, so that the next opening does not show
    // old ones. Counters appear only while the sidebar has a mode, so without one no redraw is
    // needed.
    const recount = (): void => {
      this.#counts = undefined;
      if (sidebar.mode) redraw();
    };
    this.el.className = 'people-list';
    this.#texts = makePreviews(this, store, redraw);
    this.#rows = new RowList<Discussion>(
      ({ id }) => id,
      (chat) => this.#drawRow(chat),
    );
    this.#rows.el.ariaLabel = i18n.getSingular('Chats');
    this.el.append(this.#rows.el, this.#end.el);

    this.listenTo(store.getCollection('DISCUSSION'), 'settled', redraw);
    this.listenTo(store.getCollection('DISCUSSION_MESSAGE'), 'settled', redraw);
    // A change of contacts can alter the counts as well as the rows; discussions and emails
    // concern the rows alone.
    this.listenTo(store.getCollection('USER'), 'settled', (news) => {
      if (news.changed.some((user) => news.hasChanged(user, 'contacts'))) this.#counts = undefined;
      if (news.changed.some((user) => news.hasChanged(user, 'contacts', 'discussions', 'email'))) redraw();
    });
    followFaces(this, store, redraw);
    this.listenTo(store.getCollection('PAPER'), 'settled', (news) => touches(news, 'name') && redraw());
    this.listenTo(store.getCollection('PROJECT_BOARD'), 'settled', (news) => touches(news, 'name') && redraw());
    this.listenTo(store.getCollection('PROJECT'), 'settled', (news) => {
      if (touches(news, 'archived')) recount();
      if (touches(news, 'name')) redraw();
    });
    this.listenTo(store.getCollection('GROUP'), 'settled', (news) => touches(news, 'archived') && recount());
    this.listenTo(
      store.getCollection('TASK'),
      'settled',
      (news) => touches(news, 'assigned', 'status', 'projectId', 'groupId') && recount(),
    );
    // Row times are worded relative to today, so they go out of date at midnight without any
    // change in the store.
    this.listenTo(Events, 'day:changed', redraw);

    this.listenToDom(this.el, 'click', ({ target }) => {
      const id = target instanceof Element && target.closest<HTMLElement>('li')?.dataset['id'];
      if (id) Events.trigger('people/sidebar/chat/open', id);
    });
    // Moves focus to the button of the neighbouring row. At either end there is no neighbour and
    // focus stays, but the key is still used up, so the list does not scroll under it.
    this.listenToDom(this.el, 'keydown', (event) => {
      const row = event.target instanceof Element ? event.target.closest('li') : null;
      if (!row || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return;
      event.preventDefault();
      event.stopPropagation();
      row[event.key === 'ArrowUp' ? 'previousElementSibling' : 'nextElementSibling']?.querySelector('button')?.focus();
    });
    // Both boxes are watched: the window can change the list's height, and new rows change the
    // content's height without any scroll event.
    const sizes = new ResizeObserver(() => this.#markEnds());
    sizes.observe(this.el);
    sizes.observe(this.#rows.el);
    this.listenToDom(this.el, 'scroll', () => this.#markEnds(), { passive: true });
    this.own(() => {
      sizes.disconnect();
      this.#request?.abort();
    });
  }

  loadTasksAndRenderCounters(): void {
    // A newer request replaces the one under way. It covers the chats of the last render, so
    // render has to come first.
    this.#request?.abort();
    this.#request = loadPeopleTasks(this.sidebar.entityManager, this.chats, () => (this.#request = undefined));
  }

  /** Another search or order begins at the top. */
  restart(): void {
    this.#reach = pageSize;
    this.render().el.scrollTop = 0;
  }

  /**
   * Without an id this is the first button in the list, the top row. The id is escaped because it
   * goes into a selector.
   */
  findRow(discussionId: string | undefined): HTMLElement | null {
    return this.el.querySelector(discussionId ? `[data-id="${CSS.escape(discussionId)}"] > button` : 'button');
  }

  override render(): this {
    const { entityManager, openEntity, selectedDiscussionId: selectedId } = this.sidebar;
    super.render();
    this.chats = findChats(entityManager, { ...this.question(), openEntity, selectedId });
    // The selected chat must have a row to be found and scrolled to. At index 41 it raises a reach
    // of 30 to 42; if it is not among the chats, -1 + 1 gives 0 and the reach stays.
    this.#reach = Math.max(this.#reach, this.chats.findIndex(({ id }) => id === selectedId) + 1);
    this.#rows.show(this.chats.slice(0, this.#reach));
    // Gets the full number of chats, not the number of rows drawn so far.
    tellPlaces(this.#rows.el, this.chats.length);
    this.#end.watch(this.#reach < this.chats.length);
    // Comes last, since the frame reads chats in answer to it.
    this.trigger('drawn');
    return this;
  }

  #markEnds(): void {
    const { scrollTop, scrollHeight, clientHeight, classList } = this.el;
    // One pixel of slack absorbs fractional scroll positions: 900 high, 500 visible and scrolled
    // to 399.5 leaves 0.5, which counts as the end.
    classList.toggle('has-more-above', scrollTop > 1);
    classList.toggle('has-more-below', scrollHeight - scrollTop - clientHeight > 1);
  }

  #drawRow(chat: Discussion): TemplateResult {
    const { entityManager: store, mode, selectedDiscussionId } = this.sidebar;
    // Counters belong to a person, so groups get none, and neither does the strip without a mode.
    // The first row with a person fills the cache for all the others.
    const personId = mode && chat.isOneToOneDiscussion() ? chat.getOtherMember(store)?.id : undefined;
    const isSelected = chat.id === selectedDiscussionId;
    // Both the selected chat and the first one can be reached with Tab, so there is a way in even
    // when no selected chat is listed.
    return drawDiscussionsListItem(store, chat, {
      isSelected,
      isTabStop: isSelected || chat === this.chats[0],
      searchText: this.question().searchText,
      counts: personId ? (this.#counts ??= countPeopleTasks(store)).get(personId) : undefined,
      texts: this.#texts,
    });
  }
}
