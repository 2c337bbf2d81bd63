/*
 * Searches the service for one kind of entity and shows the growing list of what it finds.
 * search() notes what is asked and #fetch() gets a page, whose entities go into the store while
 * just their ids are kept here; drawing looks them up again. Two limits grow as the reader nears
 * the end: first the number of rows drawn, then the number of pages fetched. #phase records where
 * the search stands, and the spinner, the messages and the end mark follow from it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import { searchPageSize } from '../../../shared/protocol/limits';
import { View } from '../../base/halvoran/view';
import { sendWebEvent } from '../../base/tracking/web_analytics';
import { EndMark } from '../../kit/end_mark';
import { tellPlaces } from '../../kit/row_places';
import type { SearchParent } from '../../sync/api/api';
import type { RequestHandle } from '../../sync/service_types';
import type { ShellEntityManager } from '../app/contracts';
import { drawLoadFailure, drawSpinner } from '../common/states';
import { TaskList } from '../list/task_list';
import { drawHit, findBranchHit, findElementHit, type Hit } from './hits';

const kinds = {
  TASK: { answerKey: 'tasks', name: () => i18n.getSingular('Tasks') },
  PAPER_ITEM: { answerKey: 'paperItems', name: () => i18n.getSingular('Branches') },
  PROJECT_BOARD_ITEM: { answerKey: 'projectBoardItems', name: () => i18n.getSingular('Whiteboard elements') },
} as const;
export type SearchKind = keyof typeof kinds;

export interface SearchResultsOptions {
  entityManager: ShellEntityManager;
  type: SearchKind;
  noClick?: boolean | undefined;
  /** These are never shown. */
  ignoreList?: readonly string[] | undefined;
  /** Stands below the text that nothing was found. */
  drawOthers?: () => unknown;
}

/**
 * "more" means that a page has come and another can be asked for, "whole" that the last one is
 * here. "searching" covers first and later pages alike; #start tells them apart.
 */
type Phase = 'idle' | 'searching' | 'more' | 'whole' | 'failed';

/** A card is as high as several rows: these fill the window and more. */
const drawnAtOnce = 20;

/** What the service finds of one kind, page by page. A new search ends the one that runs. */
export class SearchResults extends View<{ 'view:change': [] }> {
  readonly #end = new EndMark(this, () => this.#goOn());
  readonly #cards: TaskList | undefined;
  /**
   * Replaced by a new object for a new search, so its identity tells whether an answer still
   * belongs to the current one.
   */
  #asked: { text: string; scope: SearchParent | undefined } | undefined;
  /** The rows stay, with their marks, until the first page of the next search is there. */
  #found = { text: '', ids: new Set<string>() };
  /** So many of them are drawn. */
  #reach = drawnAtOnce;
  /**
   * Counted from 1 and moved on after a successful page, so a repeat after a failure asks for the
   * same page again.
   */
  #start = 1;
  #phase: Phase = 'idle';
  #request: RequestHandle | undefined;

  constructor(private readonly options: SearchResultsOptions) {
    super();
    const { entityManager, type, noClick } = options;
    this.el.className = 'search-results';
    // #request is read when the view ends, so this aborts the latest request and not the one at
    // construction, when there was none.
    this.own(() => this.#request?.abort());
    if (type === 'TASK')
      this.#cards = this.addView('cards', new TaskList({ entityManager, noClick, searchResult: true }));
    else this.listenTo(entityManager.getCollection(type), 'settled', () => this.requestRender());
  }

  /** The same search again asks nothing, unless it had failed. */
  search(text: string, scope: SearchParent | undefined): void {
    // Scopes are compared by identity: an equal scope in a new object counts as a new search.
    if (this.#asked?.text === text && this.#asked.scope === scope && this.#phase !== 'failed') return;
    this.#asked = { text, scope };
    this.#start = 1;
    this.#fetch();
  }

  maybeClearResults(text: string): void {
    if (this.#asked?.text !== text) this.clearResults();
  }

  clearResults(): void {
    // With #asked gone as well, an answer that still comes in is ignored. #start can stay as it
    // is, because search() resets it before the next fetch.
    this.#request?.abort();
    this.#asked = undefined;
    this.#found = { text: '', ids: new Set() };
    this.#enter('idle');
  }

  #fetch(): void {
    const { entityManager, type, ignoreList = [] } = this.options;
    const asked = this.#asked;
    if (!asked) return;
    const start = this.#start;
    const { answerKey } = kinds[type];
    this.#request?.abort();
    // Set directly and not through #enter, so view:change isn't triggered until there is an
    // outcome.
    this.#phase = 'searching';
    this.requestRender();
    const api = entityManager.getAPI();
    this.#request = api.searchEntity(type, asked.scope, asked.text, start, ({ status, body, aborted }) => {
      // Answers come later, when the request may have been aborted, another search begun or the
      // view removed. None of these may touch the rows.
      if (aborted || asked !== this.#asked || this.isRemoved) return;
      // This stands before the check of the status, so a failed first page clears the old rows
      // too, while a failed later page keeps those already found.
      if (start === 1) {
        this.#found = { text: asked.text, ids: new Set() };
        this.#reach = drawnAtOnce;
        this.#cards?.cards.update({ searchText: asked.text });
        this.el.scrollTop = 0;
      }
      if (status !== 200 || !body) {
        // A status of 0 shows the failure but isn't logged.
        if (status) console.error(`API Error: unable to search for ${answerKey}`, status);
        return this.#enter('failed');
      }
      // The entities must be in the store before #enter draws, since ids that can't be looked up
      // yield no row.
      entityManager.loadEntities({ data: body });
      const page = body[answerKey] ?? [];
      // The set drops doubles and keeps the first place of an id: pages A, B and A, C with B
      // ignored leave A, C.
      for (const { _id } of page) if (_id && !ignoreList.includes(_id)) this.#found.ids.add(_id);
      sendWebEvent('Search', 'Show Results');
      if (!page.length || !body.more) sendWebEvent('Search', page.length ? 'No More Results' : 'No Results Found');
      this.#start = start + searchPageSize;
      this.#enter(body.more ? 'more' : 'whole');
    });
  }

  get #isAllDrawn(): boolean {
    return this.#found.ids.size <= this.#reach;
  }

