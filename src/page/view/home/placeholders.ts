/*
 * Chooses what a person sees where a list of boards or folders is empty. A home showing all boards
 * without a filter gets tiles that each begin a board of one kind; other cases get an icon, a
 * title and a message. Those texts depend first on the filter, then on the place, and for folders
 * on whether something is archived or kept as a template. The caller decides that the list is
 * empty and passes its findings in; nothing is counted here.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import type { BoardKind } from '../../../shared/derive/permissions';
import { i18n } from '../../../shared/i18n/current';
import type { ShellEntityManager } from '../app/contracts';
import { boardArt } from '../board/board_art';
import { showCreate } from '../folder/board_actions';
import type { Look } from '../folder/list/board_look';
import type { HomePlace } from './places';

interface Emptiness extends HomePlace {
  entityManager: ShellEntityManager;
  /** What the person has narrowed the list to. */
  filterBy: string | undefined;
  /** Another list of the place shows something. */
  hasOthers: boolean;
  /** There are only archived boards or templates, which are not listed by themselves. */
  hasHidden: boolean;
}

/** What stands in place of a list without anything in it. */
export function drawPlaceholder(emptiness: Emptiness): TemplateResult {
  const { entityManager, contentType, filterBy, hasOthers } = emptiness;
  // This comes before any wording, so neither hasOthers nor hasHidden changes the beginning. With
  // a filter set, even the list of all boards gets an ordinary message.
  if (contentType === 'all' && !filterBy) return drawBeginning(entityManager);
  // The three parts are taken by position. The icon is drawn only when no other list of the place
  // shows something, so a half-empty place gets just the text.
  const [icon, title, message] = word(emptiness);
  return html`<div class="empty list-placeholder">
    ${hasOthers ? nothing : html`<span class="sign gone"><i class="icon-${icon}"></i></span>`}
    <h2>${title}</h2>
    <p>${message}</p>
  </div>`;
}

function word({
  contentType,
  folderId,
  filterBy,
  hasOthers,
  hasHidden,
}: Emptiness): [icon: string, title: string, message: string] {
  // The filter is judged before the place: an archive narrowed to folders says 'No Folders.' and
  // not 'No archived boards'.
  if (filterBy === 'FOLDERS') {
    return ['folder', i18n.getSingular('No Folders.'), i18n.getSingular("Add a Folder by clicking 'New'.")];
  }
  if (filterBy)
    return ['filter', i18n.getSingular('No boards of this kind'), i18n.getSingular("Choose 'All' to see the others.")];
  // There is no default case. Each case returns, so the declared return type lets a strict
  // compiler point out a new kind of place that has no words yet.
  switch (contentType) {
    case 'archive':
      return [
        'archive',
        i18n.getSingular('No archived boards'),
        i18n.getSingular('Drag a board onto the archive when you are finished with it.'),
      ];
    case 'templates':
      return [
        'template',
        i18n.getSingular('No Templates'),
        i18n.getSingular("Add a {{entityLabel}} by clicking 'New'.", { entityLabel: i18n.getSingular('template') }),
      ];
    case 'shared-with-me':
    case 'recent':
      return [
        'clock',
        i18n.getSingular('No boards yet'),
        i18n.getSingular('The boards that you open are listed here.'),
      ];
    case 'all':
    case 'folder':
    case 'folders': {
      // Hidden boards go before the folder's own wording, because a folder that holds only
      // archived boards must not be called empty.
      if (hasHidden) {
        const message = i18n.getSingular(
          "Choose 'Archived' or 'Templates' in place of 'All' to see what is kept here.",
        );
        return ['folder', i18n.getSingular('No active boards here'), message];
      }
      // A folderId with hasOthers false gives 'This Folder is empty.'; the same folder with
      // hasOthers true gives 'No boards here', since another list still has something.
      const title =
        folderId && !hasOthers ? i18n.getSingular('This Folder is empty.') : i18n.getSingular('No boards here');
      return [
        'folder',
        title,
        i18n.getSingular("Add a {{entityLabel}} by clicking 'New'.", { entityLabel: i18n.getSingular('board') }),
      ];
    }
  }
}

/** For somebody without any board. */
function drawBeginning(entityManager: ShellEntityManager): TemplateResult {
  // The kind decides what showCreate is asked for, while the look only picks the picture, so the
  // two can differ, as with 'PAPER' and 'organic'.
  const offer = (kind: BoardKind, look: Look, title: string, text: string): TemplateResult =>
    html`<button
      type="button"
      class="card link board-tile"
      data-kind=${kind}
      @click=${() => void showCreate(entityManager, kind)}
    >
      <img src=${boardArt[look]} alt="" /><span class="document-content"
        ><strong>${title}</strong><span class="small muted">${text}</span></span
      >
    </button>`;
  return html`<div class="list-placeholder home-beginning">
    <h2>${i18n.getSingular('Room for your first plan')}</h2>
    <p class="muted">${i18n.getSingular('Choose a kind of board to begin with.')}</p>
    <div class="board-tiles">
      ${offer('PAPER', 'organic', i18n.getSingular('Mind Map'), i18n.getSingular('Let ideas branch out'))}
      ${offer('PROJECT', 'WORKFLOW', i18n.getSingular('Task Board'), i18n.getSingular('Plan what is to be done'))}
      ${offer('PROJECT_BOARD', 'whiteboard', i18n.getSingular('Whiteboard'), i18n.getSingular('Gather notes and images'))}
    </div>
  </div>`;
}
