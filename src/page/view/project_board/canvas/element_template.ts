import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { extensionOf } from '../../../../shared/file_names';
import { i18n } from '../../../../shared/i18n/current';
import { isRecord } from '../../../../shared/json';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { toImage } from '../../../base/emoji/convert';
import { drawHtml } from '../../../base/text/draw_html';
import { editorStateToHtml } from '../../../base/text/rich_text_html';
import { rawToEditorState } from '../../../../shared/rich_text';
import { isVote } from '../../../model/reactions';
import { TextUtils } from '../../../tvl/renderer/shape/core/text_utils';
import { drawFace } from '../../avatar/face_template';
import { drawBoardArt } from '../../board/board_art';
import { nameWith } from '../../common/tool_button';
import { drawAttachmentLink } from '../../entity/attachments/list_item';
import { drawReactions } from '../../reaction/reaction';
import { outlineOf, type StrokePoint } from '../../sketch/drawing';
import { type Item, type Kind, kindOf, ownFileOf, plainTextOf, richTextOf, takesMore } from '../elements';
import type { Canvas } from './canvas';
import { gridInShape } from './shape_text';

export const penWidth = 4;
const boardIcons: Readonly<Record<string, string>> = { paper: 'mind-map', project: 'task-board' };

/** What shows inside the node of an element. `held` is where the elements within it stand. */
export function drawElement(canvas: Canvas, item: Item, held: HTMLElement | undefined): TemplateResult {
  const [kind, marks] = [kindOf(item.attributes), drawMarks(canvas, item)];
  if (kind === 'shape') return html`${drawShape(canvas, item, marks)}${held ?? nothing}`;
  return html`${drawFront(canvas, item, kind, held ?? nothing)}${marks}`;
}

function drawFront(canvas: Canvas, item: Item, kind: Exclude<Kind, 'shape'>, held: unknown): TemplateResult {
  switch (kind) {
    case 'note':
    case 'row':
      return html`${drawWords(canvas, item)}${held}`;
    case 'section':
      return html`${drawWords(canvas, item, item.getFriendlyTypeName())}${held}`;
    case 'list':
    case 'group':
      return html`${drawWords(canvas, item, item.getFriendlyTypeName())}${held}${drawAdd(canvas, item)}`;
    case 'stroke':
      return html`${drawStroke(item.get('data'))}${held}`;
    case 'image':
      return html`${drawPicture(canvas, item)}${held}`;
    case 'file':
    case 'link':
      return html`${drawFile(item, ownFileOf(item), kind === 'link')}${held}`;
    case 'board':
      return html`${drawBoard(canvas, item)}${held}`;
  }
}

function drawWords({ editing }: Canvas, item: Item, placeholder = ''): TemplateResult {
  if (editing.item === item) return html`<div class="words">${editing.editor?.el}</div>`;
  if (!plainTextOf(item)) return html`<div class="words is-blank">${placeholder}</div>`;
  const state = rawToEditorState(richTextOf(item));
  const written = toImage(editorStateToHtml(state, TextUtils.stateToHTMLOptions()), false);
  return html`<div class="words" dir="auto">${drawHtml(written)}</div>`;
}

function drawAdd(canvas: Canvas, list: Item): unknown {
  if (!canvas.edits.may('create') || !takesMore(list)) return nothing;
  return html`<button
    type="button"
    class="add-row"
    tabindex="-1"
    aria-label=${nameWith(i18n.getSingular('Add'), plainTextOf(list))}
    @click=${() => canvas.editing.addRow(list)}
  >
    <i class="icon-plus"></i>${i18n.getSingular('Add')}
  </button>`;
}

function drawShape(canvas: Canvas, item: Item, marks: unknown): TemplateResult {
  return html`${drawOutline(item.get('boxShape'))}
    <div class="inside" style=${styleMap({ gridTemplate: gridInShape(canvas, item, marks !== nothing) })}>
      <div>${drawWords(canvas, item)}${marks}</div>
    </div>`;
}

function drawOutline(shape: string | null): TemplateResult {
  if (shape !== 'diamond') return html`<span class="outline" data-shape=${shape ?? ''}></span>`;
  return html`<svg class="outline" viewBox="0 0 2 2" preserveAspectRatio="none" aria-hidden="true">
    <path d="M1 0 2 1 1 2 0 1Z" />
  </svg>`;
}

const isStrokePoint = (value: unknown): value is StrokePoint =>
  Array.isArray(value) && value.length === 3 && value.every(Number.isFinite);

/** `data` holds the points, and the size of the box in which they were drawn. */
function drawStroke(data: unknown): unknown {
  if (!isRecord(data) || !Array.isArray(data['points'])) return nothing;
  const points = data['points'].filter(isStrokePoint);
  const outline = outlineOf({ points, colour: '', width: penWidth, hasPressure: true });
  const box = `0 0 ${Number(data['width']) || 1} ${Number(data['height']) || 1}`;
  return html`<svg viewBox=${box} preserveAspectRatio="none" aria-hidden="true">${svg`<path d=${outline} />`}</svg>`;
}

