import type { PermissionMap } from '../permissions';
import type { AttachmentEntry, CommentEntry, CoverImage, Point } from './entries';
import type { UserDate } from './user_date';

export const Statuses = {
  NOT_STARTED: 'NOT_STARTED',
  IN_PROGRESS: 'IN_PROGRESS',
  ON_HOLD: 'ON_HOLD',
  COMPLETED: 'COMPLETED',
  ARCHIVED: 'ARCHIVED',
} as const;
export type Status = keyof typeof Statuses;

/** The columns of the planner, in their order. */
export const Zones = { NOW: 'NOW', NEXT: 'NEXT', LATER: 'LATER' } as const;
export type Zone = keyof typeof Zones;

/** Stands for "not planned" where a zone is chosen; never stored. */
export const UnscheduledZone = 'UNSCHEDULED';
export type ZoneChoice = Zone | typeof UnscheduledZone;

export const Importances = { NORMAL: 'NORMAL', HIGH: 'HIGH', VHIGH: 'VHIGH' } as const;
export type Importance = keyof typeof Importances;

export const Urgencies = { NORMAL: 'NORMAL', HIGH: 'HIGH', VHIGH: 'VHIGH' } as const;
export type Urgency = keyof typeof Urgencies;

export const Sizes = { SMALL: 'SMALL', MEDIUM: 'MEDIUM', LARGE: 'LARGE' } as const;
export type Size = keyof typeof Sizes;

/** `NEVER` is a choice only: a task that does not repeat stores no rule. */
export const RepeatTypes = {
  NEVER: 'NEVER',
  DAY: 'DAY',
  WEEKDAY: 'WEEKDAY',
  WEEK: 'WEEK',
  MONTH: 'MONTH',
  YEAR: 'YEAR',
} as const;
export type RepeatType = keyof typeof RepeatTypes;

export const SubtaskStatuses = { NOT_STARTED: 'NOT_STARTED', COMPLETED: 'COMPLETED' } as const;
export type SubtaskStatus = keyof typeof SubtaskStatuses;

export const FollowerReasons = { AUTHOR: 'AUTHOR', ASSIGNED: 'ASSIGNED', SUBSCRIBED: 'SUBSCRIBED' } as const;
export type FollowerReason = keyof typeof FollowerReasons;

/** Which dependency links the board's canvas shows. */
export const DependencyFilterTypes = {
  HIDE_ALL: 'HIDE_ALL',
  SHOW_ALL: 'SHOW_ALL',
  SELECTED_SUCCESSORS: 'SELECTED_SUCCESSORS',
  SELECTED_PREDECESSORS: 'SELECTED_PREDECESSORS',
  SELECTED_ALL: 'SELECTED_ALL',
} as const;
export type DependencyFilterType = keyof typeof DependencyFilterTypes;

/** Which completed tasks a board shows. */
export const CompletedFilterTypes = {
  HIDE_ALL: 'HIDE_ALL',
  SHOW_TODAY: 'SHOW_TODAY',
  SHOW_ALL: 'SHOW_ALL',
} as const;
export type CompletedFilterType = keyof typeof CompletedFilterTypes;

export interface Assignment {
  userId: string;
  byUserId: string;
  /** Old records lack it. */
  addedAt?: string;
}

export interface Follower {
  userId: string;
  reason?: FollowerReason;
}

export interface Subtask {
  _id: string;
  addedBy: string;
  addedAt: string;
  name: string;
  status: SubtaskStatus;
  listPosition: number;
}

export interface RepeatRule {
  type: RepeatType;
  /** Every so many units. */
  frequency: number;
  /** The due date with which the rule was set. */
  start: UserDate;
}

export interface ImportantDateEntry {
  _id: string;
  notes: string;
  startAt: UserDate;
  endAt: UserDate | null;
}

export interface TaskCoverImage extends CoverImage {
  hideTaskName?: boolean;
}

/** A user's places in the planner, by start date and by due date. */
export interface ScheduleEntry {
  listPosition?: number | null;
  dueAtListPosition?: number | null;
}

export interface ZoneEntry {
  zone: Zone;
  listPosition?: number | null;
}

export interface TaskFields {
  name: string;
  notes: string;
  /** HTML; when set it wins over `notes`. */
  richNotes: string | null;
  position: Point | null;
  status: Status;
  percentComplete: number;
  tags: string[];
  assigned: Assignment[];
  followers: Follower[];
  subtasks: Subtask[];
  attachments: AttachmentEntry[];
  groupId: string | null;
  projectId: string | null;
  projectListPosition: number | null;
  urgencyListPosition: number | null;
  /** By user id. */
  schedule: Record<string, ScheduleEntry>;
  /** By user id. */
  zones: Record<string, ZoneEntry>;
  completedAt: string | null;
  completedBy: string | null;
  importance: Importance;
  urgency: Urgency;
  dueAt: UserDate | null;
  repeats: RepeatRule | null;
  startAt: UserDate | null;
  importantDates: ImportantDateEntry[];
  comments: CommentEntry[];
  coverImage: TaskCoverImage | null;
  size: Size;
  congrats: { userId: string; addedAt: string }[];
  /** Which completers have seen the congratulations, by user id. */
  congratsSeen: Record<string, boolean>;
  milestone: boolean;
  userIdEditingRichNotes: string | null;
  createdBy?: string;
  archivedAt?: string | null;
  archivedBy?: string | null;
  /** Only on a task without a board; otherwise the board's map counts. */
  permissions?: PermissionMap;
  /**
   * By user id, since it left its board for none: true for whoever took it off, and false for those of its people who didn't see it
   * any more by then. The service writes it.
   */
  keepers?: Record<string, boolean>;
}

export const taskDefaults = (): TaskFields => ({
  name: '',
  notes: '',
  richNotes: null,
  position: null,
  status: 'NOT_STARTED',
  percentComplete: 0,
  tags: [],
  assigned: [],
  followers: [],
  subtasks: [],
  attachments: [],
  groupId: null,
  projectId: null,
  projectListPosition: null,
  urgencyListPosition: null,
  schedule: {},
  zones: {},
  completedAt: null,
  completedBy: null,
  importance: 'NORMAL',
  urgency: 'NORMAL',
  dueAt: null,
  repeats: null,
  startAt: null,
  importantDates: [],
  comments: [],
  coverImage: null,
  size: 'MEDIUM',
  congrats: [],
  congratsSeen: {},
  milestone: false,
  userIdEditingRichNotes: null,
});
