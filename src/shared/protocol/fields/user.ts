import type { DefaultPermissions } from '../permissions';
import type { RemindBeforeType } from './date_reminder';
import type { CompletedFilterType, DependencyFilterType } from './task';

/** A person who was invited and has no account yet is pending; visitors of public boards are anonymous. */
export const UserStatuses = {
  ACTIVE: 'ACTIVE',
  PENDING: 'PENDING',
  ANONYMOUS: 'ANONYMOUS',
  /** The account under which boards are only drawn, for exports. */
  RENDERER: 'RENDERER',
} as const;
export type UserStatus = keyof typeof UserStatuses;

export const ContactStatuses = { CURRENT: 'CURRENT', PENDING: 'PENDING' } as const;
export type ContactStatus = keyof typeof ContactStatuses;

/** Colour themes of an account or of one task board. */
export const Themes = { DEFAULT: 'DEFAULT', CLASSIC: 'CLASSIC', OUTLINE: 'OUTLINE', NEON: 'NEON', VEY: 'VEY' } as const;
export type Theme = keyof typeof Themes;

export const EvernoteStatuses = {
  AUTHORIZED: 'AUTHORIZED',
  REAUTHENTICATE: 'REAUTHENTICATE',
  NOT_AUTHORIZED: 'NOT_AUTHORIZED',
} as const;
export type EvernoteStatus = keyof typeof EvernoteStatuses;

export const EarlyAdopterTypes = { TVL_JUN_2019: 'TVL_JUN_2019' } as const;
export type EarlyAdopterType = keyof typeof EarlyAdopterTypes;

export const PresenceStatusTypes = { ONLINE: 'ONLINE', AWAY: 'AWAY', BUSY: 'BUSY', OFFLINE: 'OFFLINE' } as const;
export type PresenceStatusType = keyof typeof PresenceStatusTypes;

/** When a chosen presence status ends. */
export const PresenceClearTypes = {
  NEVER: 'NEVER',
  HALF_HOUR: 'HALF_HOUR',
  ONE_HOUR: 'ONE_HOUR',
  TODAY: 'TODAY',
  THIS_WEEK: 'THIS_WEEK',
  CUSTOM: 'CUSTOM',
} as const;
export type PresenceClearType = keyof typeof PresenceClearTypes;

/** The step at which an account's sign-up stands. */
export const SignupSteps = {
  ACCOUNT_CREATION: 'ACCOUNT_CREATION',
  PARTNER_TERMS_AGREEMENT: 'PARTNER_TERMS_AGREEMENT',
  DATA_COLLECTION: 'DATA_COLLECTION',
  EMAIL_CONFIRMATION: 'EMAIL_CONFIRMATION',
  JOIN_TEAM: 'JOIN_TEAM',
} as const;
export type SignupStep = keyof typeof SignupSteps;

/** What only some accounts may do. */
export type Feature = 'INTERNAL_DOCUMENT_PREVIEWS' | 'INTERNAL_TEMPLATE_PUBLISHING';
/** Older elements of the screens, which only accounts that name them have. */
export type LegacyFeature = 'SCHEDULE' | 'URGENCY_LISTS' | 'EFFORT' | 'ALL_TASKS_USER_PICKER';

/** One person that the user works with, with the user's own marks. */
export interface ContactEntry {
  userId: string;
  status: ContactStatus;
  hidden?: boolean;
  favourite?: boolean;
  lastInteractedAt?: string | null;
  resentInviteAt?: string | null;
  /** Tasks that the contact gave to the user, and tasks that the user gave to the contact. */
  receivedLastUpdatedAt?: string | null;
  receivedLastViewedAt?: string | null;
  sentLastUpdatedAt?: string | null;
  sentLastViewedAt?: string | null;
}

/** The user's own state of one chat. */
export interface UserDiscussionEntry {
  closedAt?: string | null;
  lastSeenDiscussionMessageCreatedAt?: string | null;
  favourite?: boolean;
  lastInteractedAt?: string | null;
}

