import type { ReactionEntry } from './reaction';

const types = [
  'CREATE',
  'UPDATE_COMMENTS_ADD',
  'UPDATE_DUE_AT',
  'UPDATE_GROUP_ID',
  'UPDATE_IMPORTANCE',
  'UPDATE_URGENCY',
  'UPDATE_NAME',
  'UPDATE_NOTES',
  'UPDATE_PROJECT_ID',
  'UPDATE_PROJECT_ID_SOURCE',
  'UPDATE_START_AT',
  'UPDATE_STATUS',
  'UPDATE_PERCENT_COMPLETE',
  'UPDATE_COVER_IMAGE',
  'UPDATE_SIZE',
  'UPDATE_SUBTASKS_ADD',
  'UPDATE_SUBTASKS_REMOVE',
  'UPDATE_SUBTASKS_UPDATE_STATUS',
  'UPDATE_SUBTASKS_UPDATE_NAME',
  'UPDATE_TAGS_ADD',
  'UPDATE_TAGS_REMOVE',
  'UPDATE_ASSIGNED_ADD',
  'UPDATE_ASSIGNED_REMOVE',
  'DEPENDENCY_CREATE',
  'UPDATE_ACTION_ZONE',
  'UPDATE_ACTION_ZONE_REMOVE',
  'UPDATE_IMPORTANT_DATE_ADD',
  'UPDATE_IMPORTANT_DATE_REMOVE',
  'UPDATE_IMPORTANT_DATE_UPDATE_DATE',
  'UPDATE_IMPORTANT_DATE_UPDATE_NOTES',
  'PROJECT_CREATE',
  'UPDATE_MEMBER_ADD',
  'UPDATE_MEMBER_REMOVE',
  'GROUP_CREATE',
  'GROUP_UPDATE_NAME',
  'GROUP_DELETE',
  'UPDATE_PROJECT_ARCHIVED',
  'UPDATE_PROJECT_DESCRIPTION',
  'UPDATE_MILESTONE',
] as const;
export type TaskFeedItemType = (typeof types)[number];

/** What an entry of a task's or task board's history records. */
export const TaskFeedItemTypes = Object.fromEntries(types.map((type) => [type, type])) as {
  [K in TaskFeedItemType]: K;
};

/** The author as known when the entry was written, for readers who don't hold that person's record. */
export interface TaskFeedItemUser {
  _id: string;
  fullname?: string;
  email?: string;
  avatarUrl?: string | null;
  avatarPalette?: string | null;
}

export interface TaskFeedItemData {
  /** The new value, or the id of the thing concerned. */
  value?: unknown;
  oldValue?: unknown;
  /** Entity markup of the members concerned. */
  userEntitiesXml?: string[];
  hasAttachment?: boolean;
}

/** Written by the service only; a client changes nothing but `reactions`. */
export interface TaskFeedItemFields {
  /** Null only in a bad record. */
  type: TaskFeedItemType | null;
  /** Null for a change of the board itself. */
  taskId: string | null;
  projectId: string | null;
  data: TaskFeedItemData;
  user: TaskFeedItemUser;
  /** Entity markup, for kinds without a text of the client's own. */
  text: string;
  reactions: ReactionEntry[];
  likes?: unknown[];
}