function drawPicture({ pictures }: Canvas, item: Item): TemplateResult {
  const entry = ownFileOf(item);
  const found = entry ? pictures.find(item, entry) : 'failed';
  if (!entry || typeof found === 'string') {
    return html`<div class="no-picture">
      <i class="icon-image"></i><span class="clip">${found === 'failed' ? entry?.filename : nothing}</span>
    </div>`;
  }
  return html`<img
    class=${entry.type === 'EMOJI' ? 'sticker' : 'photo'}
    src=${found.address}
    alt=${entry.filename}
    decoding="async"
    draggable="false"
    @error=${() => pictures.fail(entry)}
  />`;
}

function sizeText(bytes: number): string {
  const power = Math.min(3, Math.floor(Math.log10(bytes) / 3));
  const amount = bytes / 1000 ** power;
  return `${amount.toFixed(power > 1 && amount < 10 ? 1 : 0)} ${['B', 'KB', 'MB', 'GB'][power]}`;
}

function drawFile(item: Item, entry: AttachmentEntry | undefined, isLink: boolean): TemplateResult {
  const { filename = item.getFriendlyTypeName(), filesize, url = '' } = entry ?? {};
  const site = URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : '';
  const isAddress = isLink && site && filename.includes(site);
  const about = filesize && filesize >= 1 ? sizeText(filesize) : extensionOf(filename).toUpperCase();
  const opener = html`<i class="icon-${isLink ? 'external' : 'download'}"></i
    ><span class="screen-reader-only">${i18n.getSingular('Open')}</span>`;
  return html`<span class="badge-of-kind hue-${isLink ? 6 : 10}"><i class="icon-${isLink ? 'link' : 'file'}"></i></span>
    <div class="about">
      <strong class="clip" dir="auto">${isAddress ? site : filename}</strong>
      <small class="clip">${isLink ? url.replace(/^https?:\/\//, '') : about}</small>
    </div>
    ${entry ? drawAttachmentLink(item, entry, opener) : nothing}`;
}

function drawBoard(canvas: Canvas, item: Item): TemplateResult {
  const board = item.getReferencedEntity(canvas.entityManager);
  const icon = boardIcons[item.getType()] ?? 'whiteboard';
  // Whoever draws an export sees no other board, though the person who asked for it may.
  const [sign, missing] = canvas.entityManager.user?.isRenderer()
    ? [icon, canvas.linkedNames[item.getReferencedEntityId() ?? ''] ?? '']
    : ['lock', i18n.getSingular('Not shared with you, or deleted')];
  return html`${board ? drawBoardArt(board) : html`<div class="no-picture"><i class="icon-${sign}"></i></div>`}
    <div class="about">
      <strong class="clip" dir="auto">${board?.getName() ?? missing}</strong>
      <small><i class="icon-${icon}"></i>${item.getFriendlyTypeName()}</small>
    </div>`;
}

function drawMarks(canvas: Canvas, item: Item): unknown {
  const { entityManager, board, edits, actions } = canvas;
  const { reactions, comments, createdBy, locked } = item.attributes;
  const [users, me] = [entityManager.getCollection('USER'), entityManager.user?.id];
  const creator =
    canvas.showCreatorAvatars && !['stroke', 'section'].includes(kindOf(item.attributes)) && users.get(createdBy);
  const writers = canvas.editing.writersIn(item);
  const votes = board.isVotingEnabled() ? reactions.filter(isVote) : [];
  const hasOthers = reactions.some((reaction) => !isVote(reaction));
  if (!creator && !writers.length && !votes.length && !comments.length && !hasOthers && !locked) return nothing;
  const count = (icon: string, label: string, amount: number, run: () => void, isOwn?: boolean): unknown =>
    amount
      ? html`<button
          type="button"
          tabindex="-1"
          aria-label="${label}: ${amount}"
          aria-pressed=${isOwn ?? nothing}
          @click=${run}
        >
          <i class="icon-${icon}"></i>${amount}
        </button>`
      : nothing;
  const hasVoted = votes.some(({ addedBy }) => addedBy === me);
  const hasUpdateReactionsPermission = edits.may('update/reactions', item);
  return html`<div class="marks">
    ${creator ? html`<span title=${creator.getDisplayName()}>${drawFace(creator, { size: 22 })}</span>` : nothing}
    ${count('vote', i18n.getSingular('Votes'), votes.length, () => actions.vote(item), hasVoted)}
    ${count('comment', i18n.getSingular('Comments'), comments.length, () => actions.showComments(item))}
    ${hasOthers ? drawReactions({ entityManager, model: item, hasUpdateReactionsPermission, hideThumbsUp: true }) : nothing}
    ${locked ? html`<i class="icon-lock" role="img" aria-label=${i18n.getSingular('Locked')}></i>` : nothing}
    ${writers.map(
      (writer) =>
        html`<b class="writer clip">${i18n.getSingular('{{name}} is writing', { name: writer.getDisplayName() })}</b>`,
    )}
  </div>`;
}
