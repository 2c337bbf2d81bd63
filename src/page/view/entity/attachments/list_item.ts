/*
 * Draws one attachment as a row with its badge or picture, byline, cover controls and delete
 * button. `drawAttachment` builds it from the options, and the view class renders the same row but
 * turns deletion into an event. Where a click leads depends on the entry: a citation raises an
 * edit event, a link or a cloud file in a chat opens its address, and a stored file gets a link
 * marked with class and data. Deleting and changing the cover are left to the caller's callbacks;
 * only the switch that hides the name acts on the model here.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { keyed } from 'lit-html/directives/keyed.js';
import { escapeHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import { isRecord } from '../../../../shared/json';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import { getFormattedDateShort } from '../../../base/date/util';
import { Events } from '../../../base/halvoran/events';
import { View } from '../../../base/halvoran/view';
import { highlightMatches } from '../../../base/search/util';
import { drawHtml } from '../../../base/text/draw_html';
import { isOpenableAddress } from '../../../base/text/web_address';
import type { EntityStore } from '../../../collection/entities';
import { type MenuEntry, openMenu } from '../../../kit/menu';
import { isLinkAttachment } from '../../../model/attachments';
import { PaperItem } from '../../../model/paper_item';
import { Task } from '../../../model/task';
import { mayChangeFiles } from '../../attachment/rights';
import { drawTool } from '../../common/tool_button';
import { badgeOf } from '../../input/pending_rows';
import { type Holder, kindOf } from '../item';

export interface AttachmentRowOptions {
  entityManager: EntityStore;
  /** None for an entry that is not stored yet. */
  model?: Holder | undefined;
  attachment: AttachmentEntry;
  thumbnailUrl?: string | undefined;
  /**
   * On unless false is given. When off, the content sits in a plain span, and a citation cannot be
   * opened for editing from the row either.
   */
  showLink?: boolean;
  showUploaderAndDate?: boolean;
  /** Stands in place of the usual line about those two. */
  byline?: TemplateResult;
  searchText?: string | undefined;
  /** Offers what makes it the cover. */
  canEdit?: boolean;
  /** When not given, whoever added it can. */
  canDelete?: boolean | undefined;
  /** A file of a chat can be dragged onto another entity, within a host of `makeAttachmentsDraggable`. */
  isDraggable?: boolean | undefined;
  onDelete?: () => void;
  setCoverImage?: (attachmentId: string) => void;
  removeCoverImage?: (attachmentId: string) => void;
}

/**
 * Keyed by what `kindOf` gives; the value begins the class of the link, so PAPER_ITEM gives
 * `paper-item-attachment-download-link`.
 */
const downloads = {
  TASK: 'task',
  PAPER_ITEM: 'paper-item',
  PROJECT_BOARD_ITEM: 'project-board-item',
  DISCUSSION: 'discussion',
} as const;

/**
 * A link around some content that opens an attachment outside. A file is asked for at the service by the link's class and data; a
 * typed address that is not one of the web leads nowhere.
 */
export function drawAttachmentLink(
  model: Holder | undefined,
  entry: AttachmentEntry,
  content: unknown,
): TemplateResult {
  // A Dropbox or Google Drive entry counts as lying elsewhere only in a discussion; on a task the
  // same type takes the download link below.
  const isInCloud = model && kindOf(model) === 'DISCUSSION' && ['DROPBOX', 'GOOGLE_DRIVE'].includes(entry.type);
  const isElsewhere = isLinkAttachment(entry) || isInCloud;
  // A file without a model has no entity to be downloaded from, so it ends here too and becomes a
  // plain span. A link needs no model, which is why it can be opened before it is stored.
  if (!model || isElsewhere) {
    if (!isElsewhere || !isOpenableAddress(entry.url)) return html`<span class="attachment-link">${content}</span>`;
    return html`<a
      class="attachment-link"
      href=${entry.url}
      target="_blank"
      rel="nofollow noreferrer noopener"
      draggable="false"
      >${content}</a
    >`;
  }
  const kind = kindOf(model);
  // `nothing` makes lit leave an attribute out, so of the four entity ids below just the one for
  // the model's own kind is written.
  const idOn = (own: typeof kind): unknown => (kind === own ? model.id : nothing);
  // The anchor has no href, so `role` and `tabindex` are what present it as a link and let the
  // keyboard reach it.
  return html`<a
    class="attachment-link ${downloads[kind]}-attachment-download-link"
    role="link"
    tabindex="0"
    target="_blank"
    draggable="false"
    data-id=${entry._id}
    data-task-id=${idOn('TASK')}
    data-paper-item-id=${idOn('PAPER_ITEM')}
    data-project-board-item-id=${idOn('PROJECT_BOARD_ITEM')}
    data-discussion-id=${idOn('DISCUSSION')}
    >${content}</a
  >`;
}

