import type { DateReminderFields } from './fields/date_reminder';
import type { DependencyFields } from './fields/dependency';
import type { DiscussionFields } from './fields/discussion';
import type { DiscussionMessageFields } from './fields/discussion_message';
import type { ExportJobFields } from './fields/export_job';
import type { FolderFields } from './fields/folder';
import type { FrogFields } from './fields/frog';
import type { GroupFields } from './fields/group';
import type { ImportJobFields } from './fields/import_job';
import type { NotificationFields } from './fields/notification';
import type { PaperFields } from './fields/paper';
import type { PaperItemFields } from './fields/paper_item';
import type { ProjectFields } from './fields/project';
import type { ProjectBoardFields } from './fields/project_board';
import type { ProjectBoardItemFields } from './fields/project_board_item';
import type { ReminderFields } from './fields/reminder';
import type { TaskFields } from './fields/task';
import type { TaskFeedItemFields } from './fields/task_feed_item';
import type { UserFields } from './fields/user';
import type { UserGroupFields } from './fields/user_group';
import type { UserTaskDataFields } from './fields/user_task_data';
import type { VideoMeetingFields } from './fields/video_meeting';

/** Every entity kind with the fields that it stores besides the common ones. */
export interface EntityFields {
  USER: UserFields;
  USER_GROUP: UserGroupFields;
  VIDEO_MEETING: VideoMeetingFields;
  PROJECT: ProjectFields;
  PAPER: PaperFields;
  PROJECT_BOARD: ProjectBoardFields;
  DISCUSSION: DiscussionFields;
  DISCUSSION_MESSAGE: DiscussionMessageFields;
  GROUP: GroupFields;
  TASK: TaskFields;
  NOTIFICATION: NotificationFields;
  TASK_FEED_ITEM: TaskFeedItemFields;
  REMINDER: ReminderFields;
  DATE_REMINDER: DateReminderFields;
  DEPENDENCY: DependencyFields;
  USER_TASK_DATA: UserTaskDataFields;
  PAPER_ITEM: PaperItemFields;
  IMPORT_JOB: ImportJobFields;
  EXPORT_JOB: ExportJobFields;
  FOLDER: FolderFields;
  PROJECT_BOARD_ITEM: ProjectBoardItemFields;
  FROG: FrogFields;
}

export type EntityKind = keyof EntityFields;

/** What every entity has, whatever its kind. Instants are ISO 8601 texts in UTC with milliseconds, by the clock of the service. */
export interface CommonFields {
  _id: string;
  version: number;
  createdAt: string;
  deleted: boolean;
  deletedBy: string | null;
  deletedAt: string | null;
}

/** A whole entity of one kind as it is stored and sent. */
export type EntityRecord<K extends EntityKind = EntityKind> = CommonFields & EntityFields[K];

type NameIn<R> = R extends readonly unknown[] ? never : R extends object ? keyof R & string : never;
/** What a record holds under a name, or any of several that have it. */
export type ValueIn<R, N> = R extends object ? (N extends keyof R ? R[N] : never) : never;
/** One record for several: each name holds what it may hold in any of them. */
export type Merged<R> = { [N in NameIn<R>]: ValueIn<R, N> };

type Fields = Merged<EntityRecord>;
/** Into records whose names are known. */
type Way = {
  [N in keyof Fields]: string extends NameIn<Fields[N]> ? never : `${N}/${NameIn<Fields[N]>}`;
}[keyof Fields];
type Ways = { [W in Way]: W extends `${infer N extends keyof Fields}/${infer M}` ? ValueIn<Fields[N], M> : never };

/** What can be edited: the fields of all kinds, and the ways into their records ("presentation/followers"). */
export interface AnyFields extends Fields, Ways {}

/** What several people write in at the same time. Whoever merely replaced it would wipe what others have written since. */
const sharedTexts = [
  'notes',
  'richNotes',
  'description',
  'caption',
  'plainText',
] as const satisfies (keyof AnyFields)[];
export const isSharedText = (name: string): boolean => (sharedTexts as readonly string[]).includes(name);
/** Where something stands: its place, and what that is measured from. */
const places = [
  'relative',
  'position',
  'listPosition',
  'parentId',
  'paperId',
  'projectBoardId',
  'controlPoints',
  'coverImage/position',
  'coverImage/rotation',
] as const satisfies (keyof AnyFields)[];
export const isPlace = (name: string): boolean => (places as readonly string[]).includes(name);
/** All else: what is set as a whole. */
export type Replaceable<R = AnyFields> = Omit<R, (typeof sharedTexts)[number]>;

/** How each kind is named in the answers of the service, alone and in a list. Users come first: boards refer to them. */
export const payloadKeys = {
  USER: { one: 'user', many: 'users' },
  USER_GROUP: { one: 'userGroup', many: 'userGroups' },
  VIDEO_MEETING: { one: 'videoMeeting', many: 'videoMeetings' },
  PROJECT: { one: 'project', many: 'projects' },
  PAPER: { one: 'paper', many: 'papers' },
  PROJECT_BOARD: { one: 'projectBoard', many: 'projectBoards' },
  DISCUSSION: { one: 'discussion', many: 'discussions' },
  DISCUSSION_MESSAGE: { one: 'discussionMessage', many: 'discussionMessages' },
  GROUP: { one: 'group', many: 'groups' },
  TASK: { one: 'task', many: 'tasks' },
  NOTIFICATION: { one: 'notification', many: 'notifications' },
  TASK_FEED_ITEM: { one: 'taskFeedItem', many: 'taskFeedItems' },
  REMINDER: { one: 'reminder', many: 'reminders' },
  DATE_REMINDER: { one: 'dateReminder', many: 'dateReminders' },
  DEPENDENCY: { one: 'dependency', many: 'dependencies' },
  USER_TASK_DATA: { one: 'userTaskData', many: 'userTaskDatas' },
  PAPER_ITEM: { one: 'paperItem', many: 'paperItems' },
  IMPORT_JOB: { one: 'importJob', many: 'importJobs' },
  EXPORT_JOB: { one: 'exportJob', many: 'exportJobs' },
  FOLDER: { one: 'folder', many: 'folders' },
  PROJECT_BOARD_ITEM: { one: 'projectBoardItem', many: 'projectBoardItems' },
  FROG: { one: 'frog', many: 'frogs' },
} as const satisfies Record<EntityKind, { one: string; many: string }>;

export const isEntityKind = (value: unknown): value is EntityKind =>
  typeof value === 'string' && Object.hasOwn(payloadKeys, value);

export const entityKinds: readonly EntityKind[] = Object.keys(payloadKeys).filter(isEntityKind);

/** The kind names as a table, for code that reads better with them: `Types.TASK`. */
export const Types = Object.fromEntries(entityKinds.map((kind) => [kind, kind])) as { [K in EntityKind]: K };
