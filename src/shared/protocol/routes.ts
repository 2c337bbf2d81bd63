import type { EntityKind, EntityRecord, payloadKeys } from './kinds';
import type { ClientMessageRecord, ServerMessageRecord } from './message';

/** What the client's service access and the local service agree on: every call with its way, request and answer. */

/** The path prefix of each role of the service on its one port. None is the beginning of another. */
export const servicePrefixes = {
  api: '/api',
  auth: '/auth',
  google: '/google',
  evernote: '/evernote',
  webapp: '/app',
  account: '/account',
  realtime: '/realtime',
} as const;
export type ServiceRole = keyof typeof servicePrefixes;

/** Entities under their payload keys, alone and in lists. */
export type EntityPayload = {
  [K in EntityKind as (typeof payloadKeys)[K]['one']]?: EntityRecord<K>;
} & {
  [K in EntityKind as (typeof payloadKeys)[K]['many']]?: EntityRecord<K>[];
};

/** Every answer with entities names the last server message that it contains. */
export type EntityAnswer = EntityPayload & { sequenceNumber: number };
export type PagedAnswer = EntityAnswer & { more: boolean };

/** The word by which a kind is named in paths. Kinds without one can't be fetched alone. */
export const pathWords = {
  TASK: 'tasks',
  GROUP: 'groups',
  PROJECT: 'projects',
  DISCUSSION: 'discussions',
  DISCUSSION_MESSAGE: 'discussion-messages',
  USER: 'users',
  USER_GROUP: 'user-groups',
  ZOOM_MEETING: 'zoom-meetings',
  NOTIFICATION: 'notifications',
  REMINDER: 'reminders',
  DATE_REMINDER: 'date-reminders',
  DEPENDENCY: 'dependencies',
  TASK_FEED_ITEM: 'task-feed-items',
  USER_TASK_DATA: 'user-task-datas',
  PAPER: 'papers',
  PAPER_ITEM: 'paper-items',
  FOLDER: 'folders',
  PROJECT_BOARD: 'project-boards',
  PROJECT_BOARD_ITEM: 'project-board-items',
} as const;

/** Whether a client can ask for single entities of the kind. Meetings are still known under the name of their first kind. */
export const hasAddress = (kind: EntityKind): boolean => kind === 'VIDEO_MEETING' || kind in pathWords;

export interface ServiceError {
  code?: string;
  reasonCode?: string;
  errorText?: string;
  /** The outside service that the error came from. */
  service?: string;
  validationErrors?: string[];
  errorCodes?: string[];
  uploadByteLimit?: number;
}

export interface Route<Request = unknown, Answer = unknown, Params extends string = string> {
  role: ServiceRole;
  method: 'GET' | 'POST';
  /** Segments that begin with ":" are filled with the parameter of that name. */
  path: string;
  /** Types only; never set. */
  types?: { request: Request; answer: Answer; params: Params };
}

/** The call takes or answers nothing. */
export type Nothing = undefined;

type ParamsOf<P extends string> = P extends `${string}/:${infer Name}/${infer Rest}`
  ? Name | ParamsOf<`/${Rest}`>
  : P extends `${string}/:${infer Name}`
    ? Name
    : never;

const get =
  <Request, Answer>() =>
  <P extends string>(role: ServiceRole, path: P): Route<Request, Answer, ParamsOf<P>> => ({
    role,
    method: 'GET',
    path,
  });
const post =
  <Request, Answer>() =>
  <P extends string>(role: ServiceRole, path: P): Route<Request, Answer, ParamsOf<P>> => ({
    role,
    method: 'POST',
    path,
  });

/** What only some services can do, because an outside service or a renderer stands behind it. */
export type Capability =
  | 'SOCIAL_SIGN_IN'
  | 'MARKETING_EMAILS'
  | 'DEMO'
  | 'AI'
  | 'PHOTO_SEARCH'
  | 'GOOGLE_CONTACTS'
  | 'GOOGLE_DRIVE'
  | 'DROPBOX'
  | 'EVERNOTE'
  | 'ZOOM'
  | 'VIDEO_MEETING'
  | 'TAVORELL_IMPORT'
  | 'TVX_IMPORT'
  | 'CSV_EXPORT'
  | 'PDF_EXPORT'
  | 'IMAGE_EXPORT'
  | 'DOC_EXPORT'
  | 'PPT_EXPORT';
