/*
 * Gathers messages and shows them as system notifications once no more have come for a while.
 * General messages share one list and one timer; each chat has its own. When a timer ends, a
 * single message is shown as it is and several become one summary, unless the window has the focus
 * or the list is empty. Lists are kept after showing, until a click, the window's focus or a reset
 * empties them.
 */
import { i18n } from '../../../shared/i18n/current';
import { conf } from '../conf';
import { Events } from '../halvoran/events';
import { debounce, type Debounced } from '../timing/debounce';

/** What of the entity manager tells whether a chat has been read. */
export interface ReadChats {
  getCollection(kind: 'DISCUSSION'): {
    get(id: string): { hasUnreadMessages(entityManager: ReadChats): boolean } | undefined;
  };
}

interface Pending {
  title: string;
  content: string;
  onClick?: (() => void) | undefined;
}

interface Chat {
  waiting: Pending[];
  /** The other person's name, or that of the chat. */
  name: string;
  onScreen?: Notification;
  show: Debounced<[entityManager: ReadChats]>;
}

/** How long a burst of events must have ended before the system shows one notification for it. */
const pauseMs = 6000;

/** The system's notifications, shown while the window is not in front. */
export class NativeNotification {
  #waiting: Pending[] = [];
  #onScreen: Notification | undefined;
  /**
   * An entry stays after a reset, because it holds the chat's timer; only its messages and its
   * notification go.
   */
  readonly #chats = new Map<string, Chat>();
  readonly #showGeneral = debounce(() => this.#show(), pauseMs);

  constructor() {
    addEventListener('focus', () => {
      this.resetNotifications();
      for (const [discussionId, chat] of this.#chats)
        if (chat.onScreen) this.resetDiscussionNotifications(discussionId);
    });
  }

  static IsSupported(): boolean {
    return 'Notification' in globalThis;
  }

  static IsAllowed(): boolean {
    return NativeNotification.IsSupported() && Notification.permission === 'granted';
  }

  static PermissionRequired(): boolean {
    return NativeNotification.IsSupported() && Notification.permission === 'default';
  }

  /** Asks the system; only a click or a key may lead here. */
  static async RequestPermission(onPermissionGranted: () => void, onPermissionDenied: () => void): Promise<void> {
    if (!NativeNotification.IsSupported()) return;
    // Someone may close the question without an answer; the result is then `default` and neither
    // callback runs.
    const answer = await Notification.requestPermission();
    if (answer === 'granted') onPermissionGranted();
    else if (answer === 'denied') onPermissionDenied();
  }

  create(title: string, content: string, onClick?: () => void): void {
    // Without permission the message is dropped, not kept for later.
    if (!NativeNotification.IsAllowed()) return;
    this.#waiting.push({ title, content, onClick });
    this.#showGeneral();
  }

  createDiscussionNotification(
    entityManager: ReadChats,
    title: string,
    content: string,
    discussionId: string,
    discussionName: string,
    onClick?: () => void,
  ): void {
    if (!NativeNotification.IsAllowed()) return;
    let chat = this.#chats.get(discussionId);
    if (!chat) {
      // A timer for each chat, so that a busy one does not hold back the others. The store comes
      // with each call and is asked only when the timer ends.
      const show = debounce((store: ReadChats) => this.#showChat(store, discussionId), pauseMs);
      this.#chats.set(discussionId, (chat = { waiting: [], name: discussionName, show }));
    }
    // The name changes only when a new burst begins; messages that join a waiting one leave it
    // alone.
    if (!chat.waiting.length) chat.name = discussionName;
    chat.waiting.push({ title, content, onClick });
    chat.show(entityManager);
  }

  /** Opens the notifications inside the program. */
  openNotifications(): void {
    Events.trigger('menu/notifications/open');
  }

  resetNotifications(): void {
    this.#onScreen?.close();
    this.#onScreen = undefined;
    // A running timer is not stopped here. It finds the list empty and shows nothing.
    this.#waiting = [];
  }

  resetDiscussionNotifications(discussionId: string): void {
    const chat = this.#chats.get(discussionId);
    if (!chat) return;
    chat.onScreen?.close();
    delete chat.onScreen;
    chat.waiting = [];
  }

  #show(): void {
    const [first, ...more] = this.#waiting;
    // Emptied meanwhile: the person has had the window in front.
    if (document.hasFocus() || !first) return;
    // What was shown but not clicked still counts: if `four` is on the screen and `five` follows,
    // the summary takes its place.
    const pending = more.length
      ? {
          title: i18n.getSingular('Zuvo Notifications'),
          content: i18n.getSingular('You have new notifications in Zuvo'),
          onClick: () => this.openNotifications(),
        }
      : first;
    this.#onScreen?.close();
    this.#onScreen = present(pending, () => this.resetNotifications(), 'general');
  }

  #showChat(entityManager: ReadChats, discussionId: string): void {
    const chat = this.#chats.get(discussionId);
    const [first, ...more] = chat?.waiting ?? [];
    if (document.hasFocus() || !chat || !first) return;
    // Only a clear no to unread messages counts as read. A chat that the store does not know gives
    // undefined and is still shown.
    if (isRead(entityManager, discussionId)) {
      this.resetDiscussionNotifications(discussionId);
      return;
    }
    // The summary opens what the first message would have opened.
    const pending = more.length
      ? {
          title: i18n.getSingular('New Chat Messages'),
          content: i18n.getSingular('New messages from {{userName}}', { userName: chat.name }),
          onClick: first.onClick,
        }
      : first;
    // The old notification must be closed before its reference is overwritten, or no reset could
    // reach it any more.
    chat.onScreen?.close();
    chat.onScreen = present(pending, () => this.resetDiscussionNotifications(discussionId));
  }
}

function present({ title, content, onClick }: Pending, reset: () => void, tag = ''): Notification {
  const icon = `${conf.assetPath}/images/browser-notification.png`;
  const notification = new Notification(title, { body: content, icon, tag });
  notification.addEventListener('click', () => {
    // The message's own action runs before the reset. Focusing the window may then also set off
    // the focus listener, which clears the other notifications.
    onClick?.();
    reset();
    window.focus();
    if (conf.runEnv === 'desktop') hostBridge.showWindow();
  });
  return notification;
}

/** The person may have read the chat on another device. */
const isRead = (entityManager: ReadChats, discussionId: string): boolean =>
  entityManager.getCollection('DISCUSSION').get(discussionId)?.hasUnreadMessages(entityManager) === false;
