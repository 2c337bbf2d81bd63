/*
 * Draws the row of one board as a lit-html template and carries out the presses on its buttons.
 * The two halves meet in the `data-action` word: drawing writes it on a button, and
 * runDocumentAction reads it back from the element it is handed, so both sides must use the same
 * words. No state is kept here; the options and a fresh look at the board and the store decide
 * what each drawing shows. A public board gets a row of its own kind, with a mark, no people and
 * one button that drops it.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { i18n } from '../../../../shared/i18n/current';
import type { ShellEntityManager } from '../../app/contracts';
import { copyTemplate, openBoardSettings } from '../../board/actions';
import { leaveTemplate } from '../../board/changes';
import { type AnyBoard, isSharedTemplate, membersOf } from '../../board/kinds';
import { drawMemberFaces } from '../../members_bar/faces_template';
import { dropPublicBoard, isPublicBoard } from '../board_actions';
import type { Sort } from '../util';
import { drawKind, drawMembers } from './board_look';
import { drawSettingsButton } from './folder_item';
import { getTimestampBasedOnFilter } from './time_line';
import { nameInRow } from '../../../base/text/clip';

export interface DocumentItemOptions {
  sortBy: Sort;
  selectionEnabled: boolean;
  /**
   * Counts only together with selectionEnabled, since the checkbox is otherwise left out of the
   * row.
   */
  selected: boolean;
  showFolderInfo: boolean;
}

/** A board in a list. Its buttons name their `data-action`; the list hears them. */
export function drawDocumentItem(
  entityManager: ShellEntityManager,
  board: AnyBoard,
  options: DocumentItemOptions,
): TemplateResult {
  // With `||` an empty name is replaced as well. The result serves the link, the checkbox label
  // and the settings button alike.
  const name = board.getName() || i18n.getSingular('Untitled');
  const isPublic = isPublicBoard(entityManager, board);
  // Undefined both when the folder is not asked for and when the board lies in none. The template
  // tests for undefined, so a folder whose name is an empty string still gets its icon.
  const folderName = options.showFolderInfo ? board.getFolder(entityManager)?.getName() : undefined;
  const timeLine = getTimestampBasedOnFilter(entityManager, board, options.sortBy);
  // Staff see a preview in place of the tooltips.
  const hasTitles = !entityManager.user?.hasFeature('INTERNAL_DOCUMENT_PREVIEWS');
  // A click changes the box in the DOM without lit-html knowing. `live` compares with the box as
  // it is now: if it was ticked by hand while `selected` stays false, the next render unticks it,
  // where a plain binding would see false twice and leave it.
  const checkbox = html`<label class="checkbox-wrapper"
    ><input
      type="checkbox"
      class="check"
      aria-label=${i18n.getSingular('Select {{name}}', { name })}
      .checked=${live(options.selected)}
  /></label>`;
  const publicMark = html`<i
    class="icon-public muted"
    role="img"
    aria-label=${i18n.getSingular('Public')}
    title=${i18n.getSingular('Public')}
  ></i>`;
  return html`${drawKind(board)}${options.selectionEnabled ? checkbox : nothing}
    <span class="document-content"
      ><a class="name clip" dir="auto" role="link" tabindex="0" title=${hasTitles ? name : nothing}
        >${nameInRow(name)}</a
      >${isPublic ? publicMark : nothing}${board.isTypeTemplate() ? html`<span class="chip">${i18n.getSingular('TEMPLATE')}</span>` : nothing}</span
    >
    <span class="folder-line small muted"
      >${folderName === undefined ? nothing : html`<i class="icon-folder"></i><span class="clip" dir="auto" title=${folderName}>${folderName}</span>`}</span
    >
    <span class="people">${isPublic ? nothing : drawPeople(entityManager, board)}</span>
    <span class="time-line small muted clip" dir="auto" title=${hasTitles ? timeLine : nothing}>${timeLine}</span>
    <span class="actions">${drawActions(entityManager, board, name)}</span>`;
}

/** Where there are others to chat with or to remove, a press lists them. */
function drawPeople(entityManager: ShellEntityManager, board: AnyBoard): TemplateResult {
  // lit-html's `nothing` is a fixed symbol, so comparing by identity tells an empty answer from a
  // template.
  const faces = drawMemberFaces(entityManager, board);
  return faces === nothing ? drawMembers(membersOf(entityManager, board)) : faces;
}

function drawActions(entityManager: ShellEntityManager, board: AnyBoard, name: string): TemplateResult {
  const button = (action: string, icon: string, title: string): TemplateResult =>
    html`<button
      type="button"
      class="btn btn-quiet btn-icon small"
      data-action=${action}
      data-removes=${action === 'drop-public' ? 'board' : nothing}
      title=${title}
    >
      <i class="icon-${icon}"></i>
    </button>`;
  // The order decides: a board that is both public and a shared template gets the single Remove
  // button, never Save and Leave.
  if (isPublicBoard(entityManager, board)) return button('drop-public', 'close', i18n.getSingular('Remove'));
  if (!isSharedTemplate(board, entityManager.user)) return drawSettingsButton(name);
  return html`${button('keep', 'download', i18n.getSingular('Save'))}${button('leave', 'close', i18n.getSingular('Remove'))}`;
}

export async function runDocumentAction(
  entityManager: ShellEntityManager,
  board: AnyBoard,
  { dataset: { action } }: HTMLElement,
): Promise<void> {
  // An element without an action, or with an unknown word, matches no branch and nothing happens.
  // A rejection from one of the awaited calls reaches the caller.
  if (action === 'settings') await openBoardSettings(entityManager, board);
  else if (action === 'keep') await copyTemplate(entityManager, board);
  else if (action === 'leave') await leaveTemplate(entityManager, board);
  else if (action === 'drop-public') dropPublicBoard(entityManager, board);
}