export interface StatusAnswer {
  status: 'AVAILABLE';
  /** What is not named here is left out by the screens. A service without the list can do everything. */
  capabilities?: Capability[];
}

export interface RegisterAnswer {
  channelId: string;
  sequenceNumber: number;
}
export interface InitRequest {
  projectIds?: string[];
  paperIds?: string[];
  projectBoardIds?: string[];
  /** Chats that come with what was written last. */
  discussionIds?: string[];
  taskIds?: string[];
  paperItemIds?: string[];
  update?: boolean;
}
export type InitAnswer = EntityAnswer & { undismissedNotificationCount: number };
export interface SyncRequest {
  messages: ClientMessageRecord[];
  numberQueuedMessage: number;
}

export interface SignInAnswer {
  authToken: string;
  nextStep?: string;
  accountTeamInvites?: TeamInvite[];
  zuvoPartnerId?: string;
}
/** The account asks for a second factor before it gives a token. */
export interface SecondFactorAnswer {
  twoFactorAuthFactor: 'SMS' | 'APP';
}
export interface TeamInvite {
  token: string;
  owner: { name: string };
}
export interface Credentials {
  email: string;
  password: string;
  /** The SHA-256 of the token that this computer had before: strangers who guess at passwords are not in its way. */
  formerSignIn?: string;
}
export interface SignupRequest extends Credentials {
  fullname: string;
  language?: string;
  marketingEmails?: boolean;
}
export interface SocialRequest {
  access_token: string;
  language?: string;
  marketingEmails?: boolean;
}
export interface StepAnswer {
  nextStep?: string;
}

/** Whose tasks a list holds. */
interface Assignee {
  assignedUserId?: string;
  assignedAnybody?: boolean;
  assignedNobody?: boolean;
}
interface Boards {
  projectId?: string;
  includeTasksWithoutProjects?: boolean;
}
export interface AllTasksRequest extends Assignee, Boards {
  completedTasks?: 'NONE';
  taskAttribute?: string;
}
export interface ScheduledTasksRequest {
  userId?: string;
  assignedAnybody?: boolean;
  assignedNobody?: boolean;
  taskAttribute: 'startAt' | 'dueAt';
}
export interface ArchivedTasksRequest extends Boards {
  lt?: string | null;
  /** A user id, "anybody" or "nobody". */
  assignedUserId?: string;
  limit?: number;
}
export interface PeopleArchivedTasksRequest {
  userId: string;
  type: 'RECEIVED' | 'SENT';
  lt?: string | null;
}
/** `start` is the position of the first hit of the page, from 1 on. */
export interface SearchTasksRequest extends Boards {
  query: string;
  start: number;
  plannerTasks?: boolean;
}
export interface ProjectStats {
  NOT_STARTED: number;
  IN_PROGRESS: number;
  ON_HOLD: number;
  COMPLETED: number;
  IMPORTANT: number;
  URGENT: number;
  OVERDUE: number;
  ASSIGNED: Record<string, number>;
}
export interface TaskFeedItemsRequest {
  taskId?: string;
  projectId?: string;
  /** The id of the oldest entry that is held. */
  lt?: string | null;
  filter?: string | string[];
  userId?: string;
  gte?: string;
  lte?: string;
}
/** An empty text means "no bound", and for `replyDiscussionMessageId` "replies to nothing". */
export interface DiscussionMessagesRequest {
  lt?: string | null;
  gt?: string | null;
  search?: string;
  replyDiscussionMessageId?: string | null;
  createdByUserIds?: string[];
  categoryId?: string;
  limit?: number;
}
export interface Banner {
  name: string;
  mainText: string;
  actionText: string;
  actionUrl?: string;
}

export interface UploadLocationRequest {
  filename: string;
  filesize: number;
  contentType: string;
  public?: boolean;
  type?: string;
  useV2Upload?: boolean;
}
export interface UploadLocation {
  /** The address that the file will have. */
  url: string;
  /** Where to post it; the other members are text fields that go before the file. */
  form: { url: string } & Record<string, string>;
}
export interface ThumbnailsRequest {
  taskIds?: string[];
  paperItemIds?: string[];
  discussionIds?: string[];
  extraSizes?: string[];
}
/** By entity id, then by attachment id. */
export type ThumbnailsAnswer = Record<
  string,
  Record<string, string | { thumbnailUrl: string; [size: string]: string }>
