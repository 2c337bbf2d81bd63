/*
 * Shows the boards of one kind in three lists, active, archived and templates, with search,
 * sorting, paging and reordering by hand. Search and sort settings live outside the dialog, one
 * state per list, and #type picks the one in use. Changes made by the user go through #change,
 * which updates that state, starts paging again and renders. Each render queries and arranges the
 * boards, cuts them to the drawn part, updates the rows and only then draws the frame around them.
 * Task boards also get statistics, asked for by the rows on the screen.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { Events } from '../../base/halvoran/events';
import { Dialog } from '../../base/overlay/dialog';
import { blurBehind } from '../../base/overlay/modal';
import { debounce } from '../../base/timing/debounce';
import { makeSortable } from '../../kit/drag/sortable';
import { RowList } from '../../kit/row_list';
import { tellPlaces } from '../../kit/row_places';
import { tabs } from '../../kit/tabs';
import type { ShellEntityManager } from '../app/contracts';
import { openBoardSettings } from '../board/actions';
import { drawImportButton, importMaps } from '../board/import_flow';
import { drawSearchField } from '../common/search_field';
import { createAndOpen, openFiled } from '../folder/board_actions';
import { drawDialogHeader } from '../folder/create';
import { followBoardsAndFolders } from '../folder/follow';
import { Paging } from '../folder/paging';
import { drawChoice } from '../folder/sort_tools';
import {
  arrangeBoards,
  type BrowsedBoard,
  type BrowsedKind,
  canCreateTemplates,
  type ListKind,
  type ListState,
  queryBoards,
  sortChoices,
  statesOf,
  storeManualOrder,
  wordEmptiness,
} from './browse_kinds';
import { drawBrowseRow } from './browse_row';
import { BrowseStats } from './browse_stats';

export interface BrowseOptions {
  entityManager: ShellEntityManager;
  /** The list that shows first. */
  type: ListKind;
}