/** The formatted reference of a citation on a branch; nothing for any other attachment. */
function citationOf({ model, attachment }: AttachmentRowOptions): string | undefined {
  const { data, filename } = attachment;
  // `data` has no fixed shape, so each level is checked before it is read; a failed check here or
  // on `references` means the row is drawn as an ordinary attachment.
  if (!(model instanceof PaperItem) || !model.isCitationAttachment(attachment) || !isRecord(data)) return undefined;
  const { references, type } = data;
  if (!isRecord(references) || typeof type !== 'string') return undefined;
  // `type` names the reference to show: the text is `references[type].full`. If that is not a
  // string the file name stands in, and the row still counts as a citation unless that name is
  // empty.
  const reference = references[type];
  return isRecord(reference) && typeof reference['full'] === 'string' ? reference['full'] : filename;
}

function drawByline({ entityManager, attachment: { addedBy, addedAt } }: AttachmentRowOptions): TemplateResult {
  // `||` and not `??`, so that an empty first name becomes "Unknown" just as an absent user does.
  const userName =
    addedBy === entityManager.user?.id
      ? i18n.getSingular('You')
      : entityManager.getCollection('USER').get(addedBy)?.getFirstName() || i18n.getSingular('Unknown');
  const line = i18n.getSingular('By {{userName}}, {{date}}', { userName, date: getFormattedDateShort(addedAt) });
  return html`<span class="attachment-byline clip" title=${line}>${line}</span>`;
}

/** It lies over the extension, which shows until the picture has come, and when it never does. */
export const drawThumbnail = (url: string | null | undefined): unknown =>
  url
    ? keyed(
        url,
        html`<img
          src=${url}
          alt=""
          draggable="false"
          @load=${({ target }: Event) => target instanceof Element && target.classList.add('loaded')}
        />`,
      )
    : nothing;

function coverEntries(options: AttachmentRowOptions, model: Task | PaperItem): MenuEntry[] {
  const { entityManager, attachment, removeCoverImage } = options;
  // Read when the menu opens, so label, icon and the value that `toggleName` writes all rest on
  // the same state.
  const isHidden = model.isNameHidden();
  const [show, hide] =
    model instanceof Task
      ? [i18n.getSingular('Show task name on circles'), i18n.getSingular('Hide task name on circles')]
      : [i18n.getSingular('Show text on branches'), i18n.getSingular('Hide text on branches')];
  const toggleName = (): void => {
    // `canEdit` only decides whether the cover action is drawn; the right itself is asked when the
    // entry is chosen.
    if (!mayChangeFiles(entityManager, model, 'coverImage', true)) return;
    if (model instanceof Task) model.updateHideTaskName(entityManager, !isHidden);
    else model.updateHideText(entityManager, !isHidden);
  };
  const open = (): unknown => window.open(model.getCoverImageLargeUrl(), '_blank', 'noopener');
  return [
    { icon: 'delete', label: i18n.getSingular('Remove Cover Image'), run: () => removeCoverImage?.(attachment._id) },
    { icon: 'external', label: i18n.getSingular('Show Cover Image'), run: open },
    { icon: isHidden ? 'show' : 'hide', label: isHidden ? show : hide, run: toggleName },
  ];
}

