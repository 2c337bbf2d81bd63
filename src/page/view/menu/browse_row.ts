/*
 * Draws one board as a row of a browse dialog, from its arguments alone and without keeping any
 * state. drawBrowseRow builds the frame and leaves the line about the last change, the marks
 * beside the name and the task counts to helpers. The counts arrive later than the board, so a row
 * must also make sense without them: marks and badges are then left out, and the place of the
 * statistics is shown as busy.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../../base/conf';
import { getFormattedDateShort } from '../../base/date/util';
import { singularMarkup } from '../../base/i18n/markup';
import type { EntityStore } from '../../collection/entities';
import { Project } from '../../model/project';
import type { User } from '../../model/user';
import { drawFace } from '../avatar/face_template';
import { membersOf } from '../board/kinds';
import { drawKind, drawMembers } from '../folder/list/board_look';
import { nameOfEditor } from '../folder/list/time_line';
import type { BrowsedBoard, ListKind } from './browse_kinds';
import type { RowStats } from './browse_stats';
import { nameInRow } from '../../base/text/clip';

export interface RowOptions {
  type: ListKind;
  isSortable: boolean;
  /**
   * Undefined as long as no answer for this board is known. A failed request is something else and
   * is told by hasFailed.
   */
  stats: RowStats | undefined;
}

const mostFaces = 30;
/**
 * In characters, and only for the name of the editor; the board's own name is shortened by
 * nameInRow.
 */
const longestName = 60;

/** A mind map or task board in a browse dialog. */
export function drawBrowseRow(
  entityManager: EntityStore,
  board: BrowsedBoard,
  { type, isSortable, stats }: RowOptions,
): TemplateResult {
  // The class, not the list, decides the kind. The check also narrows the type, which drawMeta
  // needs for its Project.
  const isProject = board instanceof Project;
  const name = board.getName();
  // Only the desktop environment shows the mark, and only for a board that is loaded. Task boards
  // in the template list never get it, while mind maps there can.
  const isOffline = board.loaded && conf.runEnv === 'desktop' && !(isProject && type === 'templates');
  const drawMember = (user: User): TemplateResult => {
    // Tasks assigned to this member, looked up by user id. A missing count and a count of 0 both
    // draw the face without a badge.
    const count = type === 'active' ? stats?.counts.ASSIGNED?.[user.id] : undefined;
    return html`<span class="member"
      >${drawFace(user)}${count ? html`<span class="badge calm">${count}</span>` : nothing}</span
    >`;
  };
  const details = html`<div class="browse-details">
    ${drawMembers(membersOf(entityManager, board), mostFaces, drawMember)}${isProject ? drawStats(stats) : nothing}
  </div>`;
  return html`${isSortable ? html`<i class="icon-grip drag-handle" title=${i18n.getSingular('Drag to reorder')}></i>` : nothing}
    ${drawKind(board)}
    <div class="browse-main">
      <div class="browse-title">
        <a class="name clip" dir="auto" role="link" tabindex="0" title=${name}>${nameInRow(name)}</a>
        ${isProject && type === 'active' ? drawMeta(entityManager, board, stats) : nothing}
      </div>
      <p class="small muted">
        <span class="last-updated clip">${drawLastUpdated(entityManager, board, type)}</span>
        ${isOffline ? html`<span class="mark"><i class="icon-sync-ok"></i>${i18n.getSingular('Available offline.')}</span>` : nothing}
      </p>
      ${type === 'templates' ? nothing : details}
    </div>
    <button type="button" class="btn btn-quiet btn-icon small settings-button" title=${settingsTitle(board)}>
      <i class="icon-settings"></i>
    </button>`;
}

/**
 * A task board counts as a template by its own type, whichever list it stands in. Mind maps have a
 * single title.
 */
function settingsTitle(board: BrowsedBoard): string {
  if (!(board instanceof Project)) return i18n.getSingular('Mind Map settings');
  return board.get('type') === 'TEMPLATE'
    ? i18n.getSingular('Template settings')
    : i18n.getSingular('Task Board settings');
}