/** All mind maps or all task boards in one list, to search, order and open. */
export class BrowseDialog extends Dialog {
  readonly #entityManager: ShellEntityManager;
  /**
   * The row template reads the fields anew for each row drawn, so a switch of list or a new search
   * reaches the rows without rebuilding this object.
   */
  readonly #rows = new RowList<BrowsedBoard>(
    ({ id }) => id,
    (board) =>
      drawBrowseRow(this.#entityManager, board, {
        type: this.#type,
        isSortable: this.#isSortable,
        stats: this.#stats?.of(board.id),
      }),
  );
  readonly #paging = new Paging(this);
  /**
   * Set for task boards only; rows of mind maps get undefined.
   */
  readonly #stats: BrowseStats | undefined;
  /**
   * Waits for 300 ms without typing before it searches. It reads the field and the current list
   * when it fires, not when the key was pressed, so #openList has to flush it first.
   */
  readonly #search = debounce(() => this.#change({ searchTerms: this.#field?.value.trim() ?? '' }), 300);
  #type: ListKind;
  /** All of the list in the order of the screen, and those of them that are drawn. */
  #boards: readonly BrowsedBoard[] = [];
  #drawn: readonly BrowsedBoard[] = [];

  constructor(
    private readonly kind: BrowsedKind,
    { entityManager, type }: BrowseOptions,
  ) {
    super();
    this.#entityManager = entityManager;
    this.#type = type;
    // The active list starts by last opening each time the dialog is made. Its search terms and
    // direction, and the states of the other lists, stay as they were left.
    statesOf(entityManager, kind).active.sortBy = 'opened';
    const list = this.#rows.el;
    list.className = 'browse-rows';
    const redraw = (): void => this.requestRender();
    followBoardsAndFolders(this, entityManager);
    const { user } = entityManager;
    if (user)
      for (const field of ['defaultPermissions', 'discussions'] as const)
        this.listenTo(user, `change:${field}`, redraw);
    if (kind === 'PROJECT') {
      // New numbers redraw just the row of that board, not the whole list.
      this.#stats = new BrowseStats(this, entityManager, (id) =>
        this.#rows.show(this.#drawn, (board) => board.id === id),
      );
      this.listenTo(entityManager.getCollection('DISCUSSION'), 'settled', redraw);
      this.own(blurBehind());
    } else {
      Events.trigger('keyhandler:toggle', { active: false });
      // Given to own() so that the keys switched off above come back when the dialog goes, however
      // it is closed.
      this.own(() => Events.trigger('keyhandler:toggle', { active: true }));
    }
    // Whatever is opened from here, by a row or by another dialog, ends the browsing.
    this.listenTo(Events, 'controller/load/view', () => this.close());
    this.listenToDom(list, 'click', (event) => this.#onClick(event));
    // Keeps a search still waiting from running on a dialog that has been removed.
    this.own(() => this.#search.cancel());
    this.own(
      makeSortable(list, {
        isBound: true,
        findScreen: () => this.el,
        // A board may vanish while its row is being dragged; the collection is asked, as the row
        // can outlast it.
        isThere: (row) => entityManager.getCollection(kind).get(row.dataset['id']) !== undefined,
        delayMs: 100,
        // Asked at the time of a drag, since the answer changes with the list and the search.
        canDrag: () => this.#isSortable,
        onUpdate: () => this.onSortableStop(),
        onEnd: redraw,
      }),
    );
    // The terms kept from an earlier visit are put into the field once the dialog is on the
    // screen, as the template does not set its value.
    this.modal.on('shown', () => this.#fillField());
  }

  /**
   * Looked up on each use, so after #type changes the same code reads and writes the settings of
   * the new list.
   */
  get #state(): ListState {
    return statesOf(this.#entityManager, this.kind)[this.#type];
  }

  /**
   * Dragging needs the whole active list. In a search result the places between the rows shown
   * would be unknown.
   */
  get #isSortable(): boolean {
    return this.#type === 'active' && !this.#state.searchTerms;
  }

  get #field(): HTMLInputElement | null {
    return this.el.querySelector('input');
  }

  /**
   * The order matters: paging cuts the arranged list, the rows are drawn from that cut, and the
   * places and statistics are then set on the finished row elements. Places are told against the
   * full number of boards, not the drawn one. Templates have no statistics, so an empty list is
   * watched for them.
   */
  override render(): this {
    const entityManager = this.#entityManager;
    this.#boards = arrangeBoards(entityManager, queryBoards(entityManager, this.kind, this.#type), this.#state);
    this.#drawn = this.#paging.take(this.#boards, this.#rows.el);
    this.#rows.show(this.#drawn);
    tellPlaces(this.#rows.el, this.#boards.length);
    this.#stats?.watch(this.#type === 'templates' ? [] : this.#rows.el.children);
    return super.render();
  }

  protected override template(): TemplateResult {
    const isMap = this.kind === 'PAPER';
    const { sortBy, sortOrder } = this.#state;
    const lists = [
      { id: 'active', label: i18n.getSingular('Active') },
      { id: 'archived', label: i18n.getSingular('Archived') },
      { id: 'templates', label: i18n.getSingular('Templates') },
    ] as const;
    const direction = sortOrder === 'asc' ? i18n.getSingular('Ascending') : i18n.getSingular('Descending');
    return html`<div class="modal browse-dialog" id=${isMap ? 'modal-browse-papers' : 'modal-browse-projects'}>
      ${drawDialogHeader(isMap ? i18n.getSingular('Mind Maps') : i18n.getSingular('Task Boards'))}
      <div class="browse-tabs">
        ${tabs(lists, this.#type, (type) => this.#openList(type))}${this.#drawCreateButton()}
      </div>
      <div class="browse-tools">
        ${drawSearchField(i18n.getSingular('Search by name'), () => this.#onInput())}
        ${drawChoice(i18n.getSingular('Sort by'), sortChoices(this.#type), sortBy, (id) => this.#change({ sortBy: id }))}
        <button
          type="button"
          class="btn btn-quiet btn-icon small sort-order"
          title=${direction}
          aria-label=${direction}
          @click=${() => this.#change({ sortOrder: sortOrder === 'asc' ? 'desc' : 'asc' })}
        >
          <i class="icon-arrow-right ${sortOrder}"></i>
        </button>
      </div>
      <div class="body">
        ${this.#rows.el}${this.#paging.marker}${this.#boards.length ? nothing : this.#drawEmptiness()}
      </div>
    </div>`;
  }

  /**
   * Archived boards cannot be created, so that list has no button. Import is offered for mind maps
   * outside the templates, and the dialog closes only if importMaps gives a truthy result.
   */
  #drawCreateButton(): unknown {
    const type = this.#type;
    if (type === 'archived') return nothing;
    const isTemplate = type === 'templates';
    const board = this.kind === 'PAPER' ? i18n.getSingular('New Mind Map') : i18n.getSingular('New Task Board');
    const runImport = async (): Promise<unknown> => (await importMaps(this.#entityManager)) && this.close();
    return html`${this.kind === 'PAPER' && !isTemplate ? drawImportButton(runImport, 'small') : nothing}<button
        type="button"
        class="btn btn-primary small create-button"
        ?disabled=${isTemplate && !canCreateTemplates(this.#entityManager, this.kind)}
        @click=${() => void createAndOpen(this.#entityManager, this.kind, isTemplate ? { type: 'TEMPLATE' } : {})}
      >
        <i class="icon-plus"></i>${isTemplate ? i18n.getSingular('Create a template') : board}
      </button>`;
  }

  /**
   * A search without hits is worded differently from a list that holds nothing, and only the
   * second can bring an extra line below the title.
   */
  #drawEmptiness(): TemplateResult {
    const projects = this.#type === 'templates' ? i18n.getSingular('Templates') : i18n.getSingular('Task Boards');
    const entityLabel = this.kind === 'PAPER' ? i18n.getSingular('Mind Maps') : projects;
    const [icon, title, line] = this.#state.searchTerms
      ? ['search', i18n.getSingular('No {{entityLabel}} Found', { entityLabel })]
      : wordEmptiness(this.kind, this.#type);
    return html`<div class="empty" role="status">
      <span class="sign gone"><i class="icon-${icon}"></i></span>
      <h3>${title}</h3>
      ${line ? html`<p>${line}</p>` : nothing}
    </div>`;
  }

  /**
   * The flush comes first, while #type still names the old list; otherwise text typed just before
   * the switch would be stored as the search of the new one. The field is filled last, from the
   * state of the new list.
   */
  #openList(type: ListKind): void {
    this.#search.flush();
    this.#type = type;
    this.#change({});
    this.#fillField();
  }

  #fillField(): void {
    if (this.#field) this.#field.value = this.#state.searchTerms;
  }

  /**
   * Paging is reset before the render, so a new search or order starts with the first rows, and
   * the body is scrolled up to show them. An empty object changes no setting and just starts the
   * view afresh.
   */
  #change(changes: Partial<ListState>): void {
    Object.assign(this.#state, changes);
    this.#paging.reset();
    this.render();
    this.el.querySelector('.body')?.scrollTo(0, 0);
  }

  /**
   * Typing waits for the delay, but an emptied field brings the full list back at once. The call
   * comes before the flush so that there is something waiting to be flushed.
   */
  #onInput(): void {
    this.#search();
    if (!this.#field?.value.trim()) this.#search.flush();
  }

  /**
   * One listener serves all rows, and the board is found through the id on the nearest li. The
   * default action is stopped before the early return, so a click on the drag handle does not
   * follow a link either.
   */
  #onClick(event: MouseEvent): void {
    const { target } = event;
    if (!(target instanceof Element)) return;
    const board = this.#entityManager.getCollection(this.kind).get(target.closest('li')?.dataset['id']);
    event.preventDefault();
    if (!board || target.closest('.drag-handle')) return;
    if (target.closest('.settings-button')) void this.#showSettings(board);
    else openFiled(board);
  }

  /**
   * The dialog steps back while the settings are open and returns even if they fail. If it was
   * closed in the meantime, for instance because a board was opened, the class stays on so that it
   * does not show up again.
   */
  async #showSettings(board: BrowsedBoard): Promise<void> {
    this.el.classList.add('stands-back');
    try {
      await openBoardSettings(this.#entityManager, board);
    } finally {
      if (this.modal.isOpen) this.el.classList.remove('stands-back');
    }
  }

  /** The order on the screen becomes the person's own, and the list goes on in it. */
  onSortableStop(): void {
    // Only part of the list may be drawn. The drawn ids come first in their new order, then the
    // rest in the order they had; the Set keeps the first place of an id that occurs in both. With
    // a, b, c, d arranged and b, a drawn, this gives b, a, c, d.
    const drawn = [...this.#rows.el.children].map((row) => row.getAttribute('data-id') ?? '');
    const ids = [...new Set([...drawn, ...this.#boards.map(({ id }) => id)])];
    // Set before storing, so a redraw caused by the stored order already sorts by it.
    this.#state.sortBy = 'manual';
    // The stored order is always the rising one. A falling screen of b, c, a is stored as a, c, b,
    // and reversing it when drawing gives the same screen again.
    storeManualOrder(this.#entityManager, this.kind, this.#state.sortOrder === 'desc' ? ids.toReversed() : ids);
  }
}
