/*
 * Draws the popover that lists the bookmarked branches, in an order that can be changed by
 * dragging, with buttons to add, clear and present them. The bar passed to the constructor holds
 * the state: clicks and drags end in calls to it, and each render reads the bookmarks, the last
 * selection and the presenting flag from it again. The list itself subscribes to nothing on the
 * bar, so the call to render after a change has to come from outside.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { View } from '../../../base/halvoran/view';
import { makeSortable } from '../../../kit/drag/sortable';
import { RowList } from '../../../kit/row_list';
import type { PaperItem } from '../../../model/paper_item';
import { drawTool } from '../../common/tool_button';
import { shortcut } from '../menus/shortcuts';
import type { Bookmarks } from './bookmarks';

/** The list over the bookmark bar. It stays open while branches are selected on the map, to be added. */
export class BookmarkList extends View {
  readonly #rows = new RowList<PaperItem>(
    ({ id }) => id,
    (item) => this.#drawRow(item),
    (row, item) => {
      row.classList.add('bookmark-item');
      // Compared by identity, not by id. The render method looks for this class to find the row to
      // scroll to.
      row.classList.toggle('active', item === this.bar.lastSelection);
    },
  );
  #scrolledTo: PaperItem | undefined;

  constructor(private readonly bar: Bookmarks) {
    super();
    this.el.className = 'popover bookmarks-popup';
    this.el.role = 'group';
    this.el.ariaLabel = i18n.getSingular('Bookmarks');
    this.#rows.el.className = 'bookmark-items';
    // Reads the new order back from the rows after a drag, so each row must carry its id in
    // data-id. An id without an item in the map yields an empty array, which flatMap drops: rows
    // a, gone, b are stored as a, b.
    const onUpdate = (): void =>
      bar.setBookmarks(
        [...this.#rows.el.children].flatMap((row) => bar.map.paperItems.get(row.getAttribute('data-id')) ?? []),
      );
    this.own(
      makeSortable(this.#rows.el, {
        isBound: true,
        findScreen: () => bar.el,
        isThere: (row) => bar.bookmarks.some(({ id }) => id === row.dataset['id']),
        onUpdate,
      }),
    );
  }

  override render(): this {
    const { bookmarks, lastSelection } = this.bar;
    // The rows are brought up to date first, so that the search for the active row further down
    // sees the current selection.
    this.#rows.show(bookmarks);
    super.render();
    // Scrolls only if the selection differs from that of the last render, so a redraw for another
    // reason leaves the person's scroll position alone. With 'nearest', a row already in sight
    // doesn't move.
    if (lastSelection !== this.#scrolledTo) this.el.querySelector('li.active')?.scrollIntoView({ block: 'nearest' });
    this.#scrolledTo = lastSelection;
    return this;
  }

  protected override template(): TemplateResult {
    const { bar } = this;
    // Switches the popover between two states: with bookmarks it shows the rows, "Clear all" and
    // the presenting button; without them, the hint and "Add all branches".
    const hasAny = bar.bookmarks.length > 0;
    const hint = i18n.getSingular('Select a branch and press {{keys}} to bookmark it. Only you see your bookmarks.', {
      keys: shortcut('bookmark'),
    });
    return html`<header>
        <h3>${i18n.getSingular('Bookmarks')}</h3>
        ${drawTool('plus', i18n.getSingular('Bookmark the selected branch'), () => bar.addItem(), {
          className: 'small add-button',
          isDisabled: !bar.candidate,
        })}
        ${drawTool('close', i18n.getSingular('Close'), () => bar.showList(false))}
      </header>
      ${hasAny ? this.#rows.el : html`<p class="bookmark-empty-description">${hint}</p>`}
      <footer>
        <button
          type="button"
          class="btn small ${hasAny ? 'btn-quiet clear-all-button' : 'add-all-button'}"
          @click=${() => (hasAny ? bar.setBookmarks([]) : bar.addAllItems())}
        >
          ${hasAny ? i18n.getSingular('Clear all') : i18n.getSingular('Add all branches')}
        </button>
        ${
          hasAny
            ? html`<button
                type="button"
                class="btn btn-primary small"
                @click=${() => bar.setPresenting(!bar.presenting)}
              >
                ${bar.presenting ? i18n.getSingular('Stop presenting') : i18n.getSingular('Start presenting')}
              </button>`
            : nothing
        }
      </footer>`;
  }

  #drawRow(item: PaperItem): TemplateResult {
    const { bar } = this;
    const remove = (): void => {
      bar.setBookmarks(bar.bookmarks.filter((each) => each !== item));
      // The focused delete button goes away with its row, so the focus moves to the first name
      // left, or to the button that adds all branches once the list is empty.
      this.el.querySelector<HTMLElement>('.name, .add-all-button')?.focus({ preventScroll: true });
    };
    return html`<span
        class="name clip"
        role="button"
        tabindex="0"
        dir="auto"
        aria-current=${item === bar.lastSelection}
        @click=${() => bar.selectBookmark(item)}
        @keydown=${({ key }: KeyboardEvent) => key === 'Enter' && bar.selectBookmark(item)}
        >${item.getWords(bar.map.entityManager)}</span
      >${drawTool('delete', i18n.getSingular('Remove bookmark'), remove, { className: 'small delete-button', removes: 'bookmark' })}`;
  }
}
