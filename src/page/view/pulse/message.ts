/*
 * Lays out one message of the pulse, with a face or a small mark beside its body. The caller's
 * look decides about the author and the link to the comments, while the parts object supplies
 * text, files, reactions and tools. The same layout serves pulses and comments; a comment merely
 * gets a smaller face.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { getFormattedDateShort } from '../../base/date/util';
import type { EntityStore } from '../../collection/entities';
import type { DiscussionMessage } from '../../model/discussion_message';
import type { MessageParts } from '../chat/messages/message_parts';
import { drawPulseFace, drawUserBlock } from './user_block';
import { openPulse } from './util';

/**
 * The two switches are independent of each other, and the caller has to set both.
 */
export interface PulseLook {
  /** Off where all pulses are of one person. */
  showsAuthor: boolean;
  /** Off where its comments stand below it. */
  leadsToComments: boolean;
}

/** A pulse, or a comment on one. */
export function drawPulseMessage(
  store: EntityStore,
  parts: MessageParts,
  message: DiscussionMessage,
  look: PulseLook,
): TemplateResult {
  const author = parts.findAuthor(message);
  const isComment = message.isReply();
  const createdAt = message.getCreatedAt();
  const time = html`<time class="small muted" datetime=${createdAt}>${getFormattedDateShort(createdAt)}</time>`;
  // A message may consist of files alone and then gets no text part. While it is being edited the
  // part is drawn regardless, so that there is a place to write.
  const hasText = message.get('text') !== '' || parts.editedId === message.id;
  // The mark also stands in for an author who can't be found; the block beside it then says
  // "Unknown".
  return html`${look.showsAuthor && author ? drawPulseFace(author, isComment ? 28 : 44) : html`<i class="pulse-bud"></i>`}
    <article class="pulse-body">
      ${look.showsAuthor ? drawUserBlock(store, author, time) : time}
      ${hasText ? parts.drawText(message) : nothing}${parts.drawFiles(message)}
      <footer>
        ${parts.drawReactions(message)}${look.leadsToComments ? drawComments(message) : nothing}${parts.drawTools(message)}
      </footer>
    </article>`;
}

function drawComments(message: DiscussionMessage): TemplateResult {
  // A count of 0 gives the bare word "Comment", 1 gives "1 Comment" and 3 gives "3 Comments".
  const count = message.getReplyCount();
  return html`<button
    type="button"
    class="btn btn-quiet small btn-discuss"
    @click=${() => openPulse({ discussionMessageId: message.id })}
  >
    <i class="icon-comment"></i
    >${count > 0 ? i18n.getPlural('1 Comment', '{{count}} Comments', { count }) : i18n.getSingular('Comment')}
  </button>`;
}
