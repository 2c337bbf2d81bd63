/*
 * Draws one chat as a row: face, name, last message, time, task counters and unread mark. The list
 * supplies what depends on its own state as a RowLook; the rest is read from the store at each
 * draw. Message previews come from a shared MessageTexts, which makePreviews sets up to reduce
 * markup to plain text with emoji images and to ask for a redraw. Text that has to be inserted as
 * markup is escaped on the way.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { classMap } from 'lit-html/directives/class-map.js';
import { addDays } from '../../../../shared/days';
import { escapeHtml, textOfHtml } from '../../../../shared/html_text';
import { i18n } from '../../../../shared/i18n/current';
import { localDayOf, today } from '../../../base/date/today';
import { createMomentFast } from '../../../base/date/util';
import { toImage } from '../../../base/emoji/convert';
import type { View } from '../../../base/halvoran/view';
import { highlightMatches } from '../../../base/search/util';
import { clipPlain } from '../../../base/text/clip';
import { drawHtml } from '../../../base/text/draw_html';
import { getHTMLFromHalvoranXML } from '../../../base/text/entity_html';
import type { EntityStore } from '../../../collection/entities';
import type { Discussion } from '../../../model/discussion';
import type { DiscussionMessage } from '../../../model/discussion_message';
import type { ShellEntityManager } from '../../app/contracts';
import { drawChatFace } from '../chat_face_template';
import { MessageTexts } from '../messages/message_text';
import type { TaskCounts } from './list_rules';

/**
 * What the list knows about a row and the chat itself does not. Without counts the row simply has
 * no counters.
 */
export interface RowLook {
  isSelected: boolean;
  isTabStop: boolean;
  searchText: string;
  counts: TaskCounts | undefined;
  texts: MessageTexts;
}

/** A preview is text with emoji: the whole row is one button, which can hold no links. */
export const makePreviews = (host: View, store: ShellEntityManager, redraw: () => void): MessageTexts =>
  new MessageTexts(
    host,
    store,
    (markup, _message, done) =>
      getHTMLFromHalvoranXML(markup, store, (shown) => done(toImage(escapeHtml(textOfHtml(shown)), false))),
    redraw,
  );

/**
 * The older the message, the coarser the time. If today is 2024-05-20, a message of that day shows
 * its hour, one of 14 May its weekday, one of 13 May day and month, and one of 2023 the year too.
 * A weekday is thus never that of a full week ago, which would read like today's. Days compare as
 * text, year first.
 */
function formatTime(time: string): string {
  const [day, now] = [localDayOf(time), today()];
  const pattern =
    day >= now
      ? 'HH:mm'
      : day > addDays(now, -7)
        ? 'ddd'
        : day.slice(0, 4) === now.slice(0, 4)
          ? 'D MMM'
          : 'D MMM YYYY';
  return i18n.formatDate(createMomentFast(time), pattern);
}

/**
 * Highlighting yields markup, so the text is escaped first. Without a search the plain string is
 * returned and lit escapes it.
 */
const highlighted = (text: string, searchText: string): unknown =>
  searchText ? drawHtml(highlightMatches(escapeHtml(text), searchText)) : text;

function drawDetails(
  store: EntityStore,
  chat: Discussion,
  message: DiscussionMessage | undefined,
  look: RowLook,
): unknown {
  // With no message yet, a chat with one person shows their email instead, with matches of the
  // search marked; other chats leave the line empty.
  if (!message)
    return chat.isOneToOneDiscussion()
      ? highlighted(chat.getOtherMember(store)?.get('email') ?? '', look.searchText)
      : nothing;
  // Messages not written by a user have no author, and so get no name in front.
  const author = message.isTypeUser() ? store.getCollection('USER').get(message.get('createdBy')) : undefined;
  // The user's own messages begin with "You" everywhere. Others are named only in chats of several
  // people, since with one person the row already says who it is.
  const name = author === store.user ? i18n.getSingular('You') : !chat.isOneToOneDiscussion() && author?.getFirstName();
  return html`${name ? html`<bdi>${name}</bdi>: ` : nothing}${drawHtml(look.texts.get(message))}`;
}

function drawCounters({ sent, received }: TaskCounts): TemplateResult {
  // A count of 0 draws nothing, so a person with tasks in one direction has a single icon.
  const counter = (icon: string, count: number, title: string): unknown =>
    count
      ? html`<span class="task-counter" role="img" title=${title} aria-label=${title}
          ><i class="icon-${icon}"></i>${count}</span
        >`
      : nothing;
  return html`${counter('sent', sent, i18n.getPlural("You've assigned 1 task", "You've assigned {{count}} tasks", { count: sent }))}
  ${counter('inbox', received, i18n.getPlural("You've been assigned 1 task", "You've been assigned {{count}} tasks", { count: received }))}`;
}

export function drawDiscussionsListItem(store: EntityStore, chat: Discussion, look: RowLook): TemplateResult {
  const { name } = chat.getDiscussionName(store);
  const message = chat.getLastDiscussionMessage(store);
  const other = chat.isOneToOneDiscussion() ? chat.getOtherMember(store) : undefined;
  // The tooltip for the clipped second line: the start of the message, up to 300 characters, or
  // the email if there is no message. For a message not from a user this is false, and the title
  // attribute is then left out altogether.
  const whole = message ? message.isTypeUser() && clipPlain(message.getCleanText(store), 300) : other?.get('email');
  const isUnread = chat.hasUnreadMessages(store);
  // The whole row is one button directly inside its list item, which the list counts on when it
  // looks up a row or moves focus. Rows that are no tab stop get -1 and are reached with the arrow
  // keys.
  return html`<button
    type="button"
    class=${classMap({ row: true, 'discussions-list-item': true, selected: look.isSelected, 'unseen-updates': isUnread })}
    title=${name}
    data-placement="right"
    aria-current=${look.isSelected}
    tabindex=${look.isTabStop ? 0 : -1}
  >
    ${drawChatFace(store, chat, { showPresence: true })}
    <span class="main">
      <strong
        ><bdi class="clip">${highlighted(name, look.searchText)}</bdi>${
          chat.isFavourite(store)
            ? html`<i class="icon-favourite" role="img" aria-label=${i18n.getSingular('Favorite')}></i>`
            : nothing
        }</strong
      >
      <span class="small clip" title=${whole || nothing} data-placement="right"
        >${drawDetails(store, chat, message, look)}</span
      >
    </span>
    <span class="end">
      <span>${message ? formatTime(message.getCreatedAt()) : nothing}</span>
      <span>${look.counts ? drawCounters(look.counts) : nothing}</span>
    </span>
    ${isUnread ? html`<span class="badge dot" role="img" aria-label=${i18n.getSingular('Unread')}></span>` : nothing}
  </button>`;
}
