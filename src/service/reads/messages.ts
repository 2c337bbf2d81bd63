import { addNotificationFeed, notificationPage } from '../core/initial';
import { addUsers } from '../core/contents';
import { type Entity, held, parseEntity } from '../core/entity';
import { Payload } from '../core/payload';
import { requireSight } from '../core/rights';
import { sightOf } from '../core/sight';
import type { LinkQuery } from '../core/storage';
import type { Work } from '../core/work';
import type { Values } from '../http/values';
import { firstPage } from './paging';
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
  const [lt, gt] = [values.optionalText('lt') || undefined, values.optionalText('gt') || undefined];
  const isUpwards = gt !== undefined && lt === undefined;
  const query = {
    isDescending: !isUpwards,
    ...(lt !== undefined && { below: lt }),
    ...(gt !== undefined && { above: gt }),
  };
  const isWanted = messageFilter(values);
  // The replies to one message and what lies between two bounds are never paged.
  const isWhole = values.optionalText('replyDiscussionMessageId') || (lt !== undefined && gt !== undefined);
  const size = values.has('limit') ? pageSize(values) : isWhole ? Infinity : defaultPageSize;

  // A filter may leave little of what is read, so it reads on until something lies beyond the page.
  const createdAt = (message: Entity<'DISCUSSION_MESSAGE'>): string => message.createdAt;
  for (let limit = 200; ; limit *= 4) {
    const found = work.linked('DISCUSSION_MESSAGE.discussionId', discussionId, { ...query, limit });
    const { entries, more } = firstPage(found.filter(isWanted), size, createdAt);
    if (!more && found.length === limit) continue;
    const payload = new Payload(userId);
    for (const message of entries) {
      payload.addHeld(held('DISCUSSION_MESSAGE', message));
      addUsers(work, payload, [message.createdBy]);
    }
    return { payload, more };
  }
}

interface Message {
  text: string;
  cleanText?: string;
  createdBy?: string;
  replyDiscussionMessageId: string | null;
}

function messageFilter(values: Values): (message: Message) => boolean {
  const search = values.optionalText('search')?.trim().toLowerCase();
  const people = values.texts('createdByUserIds');
  const isReply = values.has('replyDiscussionMessageId');
  const postId = values.optionalText('replyDiscussionMessageId') || null;
  return ({ text, cleanText, createdBy, replyDiscussionMessageId }) =>
    (!search || (cleanText ?? text).toLowerCase().includes(search)) &&
    (people.length === 0 || (createdBy !== undefined && people.includes(createdBy))) &&
    (!isReply || (replyDiscussionMessageId || null) === postId);
}

/** The kinds of history entries behind the names of the board's history filter. */
const feedFilters: Readonly<Record<string, readonly string[]>> = {
  comments: ['UPDATE_COMMENTS_ADD'],
  'task-created': ['CREATE'],
  'task-assigned': ['UPDATE_ASSIGNED_ADD', 'UPDATE_ASSIGNED_REMOVE'],
  'task-completed': ['UPDATE_STATUS'],
  'task-attachment-added': ['UPDATE_COMMENTS_ADD'],
  'task-checklists': [
    'UPDATE_SUBTASKS_ADD',
    'UPDATE_SUBTASKS_REMOVE',
    'UPDATE_SUBTASKS_UPDATE_NAME',
    'UPDATE_SUBTASKS_UPDATE_STATUS',
  ],
  'task-dates': [
    'UPDATE_START_AT',
    'UPDATE_DUE_AT',
    'UPDATE_IMPORTANT_DATE_ADD',
    'UPDATE_IMPORTANT_DATE_UPDATE_DATE',
    'UPDATE_IMPORTANT_DATE_REMOVE',
    'UPDATE_IMPORTANT_DATE_UPDATE_NOTES',
  ],
  'task-progress': ['UPDATE_PERCENT_COMPLETE'],
  'task-notes': ['UPDATE_NOTES'],
  'task-importance': ['UPDATE_IMPORTANCE'],
  'task-urgency': ['UPDATE_URGENCY'],
  'task-milestone': ['UPDATE_MILESTONE'],
};

/** A page of the history of a task or a task board, newest first. */
export function taskFeedItems(work: Work, values: Values): PayloadPage {
  const { userId } = work.actor;
  const taskId = values.optionalId('taskId');
  const projectId = values.optionalId('projectId');
  const home = taskId
    ? held('TASK', work.require('TASK', taskId))
    : held('PROJECT', work.require('PROJECT', projectId));
  requireSight(work, home, userId);
  const filter = values.all['filter'];
  const names = typeof filter === 'string' ? [filter] : values.texts('filter');
  const types = new Set<string>(names.flatMap((name) => feedFilters[name] ?? []));
  const author = values.optionalId('userId');
  const [gte, lte] = [values.optionalText('gte'), values.optionalText('lte')];
  const isCompletion = names.length > 0 && names.every((name) => name === 'task-completed');

  const lt = values.optionalText('lt') || undefined;
  const name = taskId ? 'TASK_FEED_ITEM.taskId' : 'TASK_FEED_ITEM.projectId';
  const query: LinkQuery = { name, value: home.entity._id, isDescending: true, ...(lt && { below: lt }) };
  const found = work.storage.findEntities(query).filter((stored) => {
    const one = parseEntity(stored);
    if (one.kind !== 'TASK_FEED_ITEM' || sightOf(work, one, userId) !== 'yes') return false;
    const { type, user, createdAt, data } = one.entity;
    return (
      (types.size === 0 || types.has(type ?? '')) &&
      (!isCompletion || data.value === 'COMPLETED') &&
      (!author || user?._id === author) &&
      (!gte || createdAt >= gte) &&
      (!lte || createdAt <= lte)
    );
  });
  const payload = new Payload(userId);
  for (const stored of found.slice(0, defaultPageSize)) {
    payload.add(stored);
    const one = parseEntity(stored);
    if (one.kind !== 'TASK_FEED_ITEM') continue;
    addUsers(work, payload, [one.entity.user._id]);
    const task = work.find('TASK', one.entity.taskId);
    // The task may have gone where the reader doesn't see it.
    if (task && canSee(work, task)) payload.addHeld(held('TASK', task));
  }
  return { payload, more: found.length > defaultPageSize };
}

export function notifications(work: Work, values: Values): PayloadPage {
  const value = work.actor.userId;
  const isDismissed = values.flag('dismissed');
  const lt = values.optionalText('lt') || undefined;
  const name = isDismissed ? 'NOTIFICATION.dismissed' : 'NOTIFICATION.undismissed';
  const stored = work.linked(name, value, { isDescending: true, ...(lt && { below: lt }) });
  const { entries, more } = firstPage(stored, notificationPage, ({ timestamp }) => timestamp);
  const payload = new Payload(value);
  for (const entry of entries) payload.addHeld(held('NOTIFICATION', entry));
  addNotificationFeed(work, payload);
  return { payload, more };
}