function drawLastUpdated(entityManager: EntityStore, { attributes }: BrowsedBoard, type: ListKind): unknown {
  // Archived boards tell who archived them and when; the pair replaces that of the last update.
  const [userId, time] =
    type === 'archived'
      ? [attributes.archivedBy, attributes.archivedAt]
      : [attributes.lastUpdatedBy, attributes.lastUpdatedAt];
  // Without a time there is no sentence to complete, so the line stays empty, as it does for
  // templates.
  if (!time || type === 'templates') return nothing;
  const name = nameOfEditor(entityManager, userId);
  // A name of 60 characters stays whole; one of 61 keeps its first 60, loses spaces at the cut and
  // gets an ellipsis. The bdi element keeps a name written right to left from disturbing the order
  // of the sentence around it.
  const by = html`<bdi>${name.length > longestName ? `${name.slice(0, longestName).trim()}…` : name}</bdi>`;
  const at = getFormattedDateShort(time);
  return type === 'archived'
    ? singularMarkup('Archived by {{archivedBy}} on {{archivedAt}}', { archivedBy: by, archivedAt: at })
    : singularMarkup('Last Updated by {{updatedBy}} on {{updatedAt}}', { updatedBy: by, updatedAt: at });
}

/**
 * Shared with the menu of recent task boards. The icon has no text of its own, so the role and
 * label give it one for screen readers.
 */
export const drawUnreadMark = (): TemplateResult => {
  const text = i18n.getSingular('There are unread messages in the Task Board discussion');
  return html`<i class="icon-comment unread" role="img" aria-label=${text} title=${text}></i>`;
};

function drawMeta(entityManager: EntityStore, board: Project, stats: RowStats | undefined): TemplateResult {
  // Defaults of 0 cover both missing statistics and a missing single count, so no mark appears
  // before the first answer.
  const { IMPORTANT = 0, URGENT = 0, OVERDUE = 0 } = stats?.counts ?? {};
  // Draws nothing for 0. The text is the bare number unless the caller passes words, as for
  // overdue tasks: 2 important tasks show as 2, 2 overdue ones as "2 overdue".
  const mark = (count: number, icon: string, title: string, text = String(count)): unknown =>
    count > 0
      ? html`<span class="mark small ${icon}" role="img" aria-label=${title} title=${title}
          ><i class="icon-${icon}"></i>${text}</span
        >`
      : nothing;
  return html`${board.hasUnreadDiscussion(entityManager) ? drawUnreadMark() : nothing}
  ${mark(IMPORTANT, 'important', i18n.getSingular('{{count}} important tasks', { count: IMPORTANT }))}
  ${mark(URGENT, 'urgent', i18n.getSingular('{{count}} urgent tasks', { count: URGENT }))}
  ${mark(OVERDUE, 'due', i18n.getSingular('{{count}} overdue tasks', { count: OVERDUE }), i18n.getSingular('{{count}} overdue', { count: OVERDUE }))}`;
}

function drawStats(stats: RowStats | undefined): TemplateResult {
  const bar = (hue: string, text: string): TemplateResult =>
    html`<span class="clip ${hue}" title=${text}>${text}</span>`;
  // No answer yet: an empty bar marked as busy holds the place.
  if (!stats) return html`<div class="project-stats" aria-busy="true"><span></span></div>`;
  // Tested before the counts are read, because a failed request can still carry the counts of an
  // earlier answer, and those are not shown then.
  if (stats.hasFailed)
    return html`<div class="project-stats">${bar('', i18n.getSingular('Unable to load Task Board statistics'))}</div>`;
  // A state without tasks is shown with 0 here, unlike the marks beside the name, which vanish at
  // 0.
  const { NOT_STARTED = 0, ON_HOLD = 0, IN_PROGRESS = 0, COMPLETED = 0 } = stats.counts;
  return html`<div class="project-stats">
    ${bar('hue-11', i18n.getSingular('{{count}} Not Started', { count: NOT_STARTED }))}
    ${bar('hue-1', i18n.getSingular('{{count}} On Hold', { count: ON_HOLD }))}
    ${bar('hue-9', i18n.getSingular('{{count}} In Progress', { count: IN_PROGRESS }))}
    ${bar('hue-5', i18n.getSingular('{{count}} Complete', { count: COMPLETED }))}
  </div>`;
}
