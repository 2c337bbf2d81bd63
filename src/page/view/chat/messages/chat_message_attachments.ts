/*
 * Draws the files of a message from two sources: the message holds only ids, and the discussion
 * holds the entries. Ids without an entry are counted as deleted and reported in a line of their
 * own. Whether the list is folded is kept in storage per message, so a toggle writes there and
 * then asks for a redraw, which reads it back.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { styleMap } from 'lit-html/directives/style-map.js';
import { hasImageExtension } from '../../../../shared/file_names';
import { i18n } from '../../../../shared/i18n/current';
import type { AttachmentEntry } from '../../../../shared/protocol/fields/entries';
import type { Discussion } from '../../../model/discussion';
import type { DiscussionMessage } from '../../../model/discussion_message';
import type { ShellEntityManager } from '../../app/contracts';
import { drawAttachmentLink, drawThumbnail } from '../../entity/attachments/list_item';
import type { Thumbnails } from '../../entity/attachments/thumbnails';
import { badgeOf } from '../../input/pending_rows';

export interface MessageFilesOptions {
  entityManager: Pick<ShellEntityManager, 'getStorage'>;
  discussion: Discussion;
  message: DiscussionMessage;
  thumbnails: Thumbnails;
  isDraggable: boolean;
  /**
   * Has to draw this message again: the toggle changes only the stored value, not the page.
   */
  redraw: () => void;
}

/** The room of a single picture is kept from the start, so that nothing moves when it has loaded. */
export function fitPicture({
  mediumWidth: width,
  mediumHeight: height,
}: AttachmentEntry): { width: number; height: number } | undefined {
  // A missing or zero size gives no room at all, which also keeps zero out of the divisions below.
  if (!width || !height) return undefined;
  // Fits into 300 by 400 and never enlarges: 1200 by 800 gives min(1, 0.5, 0.25), so 300 by 200,
  // while 100 by 50 stays as it is.
  const scale = Math.min(1, 400 / height, 300 / width);
  return { width: width * scale, height: height * scale };
}

/**
 * The result has the order of the discussion's attachments, not that of the ids, and leaves out
 * ids that have no entry.
 */
export function filesOfMessage(discussion: Discussion, message: DiscussionMessage): AttachmentEntry[] {
  const ids = message.get('data').attachmentIds;
  return ids?.length ? discussion.get('attachments').filter(({ _id }) => ids.includes(_id)) : [];
}

/** The files that came with a message: one picture large, anything else as tiles. They can be folded away for good. */
export function drawMessageAttachments(options: MessageFilesOptions): unknown {
  const { entityManager, discussion, message, redraw } = options;
  const count = message.get('data').attachmentIds?.length;
  if (!count) return nothing;
  const files = filesOfMessage(discussion, message);
  // With three ids and two entries found this is 1. When none is found, only the line about
  // deleted files is drawn, without a toggle.
  const deleted = count - files.length;
  const key = `hide-discussion-message-attachments-${message.id}`;
  // Anything but the stored string 'true' counts as open, so a message nobody has folded shows its
  // files.
  const isHidden = entityManager.getStorage().get(key) === 'true';
  const toggle = (): void => {
    entityManager.getStorage().set(key, String(!isHidden));
    redraw();
  };
  // Judged by the files that are left: a picture whose only neighbour was deleted is drawn large.
  const isLarge = files.length === 1 && files.every((file) => file.mediumUrl && hasImageExtension(file.filename));
  const list = html`<button type="button" class="attachments-toggle" aria-expanded=${!isHidden} @click=${toggle}>
      ${i18n.getPlural('1 attachment', '{{count}} attachments', { count })}<i class="icon-chevron-down"></i>
    </button>
    <div class="message-files ${isLarge ? '' : 'grid'}" ?hidden=${isHidden}>
      ${isHidden ? nothing : files.map((file) => drawFile(options, file, isLarge))}
    </div>`;
  return html`<div class="attachments-wrapper">
    ${files.length ? list : nothing}
    ${deleted ? html`<p class="deleted-attachments">${i18n.getPlural('1 attachment has been deleted', '{{count}} attachments have been deleted', { count: deleted })}</p>` : nothing}
  </div>`;
}

function drawFile(
  { discussion, thumbnails, isDraggable }: MessageFilesOptions,
  file: AttachmentEntry,
  isLarge: boolean,
): TemplateResult {
  // Undefined for tiles and for pictures of unknown size; styleMap then leaves out both the width
  // and the aspect ratio.
  const size = isLarge ? fitPicture(file) : undefined;
  const content = html`<span class="ext" style=${styleMap({ aspectRatio: size && `${size.width} / ${size.height}` })}
      >${badgeOf(file)}${drawThumbnail(thumbnails.get(file._id, isLarge))}</span
    ><bdi class="clip" title=${file.filename}>${file.filename}</bdi>`;
  return html`<div
    class="message-file ${isDraggable ? 'attachment-draggable' : ''}"
    style=${styleMap({ width: size && `${size.width}px` })}
    data-id=${file._id}
    data-size=${isLarge ? 'medium' : 'thumbnail'}
    data-attachment=${JSON.stringify(file)}
    data-source-entity=${JSON.stringify({ id: discussion.id, type: 'DISCUSSION' })}
  >
    ${drawAttachmentLink(discussion, file, content)}
  </div>`;
}
