/*
 * Reads pages of chat messages, task history and notifications for the person behind a `Work`.
 * Each read turns the request's values into bounds for an index and a filter, lets `readPage`
 * gather matching entries up to a size, and puts them into a `Payload` next to the flag that tells
 * whether more follow. Messages and history first require sight of the discussion, task or board
 * they belong to; notifications are looked up by the person's own id.
 */
import { searchable } from '../../shared/search_text';
import { feedFilters, isFeedKind } from '../../shared/derive/feed_filters';
import { textOfHtml } from '../../shared/html_text';
import type { DiscussionMessageType } from '../../shared/protocol/fields/discussion_message';
import { addNotificationFeed, notificationPage } from '../core/initial';
import { type Entity, held } from '../core/entity';
import { namesFor } from '../core/named';
import { Payload } from '../core/payload';
import { withNames } from '../core/people_in_texts';
import { requireSight } from '../core/rights';
import { sightOf } from '../core/sight';
import type { Work } from '../core/work';
import type { Values } from '../http/values';
import { readPage } from './paging';
import { mostLetters } from './search';
import { defaultPageSize, pageSize } from './tasks';
import { canSee } from './visible_tasks';

export interface PayloadPage {
  payload: Payload;
  more: boolean;
}

/** The newest messages inside the bounds; with a lower bound alone the oldest above it, as what follows a hit needs. */
export function discussionMessages(work: Work, discussionId: string, values: Values): PayloadPage {
  const { userId } = work.actor;
  const discussion = work.require('DISCUSSION', discussionId);
  requireSight(work, held('DISCUSSION', discussion), userId);
  // An empty text counts as no bound, hence `||` and not `??`.
  const [lt, gt] = [values.optionalText('lt') || undefined, values.optionalText('gt') || undefined];
  // Only `gt` without `lt` reads oldest first. With messages 1 to 100 and `gt` at 40, a page of 20
  // holds 41 to 60; newest first would give 81 to 100 and leave a gap after the hit.
  const isUpwards = gt !== undefined && lt === undefined;
  const query = {
    isDescending: !isUpwards,
    ...(lt !== undefined && { below: lt }),
    ...(gt !== undefined && { above: gt }),
  };
  // The replies to one message and what lies between two bounds are never paged.
  const isWhole = values.optionalText('replyDiscussionMessageId') || (lt !== undefined && gt !== undefined);
  // A given limit wins even for replies and for two bounds; without one those are read whole, and
  // the rest gets the default size.
  const size = values.has('limit') ? pageSize(values) : isWhole ? Infinity : defaultPageSize;

  const { entries, more } = readPage(
    (limit) => work.linked('DISCUSSION_MESSAGE.discussionId', discussionId, { ...query, limit }),
    messageFilter(work, values),
    size,
    ({ createdAt }) => createdAt,
  );
  const payload = new Payload(work);
  for (const message of entries) payload.addHeld(held('DISCUSSION_MESSAGE', message));
  return { payload, more };
}

interface Message {
  type: DiscussionMessageType;
  text: string;
  cleanText?: string;
  createdBy?: string;
  replyDiscussionMessageId: string | null;
}

/**
 * Prepares the search words and the people once, then tests each message against all conditions. A
 * condition that wasn't given lets everything pass.
 */
function messageFilter(work: Work, values: Values): (message: Message) => boolean {
  // Both sides of the comparison go through `searchable`, so they are folded alike. Blanks alone
  // become an empty text, which means no search.
  const search = searchable(values.optionalText('search')?.trim() ?? '').slice(0, mostLetters);
  const people = new Set(values.texts('createdByUserIds'));
  const isReply = values.has('replyDiscussionMessageId');
  // A parameter that is present but empty differs from a missing one: empty asks for messages that
  // are no replies, an id for the replies to that message, and a missing one for both kinds.
  const postId = values.optionalText('replyDiscussionMessageId') || null;
  // Thousands of messages name the same few people.
  const names = new Map<string, string | undefined>();
  const nameOf = (id: string): string | undefined => {
    // Asks with `has`, since a person without a name is stored as `undefined` and would otherwise
    // be looked up again for each message.
    if (!names.has(id)) names.set(id, namesFor(work, work.actor.userId, [id]).get(id));
    return names.get(id);
  };
  /** Nobody searches for what the chat tells about itself, or for the markup of names. */
  const isHit = ({ type, text, cleanText }: Message, words: string): boolean =>
    type === 'USER' && searchable(cleanText ?? textOfHtml(withNames(text, nameOf))).includes(words);
  return (message) =>
    (!search || isHit(message, search)) &&
    (people.size === 0 || (message.createdBy !== undefined && people.has(message.createdBy))) &&
    (!isReply || (message.replyDiscussionMessageId || null) === postId);
}