export interface FolderSettings {
  favorite?: boolean;
  lastOpenedAt?: string | null;
}

/** What a person chose for one board of any kind. */
export interface BoardSettings {
  lastOpenedAt?: string | null;
  showCreatorAvatars?: boolean;
  presenterActive?: boolean;
  presenterSlides?: { models: string[] }[];
  /** The task board that is shown beside a map or whiteboard. */
  taskBarProjectId?: string | null;
  hasAutoShownLimitedAccessTooltip?: boolean;
  lastZoom?: number;
  /** Ids of the items that were selected. */
  lastSelected?: string[];
}

export interface PaperSettings extends BoardSettings {
  showIdeaBank?: boolean;
  autohide?: boolean;
  /** Ids of the bookmarked items in their order. */
  bookmarks?: string[];
  bookmarksActive?: boolean;
}

export interface ProjectSettings extends BoardSettings {
  /** Nothing: the board follows the theme of the account. */
  theme?: Theme | null;
  /** Of the canvas; only the theme VEY shows it. */
  backgroundColor?: string | null;
  orderTasksBy?: 'custom' | 'date';
  lastSeenProjectFeedItemId?: string;
  groupsCollapsedInCanvas?: string[];
  groupsCollapsedInWorkflow?: string[];
  groupsHiddenInWorkflow?: string[];
}

export interface ProjectBoardSettings extends BoardSettings {
  hideToolbarText?: boolean;
}

/** Choices that hold everywhere. Each is absent until the person makes it. */
export interface UserSettings {
  defaultFontFamily?: string;
  /** The view in which task boards open, named as in the address. */
  defaultProjectView?: string;
  autoArchiveTasks?: boolean;
  alwaysAssignUserToTask?: boolean;
  daysToShowCompletedTasks?: number;
  createDefaultDateReminders?: boolean;
  defaultRemindBeforeDuration?: number;
  defaultRemindBeforeType?: RemindBeforeType;
  defaultRemindBeforeAllDayDuration?: number;
  defaultRemindBeforeAllDayType?: RemindBeforeType;
  /** "HH:mm" */
  defaultRemindBeforeAllDayAtTime?: string;
  /** 0: the wheel zooms a canvas, 1: it scrolls. Older records hold it as text. */
  navigationMode?: number | string;
  canvasAutoLayout?: boolean;
  centreSelected?: boolean;
  /** The planner: a user id, "anybody" or "nobody". */
  allTasksUserFilter?: string;
  calendarViewBy?: 'startAt' | 'dueAt';
  orderTasksBy?: 'custom' | 'date';
  preSelectedProject?: string | null;
  tagsMustMatchAll?: boolean;
  keywordsMustMatchAll?: boolean;
  assigneesMustMatchAll?: boolean;
  folderSortBy?: 'ALPHABETICAL' | 'RECENTLY_OPENED' | 'RECENTLY_CREATED' | 'RECENTLY_UPDATED';
  folderSortDirection?: 'ASC' | 'DESC';
  importTemplateIntoProjectAssignUserToTasks?: boolean;
  peopleSortBy?: string;
  /** Names of the banners that the person closed. */
  dismissedBanners?: string[];
}

/** What the client may log, set by the service. */
export interface ClientLogsConfig {
  saveToLocalStorage?: boolean;
  sendToServer?: boolean;
  logPerformanceEntries?: boolean;
  logMemory?: boolean;
}

/** Other people's records hold the name, the address, the avatar and the presence only. */
export interface UserFields {
  fullname: string;
  /** In lower case. */
  email: string;
  status: UserStatus;
  avatarUrl: string | null;
  avatarPalette: string | null;
  lastActiveAt: string | null;
  presenceStatusType: PresenceStatusType;
  presenceStatusText: string;
  presenceStatusClearType: PresenceClearType;
  presenceStatusClearAt: string | null;
  jobTitle?: string | null;

