/*
 * Shows the open board's name as a button, and at a press a searchable list of the user's active
 * boards of three kinds. The rows are put together when the list opens, first a short group headed
 * as recent and then all boards sorted by name, so a board can stand in both. Choosing a row hands
 * the board to the owner through onEntitySelect; the picker itself does not navigate.
 */
import { html, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { ViewComponent } from '../../base/halvoran/component';
import { sortedByName } from '../../base/halvoran/sorting';
import type { EntityStore } from '../../collection/entities';
import { closePopupOf, openPopup } from '../../kit/popover';
import { type AnyBoard, kindOf } from '../board/kinds';
import { EntityList, type EntityRow } from './entity_list';

export interface BoardPickerProps {
  activeEntity: AnyBoard;
  entityManager: EntityStore;
  onEntitySelect: (board: AnyBoard) => void;
}

/**
 * Keyed by what kindOf answers, so a new kind of board needs an icon here.
 */
const icons = { PAPER: 'mind-map', PROJECT: 'task-board', PROJECT_BOARD: 'whiteboard' };
const mostRecent = 5;

/** The name of the open board, and behind it a list of all others to search. */
export class BoardPicker extends ViewComponent<BoardPickerProps> {
  protected override start(): void {
    this.el.className = 'board-picker';
  }

  protected override template(): TemplateResult {
    return html`<button
      type="button"
      aria-haspopup="dialog"
      @click=${({ currentTarget }: Event) => currentTarget instanceof HTMLElement && this.#toggle(currentTarget)}
    >
      <span class="clip">${this.props.activeEntity.getName()}</span><i class="icon-chevron-down"></i>
    </button>`;
  }

  #toggle(anchor: HTMLElement): void {
    // A second press on the button closes the open popup and stops there, instead of opening
    // another.
    if (closePopupOf(anchor)) return;
    const { activeEntity, onEntitySelect } = this.props;
    const rowOf = (board: AnyBoard, heading: string, isRepeated: boolean): EntityRow => ({
      boardId: board.id,
      name: board.getName(),
      mark: html`<i class="icon-${icons[kindOf(board)]}"></i>`,
      heading,
      isRepeated,
      isChosen: board === activeEntity,
      // Choosing the board that is already open tells the owner nothing.
      run: () => board !== activeEntity && onEntitySelect(board),
    });
    const { all, recent } = this.#findBoards();
    const list = this.replaceView(
      'list',
      new EntityList(i18n.getSingular('Search boards'), i18n.getSingular('No boards found')),
    );
    list.setRows([
      ...recent.map((board) => rowOf(board, i18n.getSingular('Recent'), true)),
      ...all.map((board) => rowOf(board, i18n.getSingular('All boards'), false)),
    ]);
    // Popup and list end together: closing the popup removes the list, and a list that closes or
    // is removed closes the popup.
    const popup = openPopup(list.el, { anchor, placement: 'bottom-start', onClose: () => list.remove() });
    list.on('view:closed', popup.close);
    list.own(popup.close);
  }

  #findBoards(): { all: AnyBoard[]; recent: AnyBoard[] } {
    const { entityManager, activeEntity } = this.props;
    const { user } = entityManager;
    // Without a user both groups are empty, and the list gets no rows.
    if (!user) return { all: [], recent: [] };
    const boards = [
      ...entityManager.getCollection('PAPER').getActivePapers(user),
      ...entityManager.getCollection('PROJECT').getActiveProjects(user),
      ...entityManager.getCollection('PROJECT_BOARD').getActiveProjectBoards(user),
    ];
    const all = sortedByName(boards, (board) => board.getName());
    const openedAt = (board: AnyBoard): number => board.getLastOpenedAtTimestamp(entityManager);
    const recent = all
      .filter((board) => board !== activeEntity && openedAt(board))
      .toSorted((a, b) => openedAt(a) - openedAt(b))
      .slice(0, mostRecent);
    return { all, recent };
  }
}
