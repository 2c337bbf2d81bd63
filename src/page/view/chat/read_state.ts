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
}

const readAfterMs = 1000;

/** Who has written last has read all before it. */
export function findUnread(
  user: User,
  discussion: Discussion,
  messages: readonly DiscussionMessage[],
): UnreadMark | undefined {
  const [seenAt, createdAt] = [user.getLastSeenDiscussionMessageCreatedAt(discussion.id), discussion.get('createdAt')];
  const since = seenAt > createdAt ? seenAt : createdAt;
  const unread = messages.filter((message) => message.getCreatedAt() > since && message.isTypeUser());
  const [first] = unread;
  return first && unread.at(-1)?.get('createdBy') !== user.id
    ? { firstId: first.id, count: unread.length, since }
    : undefined;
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

  /** The chat's own time may be that of a message which has been deleted since. */
  #findUnseenTime(): string | undefined {
    const { discussion } = this;
    const shownAt = this.history.known.at(-1)?.getCreatedAt();
    const seenAt = this.store.user?.getLastSeenDiscussionMessageCreatedAt(discussion.id);
    if (!shownAt || !seenAt) return undefined;
    const lastAt = discussion.getLastDiscussionMessageCreatedAt() ?? '';
    const isNewest = shownAt === discussion.getLastDiscussionMessage(this.store)?.getCreatedAt();
    const time = isNewest && lastAt > shownAt ? lastAt : shownAt;
    return time > seenAt ? time : undefined;
  }

  #write(): void {
    const time = this.#findUnseenTime();
    if (time) this.store.user?.setLastSeenDiscussionMessageCreatedAt(this.store, this.discussion.id, time);
  }
}
