/*
 * Draws the inside of a task card as lit-html templates, from the task, its `CardState` and the
 * options of the list. `drawCard` puts the parts together, and a part without content returns
 * `nothing`, so it leaves no empty element. No handlers are attached here: checkbox, cover toggle
 * and done tools can be told apart by their classes, so a renamed class also matters to whoever
 * answers the clicks. `isDone` and `wasDone` together decide on progress bar and done tools, so
 * that neither comes or goes while a tick is unsettled.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { styleMap } from 'lit-html/directives/style-map.js';
import { i18n } from '../../../shared/i18n/current';
import { isEmojiAddress } from '../../base/emoji/catalogue';
import { highlightMatches } from '../../base/search/util';
import { clipAndEscape, clipPlain } from '../../base/text/clip';
import { drawHtml } from '../../base/text/draw_html';
import type { EntityStore } from '../../collection/entities';
import type { Task } from '../../model/task';
import { drawFace } from '../avatar/face_template';
import type { CardOptions } from './task_look';
import { drawMeta } from './task_meta';

const maxTitleLength = 85;
const maxMetaNameLength = 30;
/**
 * Further assignees become a number: five of them show two faces and +3.
 */
const mostFaces = 2;

/** What a card shows that its task does not hold. */
export interface CardState {
  /**
   * What the checkbox shows, which can be ahead of the stored status while a tick waits to be
   * written.
   */
  isDone: boolean;
  /** Before it was ticked or unticked, as long as that is not settled. */
  wasDone: boolean;
  /**
   * Without it the checkbox gets `aria-disabled` but not `disabled`, so it still takes clicks and
   * `Ticks.toggle` can say why it refuses.
   */
  canEdit: boolean;
  isCoverExpanded: boolean;
  isUploading: boolean;
}

export function drawCard(task: Task, state: CardState, options: CardOptions, store: EntityStore): TemplateResult {
  const details = options.additionalDetails?.(task);
  return html`<div class="pill-task">
      ${drawCover(task, state)}<span class="percentage-circle"
        ><button
          type="button"
          class=${state.isDone ? 'checkbox complete active' : 'checkbox complete'}
          role="checkbox"
          aria-checked=${state.isDone}
          aria-disabled=${!state.canEdit || nothing}
          aria-label=${i18n.getSingular('Complete')}
        ></button
      ></span>
      <p class="title" dir="auto">${drawName(task.getName(), options.searchText)}</p>
      ${drawPeople(task, options, store)}${drawMeta(task, state, options, store)}${drawPaths(task, options, store)}${
        details ? html`<p class="additional-details">${details}</p>` : nothing
      }${drawProgress(task, state)}
    </div>
    ${drawDoneTools(task, state)}`;
}

/** In place of a card. Its details open all the same. */
export const drawMark = (text: string): TemplateResult =>
  html`<div class="pill-task"><p class="title is-unshown">${text}</p></div>`;

function drawName(text: string, searchText: string | undefined): unknown {
  // Plain text, which lit-html escapes when it inserts it.
  if (!searchText) return clipPlain(text, maxTitleLength);
  // This way yields HTML, so the name has to be escaped before the matches are marked. In the
  // other order the added markup would be escaped too and show as text.
  return drawHtml(highlightMatches(clipAndEscape({ text, maxLength: maxTitleLength }), searchText));
}

function drawCover(task: Task, { isCoverExpanded }: CardState): unknown {
  const url = task.getCoverImageLargeUrl();
  if (!url) return nothing;
  const classes = { 'cover-image-container': true, expanded: isCoverExpanded, whole: isEmojiAddress(url) };
  return html`<div class=${classMap(classes)}>
    <img src=${url} alt="" loading="lazy" draggable="false" />
    <button
      type="button"
      class="btn btn-icon small cover-image-toggle"
      aria-expanded=${isCoverExpanded}
      title=${isCoverExpanded ? i18n.getSingular('Show less') : i18n.getSingular('Show the whole image')}
    >
      <i class=${isCoverExpanded ? 'icon-chevron-up' : 'icon-chevron-down'}></i>
    </button>
  </div>`;
}