type FeedItem = Entity<'TASK_FEED_ITEM'>;

/**
 * Several kinds are joined by "or", while author and dates narrow the result further. Both dates
 * are inclusive and compared as texts.
 */
function feedFilter(values: Values): (item: FeedItem) => boolean {
  const given = values.all['filter'];
  // A single filter may come as a bare text and several as a list.
  const names = typeof given === 'string' ? [given] : values.texts('filter');
  // Unknown names are dropped; if none is left, every kind passes.
  const filters = names.filter(isFeedKind).map((name) => feedFilters[name]);
  const author = values.optionalId('userId');
  const [gte, lte] = [values.optionalText('gte'), values.optionalText('lte')];
  return (item) =>
    (filters.length === 0 || filters.some((isWanted) => isWanted(item))) &&
    (!author || item.user._id === author) &&
    (!gte || item.createdAt >= gte) &&
    (!lte || item.createdAt <= lte);
}

/** A page of the history of a task or a task board, newest first. */
export function taskFeedItems(work: Work, values: Values): PayloadPage {
  const { userId } = work.actor;
  const taskId = values.optionalId('taskId');
  // A task id takes precedence over a project id when both are given.
  const home = taskId
    ? held('TASK', work.require('TASK', taskId))
    : held('PROJECT', work.require('PROJECT', values.optionalId('projectId')));
  // Sight of the task or board opens the history as such; each item is still checked on its own in
  // the filter below.
  requireSight(work, home, userId);
  const isWanted = feedFilter(values);
  const lt = values.optionalText('lt') || undefined;
  const name = taskId ? 'TASK_FEED_ITEM.taskId' : 'TASK_FEED_ITEM.projectId';
  const { entries, more } = readPage(
    (limit) => work.linked(name, home.entity._id, { isDescending: true, ...(lt && { below: lt }), limit }),
    (item) =>
      isWanted(item) &&
      // That a task has left is told to the board: the task's own history tells where it went.
      !(taskId && item.type === 'UPDATE_PROJECT_ID_SOURCE') &&
      sightOf(work, held('TASK_FEED_ITEM', item), userId) === 'yes',
    defaultPageSize,
    ({ _id }) => _id,
  );
  const payload = new Payload(work);
  for (const item of entries) {
    payload.addHeld(held('TASK_FEED_ITEM', item));
    // The task goes along with its item where it can still be found.
    const task = work.find('TASK', item.taskId);
    // The task may have gone where the reader doesn't see it.
    if (task && canSee(work, task)) payload.addHeld(held('TASK', task));
  }
  return { payload, more };
}

export function notifications(work: Work, values: Values): PayloadPage {
  const value = work.actor.userId;
  const isDismissed = values.flag('dismissed');
  const lt = values.optionalText('lt') || undefined;
  // Dismissed and open notifications have an index each, so the filter below has nothing left to
  // sort out.
  const name = isDismissed ? 'NOTIFICATION.dismissed' : 'NOTIFICATION.undismissed';
  const { entries, more } = readPage(
    (limit) => work.linked(name, value, { isDescending: true, ...(lt && { below: lt }), limit }),
    () => true,
    notificationPage,
    ({ timestamp }) => timestamp,
  );
  const payload = new Payload(work);
  for (const entry of entries) payload.addHeld(held('NOTIFICATION', entry));
  addNotificationFeed(work, payload);
  return { payload, more };
}