>;
export interface DuplicateAttachmentRequest {
  attachmentId: string;
  entityId: string;
  entityType: EntityKind;
  isCoverImage?: boolean;
}

export interface ExportAnswer {
  exportJobId: string;
}
export interface ExportFile {
  url: string;
  name: string;
}
export interface ExportPdfRequest {
  file: ExportFile;
  pdfFileName?: string;
  orientation?: string;
  format?: string;
  dimensions?: unknown;
  pages?: unknown;
  showMargin?: boolean;
}
export interface ExportCsvRequest {
  projectId: string;
  includeSubtasks?: boolean;
  includeArchivedTasks?: boolean;
  removeNotesNewlines?: boolean;
}
/** Elements of a whiteboard, with all that they hold, become a new board of this kind and name. */
export interface ExportProjectBoardRequest {
  projectBoardId: string;
  projectBoardItemIds: string[];
  entityType: 'PROJECT' | 'PAPER';
  name: string;
}
type ExportOptions = Record<string, unknown>;

/** A map in the cloud of Tavorell. */
export interface CloudMap {
  id: string;
  filename: string;
  lastModified: string | number;
  previewUrl?: string;
  folderId?: string;
}
export interface CloudFolder {
  id: string;
  name: string;
  parentFolderId?: string;
}
export interface CloudListAnswer {
  accountInfo?: { username: string };
  mindmaps: CloudMap[];
  folders?: { folders: CloudFolder[] };
}

