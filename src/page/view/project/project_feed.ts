/*
 * Shows the history of one board as blocks and loads older records page by page. A start drops the
 * pages and blocks in hand, notes the last seen id and makes new pages for the chosen filter; when
 * these report back, the stored last seen id may move on and a render is asked for. A render cuts
 * the loaded records into blocks, reuses the block views whose ids remain, and adds a spinner,
 * button or notice by the state of the pages. Records that arrive meanwhile are only counted,
 * until the refresh button starts over.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { View } from '../../base/halvoran/view';
import { EndMark } from '../../kit/end_mark';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { TaskFeedItem } from '../../model/task_feed_item';
import type { ShellEntityManager } from '../app/contracts';
import { type Block, cutIntoBlocks } from './feed/blocks';
import { isChosen, isNarrowed, queryOf } from './feed/choice';
import { FeedPages } from './feed/pages';
import { ProjectFeedFilter } from './project_feed_filter';
import { ProjectTaskFeedItem } from './project_task_feed_item';

/**
 * Names the group of child views that holds the blocks. The filter is added outside it, so
 * clearing the group at a new start leaves the filter and its choice in place.
 */
const blocks = 'blocks';

const drawNotice = (className: string, icon: string, text: string, action: unknown = nothing): TemplateResult =>
  html`<div class="empty ${className}" role="status">
    <span class="sign gone"><i class="icon-${icon}"></i></span>
    <p>${text}</p>
    ${action}
  </div>`;

/** All that happened on a board, newest first. What happens while one reads is only announced: nothing moves under the eye. */
export class ProjectFeed extends View {
  readonly #entityManager: ShellEntityManager;
  readonly #board: Project;
  readonly #filter: ProjectFeedFilter;
  /**
   * The callback looks up the pages when it runs, so one mark serves all the pages objects that
   * follow each other.
   */
  readonly #end = new EndMark(this, () => this.#pages?.loadMore());
  /** None without the right to read them. */
  #pages: FeedPages | undefined;
  /**
   * The last seen id as it was at the start. It is kept apart from the stored one, which moves on
   * while pages load: with 5 stored and 9 loaded, the store goes to 9 but the divider stays above
   * 5.
   */
  #lastSeenId: string | undefined;
  #arrivedIds: string[] = [];

