/*
 * Lays out one message of a list from parts that a shared MessageParts draws. A notice is only its
 * text and files; anything else also gets a face, a name, a time, reactions and, while active,
 * tools. The look carries what depends on the place in the list and on a search, so these
 * functions keep no state, and a click on a context button goes back through the look to the list.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../../shared/i18n/current';
import { createMomentFast, getFormattedDateShort } from '../../../base/date/util';
import type { DiscussionMessage } from '../../../model/discussion_message';
import { drawFace } from '../../avatar/face_template';
import type { MessageParts } from './message_parts';

/**
 * Decides the place as well: 'lt' is drawn above the message, 'initial' and 'gt' below it.
 */
export type ContextControl = 'initial' | 'lt' | 'gt';

export interface MessageLook {
  /** It follows a message of the same person on the same day: it shows no face and no name. */
  isGrouped: boolean;
  /** The pointer or the focus is on it: only then it has tools. */
  isActive: boolean;
  /**
   * Marks hits in what people said; the text of a notice is drawn without it.
   */
  search: string;
  /** The ways in which more around a search hit can be shown from here. */
  controls: readonly ContextControl[];
  extend: (control: ContextControl) => void;
}

export function drawChatMessage(parts: MessageParts, message: DiscussionMessage, look: MessageLook): TemplateResult {
  const control = (name: ContextControl, label: string): unknown =>
    look.controls.includes(name)
      ? html`<button
          type="button"
          class="link extend-search"
          data-extend-direction=${name}
          @click=${() => look.extend(name)}
        >
          ${label}
        </button>`
      : nothing;
  // A notice takes nothing from the look but the context buttons around it.
  return html`${control('lt', i18n.getSingular('Show earlier messages'))}
  ${message.isTypeNotice() ? html`${parts.drawText(message)}${parts.drawFiles(message)}` : drawSaid(parts, message, look)}
  ${control('initial', i18n.getSingular('Show in context'))}${control('gt', i18n.getSingular('Show later messages'))}`;
}

function drawSaid(
  parts: MessageParts,
  message: DiscussionMessage,
  { isGrouped, isActive, search }: MessageLook,
): TemplateResult {
  // May be undefined when the user is not in the collection: then an icon stands for the face and
  // the name stays empty.
  const author = parts.findAuthor(message);
  const createdAt = message.getCreatedAt();
  const face = author
    ? drawFace(author, { size: 32, isDecorative: true })
    : html`<span class="avatar"><i class="icon-user"></i></span>`;
  return html`<div class="discussion-message">
    <span class="avatar-block">${isGrouped ? nothing : face}</span>
    <div class="said">
      <p class="by">
        <bdi title=${author?.getDisplayName() ?? nothing}>${author?.getFirstName()}</bdi>
        <time datetime=${createdAt} title=${getFormattedDateShort(createdAt)}
          >${i18n.formatDate(createMomentFast(createdAt), 'HH:mm')}</time
        >
      </p>
      ${parts.drawText(message, search)}${parts.drawFiles(message)}${parts.drawReactions(message)}
    </div>
    ${isActive ? html`<div class="beside-message">${parts.drawTools(message)}</div>` : nothing}
  </div>`;
}