  language?: string;
  timezone?: string | null;
  /** Only of a renderer: the person who asked for the picture. */
  rendersFor?: string;
  weekStartDay?: number;
  theme: Theme | null;
  settings: UserSettings;
  contacts: ContactEntry[];
  /** By chat id. */
  discussions: Record<string, UserDiscussionEntry>;
  /** When tasks that the user gave to anybody changed last, and when the user last looked at them. */
  sentLastUpdatedAt?: string | null;
  sentLastViewedAt?: string | null;
  /** The order of the boards in the user's lists. */
  paperSettings: { paperId: string; listPosition: number }[];
  projectSettings: { projectId: string; listPosition: number }[];
  projectBoardSettings: { projectBoardId: string; listPosition: number }[];
  /** By board or folder id. */
  paperSettings2: Record<string, PaperSettings>;
  projectSettings2: Record<string, ProjectSettings>;
  projectBoardSettings2: Record<string, ProjectBoardSettings>;
  folderSettings2: Record<string, FolderSettings>;
  /** Public boards of other people that the user has opened. */
  publicPapers: { paperId: string; addedAt: string }[];
  publicProjects: { projectId: string; addedAt: string }[];
  publicProjectBoards: { projectBoardId: string; addedAt: string }[];
  /** Keys of the notices and tours that the user has seen. */
  seenInfoMessages: string[];
  tags: string[];
  'task-dependency-filter'?: DependencyFilterType;
  'project-completed-filter'?: CompletedFilterType;
  defaultPermissions?: Partial<DefaultPermissions>;
  defaultAllowWorkflowSubCategories?: boolean;

  signupStep: SignupStep | null;
  /** The owner of the user's team. */
  teamOwner: string | null;
  /** What the service tells about the team's account plan. */
  team?: { size?: number; members?: { userId: string }[] } | null;
  zuvoPartnerId: string | null;
  evernoteStatus: EvernoteStatus;
  earlyAdopterType?: EarlyAdopterType | null;
  migrated?: boolean;
  needToUpdateMarketingEmailsV2: boolean;
  clientLogsConfig?: ClientLogsConfig;
  /** Names of rights that only some accounts have, and of older screen elements that an account keeps. */
  features?: string[];
  legacyFeatures?: string[];

  completedTasksAchievementShow: boolean;
  completedTasksAchievementCurrentCount: number;
  completedTasksAchievementDismissedCount: number;
  completedTasksAchievementCurrentChangeUserId?: string | null;
  completedTasksAchievementCurrentChangeTaskId?: string | null;
  completedTasksAchievementShareTokens?: { token: string; count: number }[];
}

/** What a person's record begins with, before anybody has written into it. */
export const userDefaults = (): UserFields => ({
  fullname: '',
  email: '',
  status: 'ACTIVE',
  avatarUrl: null,
  avatarPalette: null,
  lastActiveAt: null,
  presenceStatusType: 'ONLINE',
  presenceStatusText: '',
  presenceStatusClearType: 'NEVER',
  presenceStatusClearAt: null,
  timezone: null,
  theme: null,
  settings: {},
  contacts: [],
  discussions: {},
  paperSettings: [],
  projectSettings: [],
  projectBoardSettings: [],
  paperSettings2: {},
  projectSettings2: {},
  projectBoardSettings2: {},
  folderSettings2: {},
  publicPapers: [],
  publicProjects: [],
  publicProjectBoards: [],
  seenInfoMessages: [],
  tags: [],
  signupStep: null,
  teamOwner: null,
  zuvoPartnerId: null,
  evernoteStatus: 'NOT_AUTHORIZED',
  needToUpdateMarketingEmailsV2: false,
  completedTasksAchievementShow: true,
  completedTasksAchievementCurrentCount: 0,
  completedTasksAchievementDismissedCount: 0,
});