  /** The end of what is drawn comes near. */
  #goOn(): void {
    // What is already here is drawn before anything is fetched. With 45 ids the reach goes 20, 40,
    // 60, and just the call after that asks for a page.
    if (!this.#isAllDrawn) {
      this.#reach += drawnAtOnce;
      this.render();
    } else if (this.#phase === 'more') this.#fetch();
  }

  #enter(phase: Phase): void {
    this.#phase = phase;
    // Drawn before the event, so that listeners find the new rows in place.
    this.render();
    this.trigger('view:change');
  }

  override render(): this {
    const tasks = this.options.entityManager.getCollection('TASK');
    const cards = this.#cards?.show([...this.#found.ids].slice(0, this.#reach).flatMap((id) => tasks.get(id) ?? []));
    // Repeated at each drawing, as the list may hold new cards by then.
    for (const card of cards?.el.querySelectorAll('.pill-task-wrapper') ?? []) card.classList.add('search-result');
    // While the first page is awaited the rows still belong to the previous search; during a later
    // page they are current.
    this.el.classList.toggle('is-stale', this.#phase === 'searching' && this.#start === 1);
    super.render();
    // Looked up after super.render(), which draws the template that the list stands in. Its total
    // is told once the last page is here, being unknown before.
    const list = this.el.querySelector('ul');
    if (list) tellPlaces(list, this.#phase === 'whole' ? this.#count : undefined);
    this.#end.watch(!this.#isAllDrawn || this.#phase === 'more');
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.#cards ? this.slot('cards') : this.#drawHits()}
      <div class="search-state">${this.#drawState()}</div>
      <p class="screen-reader-only" role="status">${this.#tellState()}</p>
      ${this.#end.el}`;
  }

  #drawHits(): TemplateResult {
    return html`<ul>
      ${repeat(
        this.#findHits().slice(0, this.#reach),
        ({ id }) => id,
        (hit) => drawHit(hit, this.#found.text),
      )}
    </ul>`;
  }

  #findHits(): Hit[] {
    const { entityManager, type } = this.options;
    const findHit = type === 'PAPER_ITEM' ? findBranchHit : findElementHit;
    // Ids whose entity is missing or may not be viewed fall out here, so there can be fewer hits
    // than ids.
    return [...this.#found.ids].flatMap((id) => findHit(entityManager, id) ?? []);
  }

  get #count(): number {
    // For branches and elements those that can be shown count: 5 ids with one hidden branch give
    // 4. Tasks are counted by id.
    return this.#cards ? this.#found.ids.size : this.#findHits().length;
  }

  /** In words what one sees at a glance. */
  #tellState(): string {
    const entityName = kinds[this.options.type].name();
    const count = this.#count;
    switch (this.#phase) {
      case 'idle':
      case 'searching':
        return '';
      case 'more':
        return i18n.getPlural('The first result', 'The first {{count}} results', { count });
      case 'whole':
        return count
          ? i18n.getPlural('1 result', '{{count}} results', { count })
          : i18n.getSingular('No {{entityName}} Found', { entityName });
      case 'failed':
        return this.#failure;
    }
  }

  get #failure(): string {
    return i18n.getSingular('Unable to search for {{entityName}}. Please check your internet connection.', {
      entityName: kinds[this.options.type].name().toLocaleLowerCase(),
    });
  }

  #drawState(): unknown {
    const entityName = kinds[this.options.type].name();
    switch (this.#phase) {
      case 'idle':
        return nothing;
      case 'searching':
      case 'more':
        return html`<p>${drawSpinner()}</p>`;
      case 'failed':
        // Calls #fetch and not search(), so a later page that failed is asked for again without
        // starting over from the first.
        return drawLoadFailure(this.#failure, () => this.#fetch());
      case 'whole':
        // The closing words wait until the last row that was found is also drawn.
        if (!this.#isAllDrawn) return nothing;
        if (this.#count) {
          return html`<p class="small muted">${i18n.getSingular('No more {{entityName}}', { entityName })}</p>`;
        }
        return html`<div class="empty">
          <span class="sign gone"><i class="icon-search"></i></span>
          <h3>${i18n.getSingular('No {{entityName}} Found', { entityName })}</h3>
          ${this.options.drawOthers?.() ?? nothing}
        </div>`;
    }
  }
}
