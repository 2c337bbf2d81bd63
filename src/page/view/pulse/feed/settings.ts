import { addDays } from '../../../../shared/days';
import { i18n } from '../../../../shared/i18n/current';
import type { DiscussionMessagesRequest } from '../../../../shared/protocol/routes';
import { today } from '../../../base/date/today';
import type { DiscussionMessage } from '../../../model/discussion_message';
import type { User } from '../../../model/user';
import type { PulseLook } from '../message';
import { dayBounds, isPulse } from '../util';

/** What tells the feeds apart. */
export interface FeedSettings extends PulseLook {
  /** For its newest page. */
  request: DiscussionMessagesRequest;
  includes: (message: DiscussionMessage) => boolean;
  emptyText: string;
  /** The pulse whose comments it lists, the oldest first. */
  thread?: DiscussionMessage;
}

export const dayFilters = ['today', 'yesterday', 'all'] as const;
export type DayFilter = (typeof dayFilters)[number];

export const pageSize = 20;

export const dayOfFilter = (filter: DayFilter): string | undefined =>
  filter === 'all' ? undefined : addDays(today(), filter === 'today' ? 0 : -1);

/** Without people it has the pulses of everyone, also of those who have left. */
export function teamFeed(userIds: readonly string[] | undefined, filter: DayFilter): FeedSettings {
  const day = dayOfFilter(filter);
  const bounds = day === undefined ? undefined : dayBounds(day);
  const authors = userIds && new Set<string | undefined>(userIds);
  const isInDay = (time: string): boolean => !bounds || (time > bounds.gt && time < bounds.lt);
  return {
    request: {
      ...bounds,
      ...(userIds && { createdByUserIds: [...userIds] }),
      replyDiscussionMessageId: null,
      limit: pageSize,
    },
    includes: (message) =>
      isPulse(message) && isInDay(message.getCreatedAt()) && (authors?.has(message.get('createdBy')) ?? true),
    emptyText: {
      all: i18n.getSingular('Nobody has added any pulses yet'),
      today: i18n.getSingular('Nobody has added any pulses today'),
      yesterday: i18n.getSingular('Nobody added any pulses yesterday'),
    }[filter],
    showsAuthor: true,
    leadsToComments: true,
  };
}

export const userFeed = (user: User): FeedSettings => ({
  ...teamFeed([user.id], 'all'),
  emptyText: i18n.getSingular("{{userName}} hasn't added any pulses yet", { userName: user.getDisplayName() }),
  showsAuthor: false,
});

export const answerFeed = (thread: DiscussionMessage): FeedSettings => ({
  thread,
  request: { replyDiscussionMessageId: thread.id },
  includes: (message) => message.isReplyToDiscussionMessage(thread.id),
  emptyText: i18n.getSingular('No comments yet'),
  showsAuthor: true,
  leadsToComments: false,
});
