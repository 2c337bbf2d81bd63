import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { i18n } from '../../../shared/i18n/current';
import type { ShellEntityManager } from '../app/contracts';
import { drawBoardArt } from '../board/board_art';
import { type AnyBoard, membersOf } from '../board/kinds';
import { openFiled } from '../folder/board_actions';
import { followBoardsAndFolders } from '../folder/follow';
import { drawMembers } from '../folder/list/board_look';
import { getTimestampBasedOnFilter } from '../folder/list/time_line';
import { boardsOfPlace, sortModels } from '../folder/util';
import { FoldersPanel } from './folders_panel';
import { nameInRow } from '../../base/text/clip';

const recentCount = 3;

/** Where the home begins: a greeting, the boards that were opened last, and then all of them. */
export class BoardsPanel extends FoldersPanel {
  constructor({ entityManager }: { entityManager: ShellEntityManager }) {
    super({ entityManager, contentType: 'all' });
    this.el.classList.add('all-boards');
    followBoardsAndFolders(this, entityManager);
  }

  protected override title(): string {
    const name = this.options.entityManager.user?.getFirstName();
    if (!name) return i18n.getSingular('Your boards');
    const hour = new Date().getHours();
    if (hour < 5 || hour >= 18) return i18n.getSingular('Good evening, {{name}}', { name });
    return hour < 12
      ? i18n.getSingular('Good morning, {{name}}', { name })
      : i18n.getSingular('Good afternoon, {{name}}', { name });
  }

  protected override drawLead(): unknown {
    const { entityManager } = this.options;
    const recent = sortModels(entityManager, boardsOfPlace(entityManager, 'recent'), 'RECENTLY_OPENED', 'ASC');
    if (!recent.length) return nothing;
    return html`<nav class="board-tiles" aria-label=${i18n.getSingular('Recently Opened')}>
      ${repeat(
        recent.slice(0, recentCount),
        ({ id }) => id,
        (board) => this.#drawTile(board),
      )}
    </nav>`;
  }

  #drawTile(board: AnyBoard): TemplateResult {
    const { entityManager } = this.options;
    const open = (event: Event): void => {
      event.preventDefault();
      openFiled(board);
    };
    return html`<a
      class="card link board-tile"
      data-id=${board.id}
      role="link"
      tabindex="0"
      draggable="false"
      @click=${open}
    >
      ${drawBoardArt(board)}
      <span class="document-content">
        <strong class="clip" dir="auto">${nameInRow(board.getName())}</strong>
        <span class="small muted clip">${getTimestampBasedOnFilter(entityManager, board, 'RECENTLY_OPENED')}</span>
        ${drawMembers(membersOf(entityManager, board))}
      </span>
    </a>`;
  }
}
