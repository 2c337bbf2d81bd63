/*
 * Decides which app notifications and chat messages are announced natively, words them, and ties a
 * click to the view it opens. After watch() has subscribed to the collections, additions and
 * updates there lead to one of the two create methods. App notifications are worded asynchronously
 * and take their click handler from a table by type; chat messages first pass a row of checks,
 * among them whether they are newer than what the user has seen. Clicks act through Events, so
 * nothing here opens a view directly.
 */
import type { NotificationData, NotificationType } from '../../shared/protocol/fields/notification';
import { i18n } from '../../shared/i18n/current';
import { conf } from '../base/conf';
import { toEmoji } from '../base/emoji/convert';
import type { Origin } from '../base/halvoran/collection';
import { Events } from '../base/halvoran/events';
import { NativeNotification } from '../base/notification/native_notification';
import type { Discussion } from '../model/discussion';
import type { DiscussionMessage } from '../model/discussion_message';
import { Notification } from '../model/notification';
import { getNotificationText } from '../model/notification_text';
import { User } from '../model/user';
import type { EntityManager } from '../sync/entity_manager';
import type { Session } from './session';

/** Tells through the operating system what reaches the signed-in user while the window is not in front. */
export class Notices {
  readonly #native = new NativeNotification();

  /** Once for each signed-in run, when its user is known. */
  watch(session: Session): void {
    const { entityManager } = session;
    const notifications = entityManager.getCollection('NOTIFICATION');
    // Kept between changes to tell a rise from a fall; what is already there at the start is no
    // rise.
    let count = notifications.getUndismissedCount();
    if (conf.runEnv === 'desktop') hostBridge.updateBadge(count, false);
    const announce = (notification: Notification): void =>
      void this.createNativeNotificationForAppNotification(entityManager, notification);
    notifications
      .on('add:undismissed:new', announce, session)
      .on('update:undismissed:timestamp', announce, session)
      .on(
        'change:undismissedNotificationCount',
        (changed) => {
          // The old count must still stand here: from 3 to 4 passes true, from 4 to 2 false. It is
          // replaced only afterwards.
          if (conf.runEnv === 'desktop') hostBridge.updateBadge(changed, changed > count);
          count = changed;
        },
        session,
      );
    entityManager
      .getCollection('DISCUSSION_MESSAGE')
      .on('add', (message, origin) => this.createNativeNotificationForChat(entityManager, message, origin), session);
  }

  async createNativeNotificationForAppNotification(
    entityManager: EntityManager,
    notification: Notification,
  ): Promise<void> {
    if (!NativeNotification.IsAllowed()) return;
    const { type, data } = notification.attributes;
    // Undefined for a type without an entry; then no handler is handed on below.
    const onClick = clicks[type];
    const lines = [
      await plainText(entityManager, getNotificationText(entityManager, notification)),
      await taskLine(entityManager, notification),
    ];
    this.#native.create(
      i18n.getSingular('Zuvo Notification'),
      lines.filter(Boolean).join('\n'),
      onClick && (() => onClick(data, entityManager)),
    );
  }

  /** Messages that a screen loads are no news. */
  createNativeNotificationForChat(entityManager: EntityManager, message: DiscussionMessage, origin: Origin): void {
    const { user } = entityManager;
    const { discussionId, createdBy, notifiedUsers } = message.attributes;
    const discussion = entityManager.getCollection('DISCUSSION').get(discussionId);
    // A chat that is not in the collection can't be judged or named, so its messages stay silent
    // too.
    if (origin !== 'live' || !NativeNotification.IsAllowed() || !user || !discussion) return;
    if (message.isTypeNotice()) return;
    // A mention has a notification of its own.
    if (notifiedUsers.some(({ userId }) => userId === user.id)) return;
    // Undefined means that this chat is not announced at all, which differs from having nothing
    // new in it.
    const unreadSince = unreadFrom(entityManager, discussion, user);
    if (unreadSince === undefined || !message.isNewTo(user.id, unreadSince)) return;

    const sender = entityManager.getCollection('USER').get(createdBy)?.get('fullname');
    // A name of 30 characters stays whole; one of 31 becomes 29 and an ellipsis.
    const userName = sender ? clipped(sender, 30, 29) : i18n.getSingular('Someone');
    // Emoji codes are converted before the cut, so that a code is not broken in the middle and
    // counts by its emoji, not by its letters.
    const text = clipped(toEmoji(message.getCleanText(entityManager)), 130);
    const isDirect = discussion.isOneToOneDiscussion();
    this.#native.createDiscussionNotification(
      entityManager,
      i18n.getSingular('New Chat Message'),
      `${i18n.getSingular('Message from: {{userName}}', { userName })}\n"${text}"`,
      discussion.id,
      isDirect ? userName : discussion.getDiscussionName(entityManager).name,
      () => openChat(discussion),
    );
  }
}