  constructor({ entityManager, model }: { entityManager: ShellEntityManager; model: Project }) {
    super();
    this.#entityManager = entityManager;
    this.#board = model;
    this.el.className = 'project-feed';
    // The filter has to exist before the first start at the end of the constructor, which builds
    // its query from the filter's choice.
    this.#filter = this.addView('filter', new ProjectFeedFilter(entityManager, model)).render();
    this.own(() => this.#pages?.end());
    this.listenTo(this.#filter, 'change', () => this.#start());
    // Pages exist exactly when the right to read was there at the last start, so this compares the
    // old right with the new one. A change to other permissions does not throw away what is
    // loaded.
    this.listenTo(model, 'change:permissions', () => this.#mayRead !== Boolean(this.#pages) && this.#start());
    // Records that settle with the origin 'load' are skipped, so that what was merely loaded is
    // not announced as new.
    this.listenTo(
      entityManager.getCollection('TASK_FEED_ITEM'),
      'settled',
      ({ added, origin }) => origin !== 'load' && this.#onArrived(added),
    );
    // A heading shows the name of its task and takes its hue from the group, so a change to other
    // fields needs no render. A removed task does need one, as its blocks may have to go.
    this.listenTo(entityManager.getCollection('TASK'), 'settled', (news) => {
      const isShown = ({ id }: Task): boolean => this.#pages?.findTask(id) !== undefined;
      const changed = news.changed.filter((task) => news.hasChanged(task, 'name', 'groupId'));
      if (changed.some(isShown) || news.removed.some(isShown)) this.requestRender();
    });
    this.listenTo(entityManager.getCollection('GROUP'), 'settled', () => this.requestRender());
    // Loading resumes by itself only where being offline had stopped it. After a failure the
    // person has to press the button.
    this.listenTo(
      Events,
      'app:network',
      (state) => state === 'online' && this.#pages?.state === 'offline' && this.#pages.loadMore(),
    );
    this.#start();
  }

  override render(): this {
    super.render();
    // Set anew after each render, because the state may have changed. Outside 'more' the mark is
    // not watched, so reaching the end does not ask again while a page is loading or after a
    // failure.
    this.#end.watch(this.#pages?.state === 'more');
    return this;
  }

  protected override template(): TemplateResult {
    // This has to come before the template below, because it makes the views that the slots then
    // place.
    const shown = this.#showBlocks();
    // Ids are compared as strings, and only arrivals newer than the newest loaded record count:
    // with 5 loaded, arrivals 4 and 9 give 1. With nothing loaded the empty string lets each of
    // them count.
    const count = this.#arrivedIds.filter((id) => id > (this.#pages?.newestId ?? '')).length;
    const refresh = html`<button type="button" class="btn small project-feed-refresh" @click=${() => this.#start()}>
      <i class="icon-arrow-right"></i>${i18n.getPlural('{{count}} new change', '{{count}} new changes', { count })}
    </button>`;
    const divider = html`<p class="unseen-feed-items-marker">${i18n.getSingular('Unseen history')}</p>`;
    return html`${this.#pages ? this.slot('filter') : nothing}
      <div class="project-feed-news" role="status">${count ? refresh : nothing}</div>
      <div class="project-feed-inner-wrapper" tabindex="0" role="region" aria-label=${i18n.getSingular('History')}>
        <div class="project-feed-content">
          ${repeat(
            shown,
            ({ id }) => id,
            ({ id, isFirstSeen }) => html`${isFirstSeen ? divider : nothing}${this.slot(id, blocks)}`,
          )}
          ${this.#drawState(shown.length)}${this.#end.el}
        </div>
      </div>`;
  }

  get #mayRead(): boolean {
    return this.#board.checkPermission('project/taskFeedItem/read');
  }

  /** From the newest record again. */
  #start(): void {
    const projectId = this.#board.id;
    const query = { ...queryOf(this.#filter.choice), projectId };
    this.#pages?.end();
    // A block view keeps the task and the open state it was made with, so a new start makes them
    // afresh.
    this.removeAllViews(blocks);
    this.#arrivedIds = [];
    this.#lastSeenId = this.#storedLastSeenId;
    // Without the right to read there are no pages at all, and the other methods take their
    // absence as that sign.
    this.#pages = this.#mayRead ? new FeedPages(this.#entityManager, query, () => this.#onPage()) : undefined;
    this.#pages?.loadMore();
    this.requestRender();
  }

  get #storedLastSeenId(): string | undefined {
    return this.#entityManager.user?.getProjectSettings2(this.#board.id)?.lastSeenProjectFeedItemId ?? undefined;
  }

  #onPage(): void {
    const { user } = this.#entityManager;
    // The stored id only moves forward: with 9 stored, a newest id of 7 changes nothing. Nothing
    // is stored either while no record is loaded or for an anonymous user.
    const newestId = this.#pages?.newestId;
    // Under a filter the person has not seen all that lies before it.
    if (
      newestId &&
      newestId > (this.#storedLastSeenId ?? '') &&
      !isNarrowed(this.#filter.choice) &&
      !user?.isAnonUser()
    )
      user?.setLastSeenProjectFeedItemId(this.#entityManager, this.#board.id, newestId);
    this.requestRender();
  }

  /**
   * Keeps the ids of records that belong to this board and pass the present filter. The list grows
   * until the next start; which of them are really newer is worked out at each draw.
   */
  #onArrived(items: readonly TaskFeedItem[]): void {
    const news = items.filter(
      (item) => item.get('projectId') === this.#board.id && isChosen(this.#filter.choice, item),
    );
    this.#arrivedIds.push(...news.map(({ id }) => id));
    if (news.length) this.requestRender();
  }

  /**
   * Brings the block views in line with the loaded records: views whose block is gone are removed,
   * held ones get the new list of records, and the rest are made. Reusing a view under the same id
   * keeps an opened block open when another page lengthens it.
   */
  #showBlocks(): Block[] {
    const shown = cutIntoBlocks(this.#pages?.items ?? [], this.#lastSeenId);
    const ids = new Set(shown.map(({ id }) => id));
    for (const id of this.getViews(blocks).keys()) if (!ids.has(id)) this.removeView(id, blocks);
    for (const { id, taskId, items } of shown) {
      const held = this.getView(id, blocks);
      // Called only where no view is held, so the task is looked up once for each view.
      const make = (): ProjectTaskFeedItem =>
        new ProjectTaskFeedItem(this.#entityManager, this.#pages?.findTask(taskId));
      (held instanceof ProjectTaskFeedItem ? held : this.addView(id, make(), blocks)).show(items);
    }
    return shown;
  }

  /**
   * Draws what stands below the blocks. The count of blocks matters only once the whole history is
   * loaded: then an empty list gets a notice, while a list with blocks simply ends.
   */
  #drawState(count: number): unknown {
    const pages = this.#pages;
    if (!pages)
      return drawNotice(
        'no-permission',
        'lock',
        i18n.getSingular('Only members of this Task Board can see its history.'),
      );
    const loadMore = (className: string, label: string): TemplateResult =>
      html`<button type="button" class=${className} @click=${() => pages.loadMore()}>${label}</button>`;
    switch (pages.state) {
      case 'loading':
        return html`<span
          class="spinner loading-spinner"
          role="img"
          aria-label=${i18n.getSingular('Loading...')}
        ></span>`;
      case 'more':
        return loadMore('link more-feed-items', i18n.getSingular('And more...'));
      case 'offline':
        return drawNotice(
          'project-feed-view-load-failed',
          'sync-offline',
          i18n.getSingular('You are offline. The history shows once you are back online.'),
        );
      case 'failed':
        return drawNotice(
          'project-feed-view-load-failed',
          'warning',
          i18n.getSingular('The history could not be loaded.'),
          loadMore('btn', i18n.getSingular('Try again')),
        );
      case 'whole': {
        // An empty result under a filter does not mean an empty history, so the two cases get
        // different words.
        const text = isNarrowed(this.#filter.choice)
          ? i18n.getSingular('No changes match these filters.')
          : i18n.getSingular('Nothing has happened on this Task Board yet.');
        return count ? nothing : drawNotice('no-feed-items', 'history', text);
      }
    }
  }
}
