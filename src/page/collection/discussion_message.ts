import { containsSubString } from '../base/text/util';
import { addDays } from '../../shared/days';
import { localDayOf, today } from '../base/date/today';
import { Collection, sortedByKey } from '../base/halvoran/collection';
import type { DiscussionMessage } from '../model/discussion_message';
import type { EntityStore } from './entities';

const indexRules = {
  discussionId: {
    // The times are read as well, so that a message that changes its place in time makes its list stale.
    reads: ['discussionId', 'createdAt', 'arrivedAt'],
    keysOf: ({ discussionId }: DiscussionMessage['attributes']) => [discussionId],
  },
} as const;

/** The messages of a chat in time order, by the list of the index that they were ordered from. */
const ordered = new WeakMap<readonly DiscussionMessage[], readonly DiscussionMessage[]>();

/** The same lists in the order in which the messages became news. */
const byNews = new WeakMap<readonly DiscussionMessage[], readonly DiscussionMessage[]>();

const createdAtOf = (message: DiscussionMessage): string => message.getCreatedAt();

export class CollectionDiscussionMessage extends Collection<DiscussionMessage> {
  protected override get indexRules() {
    return indexRules;
  }

  /** The messages of one chat, the oldest first, without a search or a new order at each call. */
  inTimeOrder(discussionId: string): readonly DiscussionMessage[] {
    const held = this.indexed('discussionId', discussionId);
    let messages = ordered.get(held);
    if (!messages) ordered.set(held, (messages = sortedByKey(held, createdAtOf)));
    return messages;
  }

  /** The same, the one that became news last at the end. */
  inNewsOrder(discussionId: string): readonly DiscussionMessage[] {
    const written = this.inTimeOrder(discussionId);
    let messages = byNews.get(written);
    if (!messages) byNews.set(written, (messages = sortedByKey(written, (message) => message.getNewsTime())));
    return messages;
  }

  filterByDiscussion(discussionId: string | null | undefined): this {
    return this.result(discussionId ? this.inTimeOrder(discussionId) : []);
  }

  /** What people wrote, and the notices of files that they added. */
  filterByTypeUserOrAddedAttachment(): this {
    return this.filtered((message) => message.isNews());
  }

  filterByNotNotices(): this {
    return this.filtered((message) => !message.isTypeNotice());
  }

  filterByCreatedByUser(userId: string): this {
    return this.filterByCreatedByUserIds([userId]);
  }

  filterByCreatedByUserIds(userIds: readonly string[]): this {
    const wanted = new Set<string | undefined>(userIds);
    return this.filtered((message) => wanted.has(message.get('createdBy')));
  }

  /** Null keeps what answers no other message. */
  filterByReplyDiscussionMessageId(discussionMessageId: string | null): this {
    return this.filtered((message) => (message.get('replyDiscussionMessageId') || null) === discussionMessageId);
  }

  filterByCleanContent(text: string, entityManager: EntityStore): this {
    return this.filtered((message) => containsSubString(message.getCleanText(entityManager), text));
  }

  /** Without a time nothing is kept, here and in the next one. */
  filterByCreatedOnOrAfter(time: string | null | undefined): this {
    return this.filtered((message) => Boolean(time) && createdAtOf(message) >= (time ?? ''));
  }

  filterByCreatedOnOrBefore(time: string | null | undefined): this {
    return this.filtered((message) => Boolean(time) && createdAtOf(message) <= (time ?? ''));
  }

  filterByCreatedAt(start: string, end: string): this {
    return this.filtered((message) => createdAtOf(message) >= start && createdAtOf(message) <= end);
  }

  /** The day "YYYY-MM-DD" as clocks here show it. */
  filterByDate(day: string): this {
    return this.filtered((message) => localDayOf(createdAtOf(message)) === day);
  }

  filterByCreatedAtToday(): this {
    return this.filterByDate(today());
  }

  filterByCreatedAtYesterday(): this {
    return this.filterByDate(addDays(today(), -1));
  }

  orderByCreatedAt(): this {
    return this.sorted(createdAtOf);
  }

  orderByCreatedAtDesc(): this {
    return this.sorted(createdAtOf, { isDescending: true });
  }

  /** The newest messages before the boundary, or from the boundary on; the newest comes first. */
  paginate(perPage: number, boundary: string | null = null, isReversed = false): this {
    const messages = boundary ? this.filtered((message) => createdAtOf(message) >= boundary === isReversed) : this;
    return this.result(messages.orderByCreatedAtDesc().models.slice(0, perPage));
  }

  getPageCount(pageSize: number): number {
    return Math.ceil(this.length / pageSize);
  }

  isOnSameDay(a: DiscussionMessage, b: DiscussionMessage): boolean {
    return localDayOf(createdAtOf(a)) === localDayOf(createdAtOf(b));
  }

  isCreatedBySameUser(a: DiscussionMessage, b: DiscussionMessage): boolean {
    return a.get('createdBy') === b.get('createdBy');
  }
}
