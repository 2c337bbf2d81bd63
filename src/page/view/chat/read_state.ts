import { Events } from '../../base/halvoran/events';
import type { View } from '../../base/halvoran/view';
import { isAppVisible } from '../../base/page_life/visibility';
import type { EntityStore } from '../../collection/entities';
import type { Discussion } from '../../model/discussion';
import type { DiscussionMessage } from '../../model/discussion_message';
import type { User } from '../../model/user';
import type { ChatHistory } from './history';

/** Where the new messages begin. */
export interface UnreadMark {
  firstId: string;
  count: number;
  since: string;
  /** It stands above others that are no news: nobody looks there by themselves. */
  isAmongOthers: boolean;
}

const readAfterMs = 1000;

/** What is news to somebody is newer than this. */
function seenUntil(user: User, discussion: Discussion): string {
  const [seenAt, createdAt] = [user.getLastSeenDiscussionMessageCreatedAt(discussion.id), discussion.get('createdAt')];
  return seenAt > createdAt ? seenAt : createdAt;
}

export function findUnread(
  user: User,
  discussion: Discussion,
  messages: readonly DiscussionMessage[],
  since = seenUntil(user, discussion),
): UnreadMark | undefined {
  const written = messages.filter((message) => message.isTypeUser());
  const unread = written.filter((message) => message.isNewTo(user.id, since));
  const [first] = unread;
  if (!first) return undefined;
  const isAmongOthers = written.length - written.indexOf(first) > unread.length;
  return { firstId: first.id, count: unread.length, since, isAmongOthers };
}

/** Writes how far the person has read, a moment after the newest message has stood before them. */
export class ReadState {
  #isAppVisible = isAppVisible();
  #isShown = true;
  #dropWrite: (() => void) | undefined;

  constructor(
    private readonly host: Pick<View, 'after' | 'listenTo'>,
    private readonly store: EntityStore,
    private readonly discussion: Discussion,
    private readonly history: Pick<ChatHistory, 'known'>,
  ) {
    host.listenTo(Events, 'app:visibility', (isVisible) => {
      this.#isAppVisible = isVisible;
      this.update();
    });
  }

  get inFocus(): boolean {
    return this.#isAppVisible && this.#isShown;
  }

  /** False while something else stands in the chat's place. */
  setShown(isShown: boolean): void {
    this.#isShown = isShown;
    this.update();
  }

  /** To be called when other messages are shown. */
  update(): void {
    this.#dropWrite?.();
    if (this.inFocus && this.#findUnseenTime())
      this.#dropWrite = this.host.after(readAfterMs, () => this.#write(), 'run');
  }

  /**
   * One's own words count once the service has them: what others wrote before is here by then. The chat's own time may be that of a
   * message which has been deleted since.
   */
  #findUnseenTime(): string | undefined {
    const { discussion, store } = this;
    const seenAt = store.user?.getLastSeenDiscussionMessageCreatedAt(discussion.id);
    const messages = store.getCollection('DISCUSSION_MESSAGE').inNewsOrder(discussion.id);
    const shown = new Set(this.history.known);
    const newest = messages.findLast((message) => message.isPersisted());
    const newestShown = messages.findLast((message) => message.isPersisted() && shown.has(message));
    if (!newestShown || !seenAt) return undefined;
    const shownAt = newestShown.getNewsTime();
    const lastAt = discussion.getLastDiscussionMessageCreatedAt() ?? '';
    const time = newestShown === newest && lastAt > shownAt ? lastAt : shownAt;
    return time > seenAt ? time : undefined;
  }

  #write(): void {
    const time = this.#findUnseenTime();
    if (time) this.store.user?.setLastSeenDiscussionMessageCreatedAt(this.store, this.discussion.id, time);
  }
}
