/*
 * Maps the names of filters to tests on the type and data of a history entry, and tells whether a
 * string is such a name. Filters may overlap: an added comment with an attachment passes both
 * `comments` and `task-attachment-added`.
 */
import type { TaskFeedItemFields, TaskFeedItemType } from '../protocol/fields/task_feed_item';

type FeedItem = Pick<TaskFeedItemFields, 'type' | 'data'>;

/**
 * Makes a test that passes the given types; an entry whose type is null passes none of them.
 */
const ofTypes =
  (...types: TaskFeedItemType[]) =>
  ({ type }: FeedItem): boolean =>
    type !== null && types.includes(type);

/** The entries behind the names of the board's history filter. */
export const feedFilters = {
  comments: ofTypes('UPDATE_COMMENTS_ADD'),
  'task-created': ofTypes('CREATE'),
  'task-assigned': ofTypes('UPDATE_ASSIGNED_ADD', 'UPDATE_ASSIGNED_REMOVE'),
  'task-completed': ({ type, data }) => type === 'UPDATE_STATUS' && data.value === 'COMPLETED',
  'task-attachment-added': ({ type, data }) => type === 'UPDATE_COMMENTS_ADD' && data.hasAttachment === true,
  'task-checklists': ofTypes(
    'UPDATE_SUBTASKS_ADD',
    'UPDATE_SUBTASKS_REMOVE',
    'UPDATE_SUBTASKS_UPDATE_NAME',
    'UPDATE_SUBTASKS_UPDATE_STATUS',
  ),
  'task-dates': ofTypes(
    'UPDATE_START_AT',
    'UPDATE_DUE_AT',
    'UPDATE_IMPORTANT_DATE_ADD',
    'UPDATE_IMPORTANT_DATE_UPDATE_DATE',
    'UPDATE_IMPORTANT_DATE_REMOVE',
    'UPDATE_IMPORTANT_DATE_UPDATE_NOTES',
  ),
  'task-progress': ofTypes('UPDATE_PERCENT_COMPLETE'),
  'task-notes': ofTypes('UPDATE_NOTES'),
  'task-importance': ofTypes('UPDATE_IMPORTANCE'),
  'task-urgency': ofTypes('UPDATE_URGENCY'),
  'task-milestone': ofTypes('UPDATE_MILESTONE'),
} satisfies Record<string, (item: FeedItem) => boolean>;

export type FeedKind = keyof typeof feedFilters;

/**
 * Looks at own keys only: with `in`, inherited names such as "toString" would count as filters
 * too.
 */
export const isFeedKind = (name: string): name is FeedKind => Object.hasOwn(feedFilters, name);