export const routes = {
  register: post<Nothing, RegisterAnswer>()('api', '/v2/register'),
  init: post<InitRequest, InitAnswer>()('api', '/v2/init'),
  sync: post<SyncRequest, Nothing>()('api', '/v2/sync'),
  /** With `more` the answer ends before the range does: the rest is asked for from there. */
  getMessages: get<{ start: number; end?: number }, { messages: ServerMessageRecord[]; more?: boolean }>()(
    'api',
    '/v2/messages',
  ),
  status: get<Nothing, StatusAnswer>()('api', '/v2/status'),
  getServerTime: get<Nothing, { serverTime: string }>()('api', '/v2/server-time'),
  log: post<{ logsString: string }, Nothing>()('api', '/v2/logs'),
  /** An event stream of server messages; the event id is the message's number. */
  realtime: get<{ key?: string }, unknown>()('realtime', '/channels/:channelId'),

  login: post<Credentials, SignInAnswer | SecondFactorAnswer>()('auth', '/login'),
  signup: post<SignupRequest, SignInAnswer>()('auth', '/signup'),
  /**
   * Signs in a guest for the public board that is, or holds, the entity. With the token of a guest of that board it answers the
   * same token.
   */
  visitPublicBoard: post<{ entityId: string }, { authToken: string }>()('auth', '/public-visit'),
  logout: post<Nothing, Nothing>()('auth', '/logout'),
  oneTimeAuth: post<Nothing, { authToken: string }>()('auth', '/one-time-auth'),
  submitDataCollection: post<Record<string, unknown>, StepAnswer>()('auth', '/signup/data-collection'),
  acceptPartnerTerms: post<Nothing, StepAnswer>()('auth', '/signup/partner-terms'),
  /** Ends a step that asks for nothing more. Without a next step it isn't over yet, or the last one. */
  completeSignupStep: post<{ step: string }, StepAnswer>()('auth', '/signup/complete-step'),
  signupGetTeamInvites: get<{ userId: string }, { invites: TeamInvite[] }>()('auth', '/signup/team-invites'),
  signupJoinTeam: post<{ token: string }, Nothing>()('auth', '/signup/join-team'),
  twoFactorAuth: post<Credentials & { token: string }, SignInAnswer>()('auth', '/two-factor'),
  twoFactorAuthRecovery: post<Credentials & { code: string }, SignInAnswer>()('auth', '/two-factor/recovery'),
  resendTwoFactorAuthCode: post<Credentials, Nothing>()('auth', '/two-factor/resend'),
  nativeLogin: post<SocialRequest, SignInAnswer>()('auth', '/native/:provider/login'),
  nativeSignup: post<SocialRequest, SignInAnswer>()('auth', '/native/:provider/signup'),
  getGooglePickerToken: get<Nothing, { authorizeUrl: string } | { accessToken: string; appId: string }>()(
    'auth',
    '/google-picker-token',
  ),

  getAllTasks: get<AllTasksRequest, EntityAnswer>()('api', '/v2/tasks'),
  getTasksByIds: post<{ taskIds: string[] }, EntityAnswer>()('api', '/v2/tasks/by-ids'),
  /** The branches on which the tasks stand. */
  getBranchesOfTasks: post<{ taskIds: string[] }, EntityAnswer>()('api', '/v2/paper-items/by-tasks'),
  getZonedTasks: get<{ userId: string; includeTasksWithoutProjects?: boolean }, EntityAnswer>()(
    'api',
    '/v2/tasks/zoned',
  ),
  getScheduledTasks: get<ScheduledTasksRequest, EntityAnswer>()('api', '/v2/tasks/scheduled'),
  getArchivedTasks: get<ArchivedTasksRequest, PagedAnswer>()('api', '/v2/tasks/archived'),
  getPeopleTasks: post<{ userIds: string[] }, EntityAnswer>()('api', '/v2/tasks/people'),
  getPeopleArchivedTasks: get<PeopleArchivedTasksRequest, PagedAnswer>()('api', '/v2/tasks/people-archived'),
  searchTasks: get<SearchTasksRequest, PagedAnswer>()('api', '/v2/tasks/search'),
  searchPaperItems: get<{ query: string; start: number; paperId?: string }, PagedAnswer>()(
    'api',
    '/v2/paper-items/search',
  ),
  searchProjectBoardItems: get<{ query: string; start: number; projectBoardId?: string }, PagedAnswer>()(
    'api',
    '/v2/project-board-items/search',
  ),
  getTaskThumbnailUrls: get<ThumbnailsRequest, ThumbnailsAnswer>()('api', '/v2/tasks/thumbnail-urls'),
  getPaperItemThumbnailUrls: get<ThumbnailsRequest, ThumbnailsAnswer>()('api', '/v2/paper-items/thumbnail-urls'),
  getDiscussionThumbnailUrls: get<ThumbnailsRequest, ThumbnailsAnswer>()('api', '/v2/discussions/thumbnail-urls'),
  getTaskFeedItems: get<TaskFeedItemsRequest, PagedAnswer>()('api', '/v2/task-feed-items'),
  getTaskFeedItemsByIds: post<{ taskFeedItemIds: string[] }, EntityAnswer>()('api', '/v2/task-feed-items/by-ids'),
  getNotifications: get<{ dismissed?: boolean; lt?: string | null }, PagedAnswer>()('api', '/v2/notifications'),
  getPulse: get<Nothing, EntityAnswer>()('api', '/v2/pulse'),
  getExportJobs: get<Nothing, EntityAnswer>()('api', '/v2/export-jobs'),
  getImportJobs: get<Nothing, EntityAnswer>()('api', '/v2/import-jobs'),
  getBanners: get<Nothing, { banners: Banner[] }>()('api', '/v2/banners'),

  getUploadLocation: post<UploadLocationRequest, UploadLocation>()('api', '/v2/upload-locations'),
  duplicateAttachment: post<DuplicateAttachmentRequest, { newUrl: string }>()('api', '/v2/attachments/duplicate'),
  getImage: get<{ id: string; entityType: EntityKind; entityId: string }, unknown>()('api', '/v2/images'),

  addUserContacts: post<{ contactEmails: string[]; customInviteMessage?: string; assignToTaskId?: string }, Nothing>()(
    'api',
    '/v2/user-contacts',
  ),
  updateUserName: post<{ fullname: string }, Nothing>()('api', '/v2/update-user-fullname'),
  updateMarketingEmailsV2: post<{ marketingEmails: boolean }, Nothing>()('api', '/v2/update-marketing-emails-v2'),
  checkForPublicVisibility: get<Nothing, boolean>()('api', '/public/:word/:id/public-visibility'),

  exportCSV: post<ExportCsvRequest, ExportAnswer>()('api', '/v2/export/csv'),
  exportPDF: post<ExportPdfRequest, ExportAnswer>()('api', '/v2/export/pdf'),
  exportImage: post<ExportOptions, ExportAnswer>()('api', '/v2/export/image'),
  exportWebappRenderer: post<ExportOptions, ExportAnswer>()('api', '/v2/export/renderer'),
  exportDoc: post<ExportOptions, ExportAnswer>()('api', '/v2/export/doc'),
  exportPPT: post<ExportOptions, ExportAnswer>()('api', '/v2/export/ppt'),
  exportProjectBoard: post<ExportProjectBoardRequest, ExportAnswer>()('api', '/v2/export/project-board'),
  importTvx: post<{ tvxFiles: ExportFile[] }, Nothing>()('api', '/v2/import/tvx'),
  importTavorellCloudGetMindmaps: get<Nothing, CloudListAnswer>()('api', '/v2/import/tavorell-cloud/mindmaps'),
  importTavorellCloudLogout: post<Nothing, Nothing>()('api', '/v2/import/tavorell-cloud/logout'),
  importTavorellCloudLogin: post<{ username: string; password: string }, Nothing>()(
    'api',
    '/v2/import/tavorell-cloud/login',
  ),
  importTavorellCloudImportMindmaps: post<{ mindmapIds: string[] }, Nothing>()(
    'api',
    '/v2/import/tavorell-cloud/import-mindmaps',
  ),
  unsplashSearch: get<
    { searchTerm: string; page: number },
    { total: number; total_pages: number; results: unknown[] }
  >()('api', '/v2/unsplash/search'),
  unsplashDownload: post<{ unsplashImageId: string }, Nothing>()('api', '/v2/unsplash/download'),
  createZoomMeeting: post<Record<string, unknown>, Record<string, unknown>>()('api', '/v2/zoom-meetings'),
  finishZoomMeeting: post<Nothing, Nothing>()('api', '/v2/zoom-meetings/:id/finish'),

  getGoogleContacts: get<Nothing, { authorizeUrl?: string; contacts?: { email: string; fullname: string }[] }>()(
    'google',
    '/get-google-contacts',
  ),
  getNotebooks: get<Nothing, { notebooks: unknown[] }>()('evernote', '/get-evernote-notebooks'),
  checkMapping: post<Nothing, Nothing>()('evernote', '/check-evernote-mapping/:noteGuid'),
  sendToEvernote: post<Nothing, Nothing>()('evernote', '/tasks/:taskId/send-to-evernote/:notebookId'),

  // Ways with a word for the kind come last: the fixed ones above win.
  getDiscussionMessages: get<DiscussionMessagesRequest, PagedAnswer>()(
    'api',
    '/v2/discussions/:id/discussion-messages',
  ),
  getProjectStats: get<Nothing, { stats: ProjectStats }>()('api', '/v2/projects/:id/stats'),
  getOrCreateLinkedProject: post<Nothing, EntityAnswer>()('api', '/v2/papers/:id/linked-project'),
  updatePublicBoardPassword: post<{ password: string }, Nothing>()('api', '/v2/:word/:id/public-password'),
  authenticatePublicBoard: post<{ password: string }, Nothing>()('api', '/v2/:word/:id/public-auth'),
  getDownloadLocation: get<{ extraSizes: string[] | null }, { url: string }>()(
    'api',
    '/v2/:word/:id/attachments/:attachmentId/url',
  ),
  getEntity: get<Nothing, EntityAnswer>()('api', '/v2/:word/:id'),
} as const satisfies Record<string, Route>;

export type RouteName = keyof typeof routes;
type TypesOf<N extends RouteName> = NonNullable<(typeof routes)[N]['types']>;
export type RequestOf<N extends RouteName> = TypesOf<N>['request'];
export type AnswerOf<N extends RouteName> = TypesOf<N>['answer'];
export type PathParamsOf<N extends RouteName> = Record<TypesOf<N>['params'], string>;

/** The path of a call below the address of its role. */
export function routePath<N extends RouteName>(name: N, params: PathParamsOf<N>): string {
  const values: Readonly<Record<string, string>> = params;
  return routes[name].path.replaceAll(/:(\w+)/g, (_, param: string) => {
    const value = values[param];
    if (value === undefined) throw new Error(`${name} needs the path parameter "${param}"`);
    return encodeURIComponent(value);
  });
}