function drawPeople(task: Task, options: CardOptions, store: EntityStore): unknown {
  const assigned = task.get('assigned');
  if (!assigned.length) return nothing;
  const { hideAssignmentUserId: hiddenId, showAssignedByAvatar } = options;
  const users = store.getCollection('USER');
  // Empties the faces only. The sender below is still looked up in `assigned`, so a list that
  // hides its own user can show who sent the task.
  const shown = hiddenId && !task.hasOtherAssignee(hiddenId) ? [] : assigned;
  // Assignees whose user is not in the collection are dropped after the cut. The third doesn't
  // move up for them, so `others` still counts those beyond the first two.
  const faces = shown.slice(0, mostFaces).flatMap(({ userId }) => users.get(userId) ?? []);
  // Below zero for a single assignee, which is why the number is drawn only above 0.
  const others = shown.length - mostFaces;
  const senderId = showAssignedByAvatar
    ? assigned.find(({ userId }) => userId === store.user?.id)?.byUserId
    : undefined;
  // Nobody is shown as the sender of a task to themselves.
  const sender = senderId === store.user?.id ? undefined : users.get(senderId);
  return html`<div class="assignment-wrapper">
    ${
      sender
        ? html`<span
            class="assigned-by-wrapper"
            role="img"
            title=${i18n.getSingular('Sent by {{userName}}', { userName: sender.getDisplayName() })}
            >${drawFace(sender, { isDecorative: true })}<i class="icon-chevron-right"></i
          ></span>`
        : nothing
    }<span class="avatar-group assigned"
      >${faces.map((user) => drawFace(user))}${
        others > 0 ? html`<span class="avatar more users-badge">+${others}</span>` : nothing
      }</span
    >
  </div>`;
}

function drawPaths(task: Task, options: CardOptions, store: EntityStore): unknown {
  const { showProjectBreadcrumb = true, showPaperBreadcrumb } = options;
  if (!showProjectBreadcrumb && !showPaperBreadcrumb) return nothing;
  return [
    drawPath('project-breadcrumb', showProjectBreadcrumb ? boardPath(task, store) : []),
    drawPath('paper-breadcrumb', showPaperBreadcrumb ? branchPath(task, store) : []),
  ];
}

function drawPath(kind: string, names: readonly string[]): unknown {
  if (!names.length) return nothing;
  // The first name has index 0 and so no slash before it. Each name stands in its own `bdi`, so
  // its writing direction can't disturb the order of the path.
  const crumb = (name: string, at: number): TemplateResult =>
    html`${at ? ' / ' : ''}<bdi>${clipPlain(name, maxMetaNameLength)}</bdi>`;
  return html`<p class=${kind}>${names.map(crumb)}</p>`;
}

function boardPath(task: Task, store: EntityStore): string[] {
  const board = store.getCollection('PROJECT').get(task.get('projectId'));
  // The inbox is not named as a board, so its tasks have no path.
  if (!board || board.isTypeInbox()) return [];
  const groups = store.getCollection('GROUP');
  const group = groups.get(task.get('groupId'));
  // The task's own group comes last, after those above it. A task in no group shows the board
  // alone.
  const above = group ? [...groups.filterByIds(groups.getParentIds(group)), group] : [];
  return [board, ...above].map((entity) => entity.getName());
}

function branchPath(task: Task, store: EntityStore): string[] {
  // Only the first linked item counts, even when the task stands on several papers.
  const branch = store.getCollection('PAPER_ITEM').filterByLinkedEntities(task.id).first();
  if (!branch) return [];
  const map = store.getCollection('PAPER').get(branch.get('paperId'));
  // If the paper is not in the collection, the words of the branch stand alone.
  return [...(map ? [map.getName()] : []), branch.getWords(store)];
}

/** A done task is quiet: its bar only fills up on the way there. */
function drawProgress(task: Task, { isDone, wasDone }: CardState): unknown {
  const stored = task.get('percentComplete');
  // No bar at 0 percent. A task that was done before the click has none either, even while its
  // untick is unsettled, so the card keeps its height.
  if (!stored || wasDone) return nothing;
  // Ticking a task at 40 percent fills the bar to 100 at once, without touching the stored value;
  // taking the tick back shows 40 again.
  const percent = isDone ? 100 : stored;
  return html`<div class="percentage-complete-container">
    <span class="progress"><i style=${styleMap({ '--value': `${percent}%` })}></i></span
    ><span class="percentage-complete-label numbers">${percent}%</span>
  </div>`;
}

function drawDoneTools(task: Task, { isDone, wasDone, canEdit }: CardState): unknown {
  // A task that was just ticked is done but was not done before, so its tools wait until the tick
  // is settled. After an untick they go at once.
  if (!isDone || !wasDone || !canEdit) return nothing;
  const tool = (name: string, icon: string, title: string): TemplateResult =>
    html`<button type="button" class="btn btn-quiet btn-icon small ${name}" title=${title}>
      <i class="icon-${icon}"></i>
    </button>`;
  return html`<div class="done-tools">
    ${tool('uncomplete-button', 'undo', i18n.getSingular('Uncomplete'))}${
      task.isArchived() ? nothing : tool('archive-button', 'archive', i18n.getSingular('Archive'))
    }
  </div>`;
}
