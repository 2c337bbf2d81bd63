import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import { localDayOf } from '../../base/date/today';
import { clipPlain } from '../../base/text/clip';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import { drawSpinner } from '../common/states';
import type { ChatHistory } from './history';

export type HistoryRow =
  | { kind: 'day'; key: string; time: string }
  | { kind: 'unread'; key: 'unread' }
  | { kind: 'message'; key: string; message: DiscussionMessage; isGrouped: boolean };

/** Messages under their days, with the line at which the new ones begin. */
export function planRows(
  messages: readonly DiscussionMessage[],
  { firstUnreadId, isSearching }: { firstUnreadId: string | undefined; isSearching: boolean },
): HistoryRow[] {
  const rows: HistoryRow[] = [];
  let lastDay: string | undefined;
  for (const [at, message] of messages.entries()) {
    const time = message.getCreatedAt();
    const day = localDayOf(time);
    const isFirstUnread = message.id === firstUnreadId;
    if (day !== lastDay) rows.push({ kind: 'day', key: day, time });
    if (isFirstUnread) rows.push({ kind: 'unread', key: 'unread' });
    const before = messages[at - 1];
    const isGrouped =
      !isSearching &&
      !isFirstUnread &&
      day === lastDay &&
      message.isTypeUser() &&
      before?.isTypeUser() === true &&
      before.get('createdBy') === message.get('createdBy');
    rows.push({ kind: 'message', key: message.id, message, isGrouped });
    lastDay = day;
  }
  return rows;
}

const isPersonal = (store: EntityStore, { id }: Discussion): boolean => id === store.user?.getPersonalDiscussionId();

/** What stands above the oldest message that is shown. */
export function drawHistoryTop(store: EntityStore, discussion: Discussion, history: ChatHistory): unknown {
  const line = (text: unknown, action: string, className: string): TemplateResult =>
    html`<p class="more-discussion-messages ${className}">
      ${text} <button type="button" class="link" @click=${() => history.loadOlder()}>${action}</button>
    </p>`;
  switch (history.older) {
    case 'loading':
      return html`<p class="more-discussion-messages">${drawSpinner('small')}</p>`;
    case 'more':
      return line(nothing, i18n.getSingular('And more...'), '');
    case 'offline':
      return line(
        i18n.getSingular('Your chat is currently offline.'),
        i18n.getSingular('Retry'),
        'unable-to-load-messages',
      );
    case 'failed':
      return line(
        i18n.getSingular('The messages could not be loaded.'),
        i18n.getSingular('Retry'),
        'unable-to-load-messages',
      );
    case 'none':
      if (isPersonal(store, discussion)) return nothing;
      return html`<p class="more-discussion-messages marker-message">
        ${history.search ? i18n.getSingular('End of search results') : i18n.getSingular('This is the start of the discussion')}
      </p>`;
  }
}

export function drawNoMessages(store: EntityStore, discussion: Discussion, isSearching: boolean): TemplateResult {
  const draw = (icon: string, text: string): TemplateResult =>
    html`<div class="empty no-messages">
      <span class="sign"><i class="icon-${icon}"></i></span>
      <p>${text}</p>
    </div>`;
  if (isSearching) return draw('search', i18n.getSingular('No messages found'));
  if (isPersonal(store, discussion)) {
    return draw(
      'note',
      i18n.getSingular(
        'This space is all yours - draft messages, write down notes, and store quick ideas. You can refer back to this whenever you need to.',
      ),
    );
  }
  if (!discussion.isOneToOneDiscussion())
    return draw('teams', i18n.getSingular('This is the start of the chat. Say hello!'));
  const userName = clipPlain(discussion.getOtherMember(store)?.getFirstName() ?? '', 22);
  return draw('chat', i18n.getSingular('This is the start of your chat with {{userName}}. Say hello!', { userName }));
}