function drawCoverAction(options: AttachmentRowOptions): unknown {
  const { model, attachment, canEdit = true, setCoverImage } = options;
  // `canEdit` is true by default, so a caller must pass false to hide this. The class checks also
  // narrow the model to the two kinds that `coverEntries` accepts.
  if (!canEdit || !(model instanceof Task || model instanceof PaperItem) || !model.isImageAttachment(attachment))
    return nothing;
  if (model.attachmentIsCoverImage(attachment)) {
    // The entries are built at the click and not with the row, so they show the model as it is
    // then.
    const openCoverMenu = (button: Element): unknown =>
      openMenu(button, coverEntries(options, model), { placement: 'bottom-end' });
    return drawTool('image', i18n.getSingular('Cover image'), openCoverMenu, {
      className: 'small active edit-cover-image',
    });
  }
  return html`<button
    type="button"
    class="btn btn-quiet small set-cover-image"
    @click=${() => setCoverImage?.(attachment._id)}
  >
    ${i18n.getSingular('Make Cover')}
  </button>`;
}

/** One file or link as a row: its picture or extension, its name, who added it, and what can be done with it. */
export function drawAttachment(options: AttachmentRowOptions): TemplateResult {
  const {
    entityManager,
    model,
    attachment,
    searchText,
    showLink = true,
    showUploaderAndDate = true,
    onDelete,
  } = options;
  // An explicit undefined gets this default as well, while false hides the button even from
  // whoever added the file.
  const { canDelete = attachment.addedBy === entityManager.user?.id } = options;
  const citation = citationOf(options);
  const name = citation ?? attachment.filename;
  // During a search the name goes in as markup to carry its highlights, so it is escaped first;
  // otherwise lit inserts it as text. `showUploaderAndDate` set to false drops a given byline too.
  const content = html`<span class="file-badge attachment-thumb"
      >${citation ? html`<i class="icon-book"></i>` : badgeOf(attachment)}${drawThumbnail(options.thumbnailUrl)}</span
    ><span class="attachment-details"
      ><bdi class="attachment-name clip" title=${name}
        >${searchText ? drawHtml(highlightMatches(escapeHtml(name), searchText)) : name}</bdi
      >${showUploaderAndDate ? (options.byline ?? drawByline(options)) : nothing}</span
    >`;
  const editCitation = (): unknown => Events.trigger('paper:handleEditCitationButtonClick', attachment._id);
  const drawLink = (): TemplateResult =>
    citation
      ? html`<button type="button" class="attachment-link" @click=${editCitation}>${content}</button>`
      : drawAttachmentLink(model, attachment, content);
  // Rows of a discussion carry the entry and its source as JSON whether or not they can be
  // dragged; on other rows lit leaves both attributes out.
  const chat = model && kindOf(model) === 'DISCUSSION' ? model : undefined;
  const isDraggable = Boolean(chat && options.isDraggable);
  return html`<div
    class=${classMap({ 'attachments-list-item': true, 'has-link': showLink, 'attachment-draggable': isDraggable })}
    data-id=${attachment._id}
    data-attachment=${chat ? JSON.stringify(attachment) : nothing}
    data-source-entity=${chat ? JSON.stringify({ id: chat.id, type: 'DISCUSSION' }) : nothing}
  >
    ${showLink ? drawLink() : html`<span class="attachment-link">${content}</span>`}${drawCoverAction(options)}
    ${canDelete ? drawTool('delete', i18n.getSingular('Delete'), () => onDelete?.(), { className: 'small delete-attachment' }) : nothing}
  </div>`;
}

/** A row as a view of its own; lists draw theirs by `drawAttachment`. */
export class AttachmentsListItem extends View<{ 'event:deleteAttachment': [] }> {
  constructor(private readonly options: Omit<AttachmentRowOptions, 'onDelete'>) {
    super();
  }

  protected override template(): TemplateResult {
    // `onDelete` comes after the spread, so the event is what a click on delete leads to.
    return drawAttachment({ ...this.options, onDelete: () => this.trigger('event:deleteAttachment') });
  }
}