/** From when on a message in the chat is news for the user; nothing for chats that are not announced. */
function unreadFrom(entityManager: EntityManager, discussion: Discussion, user: User): string | undefined {
  const isShared = discussion.isBoardDiscussion() || discussion.isGroupDiscussion();
  // A one-to-one chat counts from its creation, a shared one from when the user was added. Without
  // a member entry there is no start, and the chat stays silent.
  const start = discussion.isOneToOneDiscussion()
    ? discussion.get('createdAt')
    : isShared
      ? discussion.getMemberByUserId(entityManager, user.id)?.addedAt
      : undefined;
  const seenAt = user.hasDiscussion(discussion.id)?.lastSeenDiscussionMessageCreatedAt ?? '';
  // Stamps are compared as strings, and the later one wins: added at hour 3 and seen up to hour 5
  // gives hour 5. An undefined start stays undefined even where something was seen.
  return start !== undefined && seenAt > start ? seenAt : start;
}

/**
 * Turns the callback into a promise. Emoji codes are converted last, in the text without its
 * markup.
 */
const plainText = (entityManager: EntityManager, markup: string): Promise<string> =>
  new Promise((resolve) => Notification.GetTextFromXML(entityManager, markup, (text) => resolve(toEmoji(text))));

/** Who did what last to the task. */
async function taskLine(entityManager: EntityManager, notification: Notification): Promise<string> {
  // The last entry of the list counts as the latest. Where a link of this chain is missing, the
  // line comes out empty and is filtered out by the caller.
  const id = notification.isTypeTask() ? notification.get('data').taskFeedItems?.at(-1)?.taskFeedItemId : undefined;
  const item = entityManager.getCollection('TASK_FEED_ITEM').get(id);
  if (!item) return '';
  const { user: author, text } = item.attributes;
  // The stored user goes before the copy that the item carries; that copy is wrapped in a User to
  // get its display name the same way.
  const known = entityManager.getCollection('USER').get(author?._id);
  const name = (known ?? new User(author)).getDisplayName();
  return `${name} ${await plainText(entityManager, text)}`;
}

function openChat(discussion: Discussion): void {
  // The flag tells listeners that the chat is one-to-one. A chat of another type than those
  // handled here opens nothing.
  if (discussion.isOneToOneDiscussion()) Events.trigger('people/sidebar/chat/open', discussion.id, true);
  else if (discussion.isBoardDiscussion() || discussion.isGroupDiscussion())
    Events.trigger('people/sidebar/chat/open', discussion.id);
}

/** What a click opens. For all others it only brings the window to the front. */
const clicks: Partial<Record<NotificationType, (data: NotificationData, entityManager: EntityManager) => void>> = {
  TASK: showTask,
  MENTION: showTask,
  REMINDER: showTask,
  PROJECT: ({ projectId }) => Events.trigger('controller/load/view', 'project', { projectId }),
  USER_GROUP: ({ userGroupId }) => Events.trigger('controller/load/view', 'user-groups', { userGroupId }),
  // Looked up at the click, not when the notification was made: a chat that has gone in between
  // opens nothing.
  DISCUSSION: ({ discussionId }, entityManager) => {
    const discussion = entityManager.getCollection('DISCUSSION').get(discussionId);
    if (discussion) openChat(discussion);
  },
  // The chat that the stored message names goes before the one in the notification, which serves
  // when the message is not loaded.
  DISCUSSION_MENTION: ({ discussionId, discussionMessageId }, entityManager) => {
    const message = entityManager.getCollection('DISCUSSION_MESSAGE').get(discussionMessageId);
    const id = message?.get('discussionId') ?? discussionId;
    if (!entityManager.getCollection('DISCUSSION').has(id)) return;
    Events.trigger('controller/load/view', 'chat', { discussionId: id, forceShow: true });
  },
};

/**
 * A function declaration, since the table above refers to it while the module is still being
 * evaluated; a const down here would not be ready.
 */
function showTask({ taskId }: NotificationData): void {
  Events.trigger('controller/load/view', 'task', { taskId });
}

/** The start of the first line of a text that is too long. */
function clipped(text: string, maxLength: number, keptLength = maxLength): string {
  // A text within the limit is returned whole, line breaks included.
  if (text.length <= maxLength) return text;
  // Too long as a whole, the text is cut to its first line even if that is short: 'Hi' followed by
  // 200 letters on the next line gives 'Hi…'.
  const [line = ''] = text.split('\n');
  // Array.from splits by code points, so that an emoji made of a surrogate pair is not cut in
  // half.
  return `${Array.from(line).slice(0, keptLength).join('').trim()}…`;
}
