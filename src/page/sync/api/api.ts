/*
 * Offers the service's calls to the page. Calls that need no code of their own are listed in a
 * table with the handling they get, and clientOf makes the base class from it. The class adds the
 * calls that reshape their arguments, choose a route by entity type or set special options. These
 * end in `this.call`, directly or through one another, hand back its RequestHandle and pass the
 * result to `done`. An entity type that has no route throws at once, before a request starts.
 */
import type { BoardKind } from '../../../shared/derive/permissions';
import type { EntityKind } from '../../../shared/protocol/kinds';
import {
  type AnswerOf,
  type DiscussionMessagesRequest,
  pathWords,
  type RequestOf,
  type RouteName,
  type ThumbnailsRequest,
} from '../../../shared/protocol/routes';
import { Events } from '../../base/halvoran/events';
import { calculateServerTime } from '../../base/server_time/server_time';
import type { Done, RequestHandle } from '../service_types';
import type { AnswerBody } from './common';
import { bare, clientOf, long, ordinary, shownByCaller } from './operations';

type DoneOf<N extends RouteName> = Done<AnswerBody<AnswerOf<N>>>;

/**
 * `K` narrows the kinds only at compile time, which is why methods that need a path word look the
 * kind up again at run time.
 */
interface Entity<K extends string = EntityKind> {
  entityType: K;
  entityId: string;
}
export type AttachmentHolderKind = 'TASK' | 'PAPER_ITEM' | 'PROJECT_BOARD_ITEM' | 'DISCUSSION' | 'EXPORT_JOB';

/** What is searched; "PLANNER" when the planner is on screen. */
export interface SearchParent {
  type: EntityKind | 'PLANNER';
  /**
   * Null or undefined means that the search is not narrowed to one board.
   */
  id: string | null | undefined;
}

/**
 * Also decides in getEntity which kinds count as boards, so a kind added here is fetched as a long
 * call there.
 */
const boardWords = {
  PAPER: pathWords.PAPER,
  PROJECT_BOARD: pathWords.PROJECT_BOARD,
  PROJECT: pathWords.PROJECT,
};
/** The files of an export are addressed as its attachments. */
const attachmentHolderWords = {
  TASK: pathWords.TASK,
  PAPER_ITEM: pathWords.PAPER_ITEM,
  PROJECT_BOARD_ITEM: pathWords.PROJECT_BOARD_ITEM,
  DISCUSSION: pathWords.DISCUSSION,
  EXPORT_JOB: 'export-jobs',
};

const operations = clientOf({
  // A refusal must not start the reload that it would end.
  register: shownByCaller,
  init: { ...shownByCaller, ...long },
  sync: ordinary,
  status: bare,
  getServerTime: ordinary,
  log: ordinary,
  getAllTasks: long,
  getZonedTasks: ordinary,
  getScheduledTasks: long,
  getArchivedTasks: ordinary,
  getPeopleTasks: long,
  getPeopleArchivedTasks: ordinary,
  getTaskFeedItems: ordinary,
  getNotifications: ordinary,
  getPulse: ordinary,
  getExportJobs: ordinary,
  getImportJobs: ordinary,
  getBanners: ordinary,
  getUploadLocation: ordinary,
  duplicateAttachment: ordinary,
  addUserContacts: ordinary,
  updateUserName: shownByCaller,
  exportCSV: ordinary,
  exportPDF: shownByCaller,
  exportImage: ordinary,
  exportWebappRenderer: ordinary,
  exportDoc: ordinary,
  exportPPT: ordinary,
  importTvx: ordinary,
  importTavorellCloudGetMindmaps: ordinary,
  importTavorellCloudLogout: ordinary,
  importTavorellCloudLogin: shownByCaller,
  importTavorellCloudImportMindmaps: shownByCaller,
  unsplashSearch: ordinary,
  unsplashDownload: ordinary,
  createZoomMeeting: ordinary,
});

/** The service's main interface. */
export class API extends operations {
  /**
   * Lets callers reach the function through the class, without an instance.
   */
  static readonly calculateServerTime = calculateServerTime;

  /**
   * A `start` of 0 is accepted: only undefined and null are refused.
   */
  getMessages({ start, end }: RequestOf<'getMessages'>, done?: DoneOf<'getMessages'>): RequestHandle {
    if (start === undefined || start === null) throw new Error('start is required');
    // Used for the log only. A start of 5 without an end gives '5:[none]', while an end of 0 gives
    // '5:0', since ?? replaces just null and undefined.
    const range = `${start}:${end ?? '[none]'}`;
    console.log('API: getMessages start:end', range);
    // `end` goes into the request only when it is a number; null would otherwise be sent as a
    // value.
    return this.call('getMessages', {
      isRetried: true,
      request: { start, ...(typeof end === 'number' && { end }) },
      // A 404 is announced to the whole page as an event first, but the caller's `done` still gets
      // the result, as it does for every other status.
      done: (result) => {
        if (result.status === 404) {
          console.log('API: getMessages.done start:end', range);
          Events.trigger('api/messages/404', result);
        } else {
          // A result without a body or without messages logs the count as undefined instead of
          // throwing before `done` is reached.
          console.log(`API: getMessages.done start:end:messageCount ${range}:${result.body?.messages?.length}`);
        }
        done?.(result);
      },
    });
  }

  /** Searches the tasks of one board, or all tasks the user sees. */
  searchTasks(
    parent: SearchParent | null | undefined,
    query: string,
    start: number,
    done?: DoneOf<'searchTasks'>,
  ): RequestHandle {
    const projectId = idOf(parent, 'PROJECT');
    // A project without an id counts as no project. So { type: 'PROJECT', id: null } sends
    // includeTasksWithoutProjects, and a 'PLANNER' parent sends plannerTasks as well; with a
    // project id, neither is sent.
    const within = projectId
      ? { projectId }
      : { includeTasksWithoutProjects: true, ...(parent?.type === 'PLANNER' && { plannerTasks: true }) };
    return this.call('searchTasks', { request: { query, start, ...within }, done });
  }

  searchPaperItems(
    parent: SearchParent | null | undefined,
    query: string,
    start: number,
    done?: DoneOf<'searchPaperItems'>,
  ): RequestHandle {
    // A parent of another type gives undefined, and the request then carries no `paperId`.
    const paperId = idOf(parent, 'PAPER');
    return this.call('searchPaperItems', { request: { query, start, ...(paperId && { paperId }) }, done });
  }

  searchProjectBoardItems(
    parent: SearchParent | null | undefined,
    query: string,
    start: number,
    done?: DoneOf<'searchProjectBoardItems'>,
  ): RequestHandle {
    const projectBoardId = idOf(parent, 'PROJECT_BOARD');
    const request = { query, start, ...(projectBoardId && { projectBoardId }) };
    return this.call('searchProjectBoardItems', { request, done });
  }

  /**
   * Callers get one signature for three kinds of search. The parent is handed on unchecked, and
   * one that does not fit the kind does not narrow the search: looking for a 'PAPER_ITEM' with a
   * 'PROJECT' parent sends no board id.
   */
  searchEntity(
    entityType: EntityKind,
    parent: SearchParent | null | undefined,
    query: string,
    start: number,
    done?: DoneOf<'searchTasks'>,
  ): RequestHandle {
    if (entityType === 'TASK') return this.searchTasks(parent, query, start, done);
    if (entityType === 'PAPER_ITEM') return this.searchPaperItems(parent, query, start, done);
    if (entityType === 'PROJECT_BOARD_ITEM') return this.searchProjectBoardItems(parent, query, start, done);
    throw new Error(`${entityType} search not implemented`);
  }

  /** The first list of ids that is given counts. */
  getEntityAttachmentThumbnailUrls(
    { taskIds, paperItemIds, discussionIds, extraSizes }: ThumbnailsRequest,
    done?: DoneOf<'getTaskThumbnailUrls'>,
  ): RequestHandle {
    // Spreading undefined adds nothing, so the key is absent from the request when no extra sizes
    // are asked for.
    const sizes = extraSizes && { extraSizes };
    // An empty list counts as given, because arrays are truthy: `taskIds: []` beside filled
    // `paperItemIds` sends the task request with no ids.
    if (taskIds) return this.call('getTaskThumbnailUrls', { request: { taskIds, ...sizes }, done });
    if (paperItemIds) return this.call('getPaperItemThumbnailUrls', { request: { paperItemIds, ...sizes }, done });
    if (discussionIds) return this.call('getDiscussionThumbnailUrls', { request: { discussionIds, ...sizes }, done });
    throw new Error('One of opts.taskIds, opts.paperItemIds or opts.discussionIds must be provided');
  }

  getEntity(
    {
      entityType,
      entityId,
      skipDefaultErrorHandling,
    }: Entity<EntityKind | 'ZOOM_MEETING'> & { skipDefaultErrorHandling?: boolean | undefined },
    done?: DoneOf<'getEntity'>,
  ): RequestHandle {
    // The lookup covers all of `pathWords`, not just boards, and also takes 'ZOOM_MEETING', which
    // its parameter type adds to the entity kinds.
    const word = wordOf(pathWords, entityType);
    if (!word) throw new Error(`Unable to getEntity. entityType=${entityType} not registered`);
    // A board comes with all that is on it.
    const isLong = entityType in boardWords;
    return this.call('getEntity', { params: { word, id: entityId }, skipDefaultErrorHandling, isLong, done });
  }

  getDownloadLocation(
    {
      entityType,
      entityId,
      attachmentId,
      extraSizes = null,
    }: Entity<AttachmentHolderKind> & { attachmentId: string; extraSizes?: string[] | null },
    done?: DoneOf<'getDownloadLocation'>,
  ): RequestHandle {
    // Without extra sizes the request holds `extraSizes: null`, unlike the thumbnail calls, which
    // leave the key out.
    const params = { word: requireWord(attachmentHolderWords, entityType), id: entityId, attachmentId };
    return this.call('getDownloadLocation', { params, request: { extraSizes }, done });
  }

  getDiscussionMessages(
    { discussionId, ...request }: DiscussionMessagesRequest & { discussionId: string },
    done?: DoneOf<'getDiscussionMessages'>,
  ): RequestHandle {
    // Only the id fills the route; all other fields the caller gave travel as the request.
    return this.call('getDiscussionMessages', { params: { id: discussionId }, request, done });
  }

  /** Completes with the raw picture. */
  getImage(request: RequestOf<'getImage'>, done?: Done<Blob>): RequestHandle {
    // The shared options are spread first, so that the keys written after them win where both set
    // one.
    return this.call('getImage', {
      ...shownByCaller,
      isRetried: true,
      responseType: 'blob',
      skipCacheBust: true,
      request,
      done,
    });
  }

  updatePublicBoardPassword(
    { entityType, entityId, password }: Entity<BoardKind> & { password: string },
    done?: DoneOf<'updatePublicBoardPassword'>,
  ): RequestHandle {
    // Throws for a kind that is not a board, before the password is sent.
    const params = { word: requireWord(boardWords, entityType), id: entityId };
    return this.call('updatePublicBoardPassword', { ...shownByCaller, params, request: { password }, done });
  }

  authenticatePublicBoard(
    { entityType, entityId, password }: Entity<BoardKind> & { password: string },
    done?: DoneOf<'authenticatePublicBoard'>,
  ): RequestHandle {
    const params = { word: requireWord(boardWords, entityType), id: entityId };
    return this.call('authenticatePublicBoard', { ...shownByCaller, params, request: { password }, done });
  }

  /** The board is public only when the body is exactly true. */
  checkForPublicVisibility(
    { entityType, entityId }: Entity<BoardKind>,
    done?: DoneOf<'checkForPublicVisibility'>,
  ): RequestHandle {
    const params = { word: requireWord(boardWords, entityType), id: entityId };
    return this.call('checkForPublicVisibility', { params, done });
  }

  updateMarketingEmailsV2(marketingEmails: boolean, done?: DoneOf<'updateMarketingEmailsV2'>): RequestHandle {
    return this.call('updateMarketingEmailsV2', { ...shownByCaller, request: { marketingEmails }, done });
  }

  getOrCreateLinkedProject(
    { entityType, entityId }: Entity<'PAPER'>,
    done?: DoneOf<'getOrCreateLinkedProject'>,
  ): RequestHandle {
    // The word itself is not used, since this route takes only the id. The call is here for its
    // check: anything but 'PAPER' throws at run time too.
    requireWord({ PAPER: pathWords.PAPER }, entityType);
    return this.call('getOrCreateLinkedProject', { params: { id: entityId }, done });
  }

  getTasksByIds(taskIds: string[], done?: DoneOf<'getTasksByIds'>): RequestHandle {
    return this.call('getTasksByIds', { request: { taskIds }, done });
  }

  getBranchesOfTasks(taskIds: string[], done?: DoneOf<'getBranchesOfTasks'>): RequestHandle {
    return this.call('getBranchesOfTasks', { request: { taskIds }, done });
  }

  getTaskFeedItemsByIds(taskFeedItemIds: string[], done?: DoneOf<'getTaskFeedItemsByIds'>): RequestHandle {
    return this.call('getTaskFeedItemsByIds', { request: { taskFeedItemIds }, done });
  }

  getProjectStats(projectId: string, done?: DoneOf<'getProjectStats'>): RequestHandle {
    return this.call('getProjectStats', { params: { id: projectId }, done });
  }

  finishZoomMeeting(videoMeetingId: string, done?: DoneOf<'finishZoomMeeting'>): RequestHandle {
    return this.call('finishZoomMeeting', { params: { id: videoMeetingId }, done });
  }
}

/**
 * The parent's id if the parent is of the wanted type, else undefined; a null id becomes undefined
 * as well. Being a constant below the class, it can be used inside methods, which run later, but
 * not in a static field, which is evaluated before this line.
 */
const idOf = (parent: SearchParent | null | undefined, type: EntityKind): string | undefined =>
  parent?.type === type ? (parent.id ?? undefined) : undefined;

/**
 * Looks at own keys only. A plain lookup of 'constructor' would find the function inherited from
 * Object.prototype and take it for a word.
 */
const wordOf = (words: Readonly<Record<string, string>>, entityType: string): string | undefined =>
  Object.hasOwn(words, entityType) ? words[entityType] : undefined;

/**
 * For callers that cannot go on without a path word: a missing or empty one throws, so the result
 * can be put into a route without another check.
 */
function requireWord(words: Readonly<Record<string, string>>, entityType: string): string {
  const word = wordOf(words, entityType);
  if (!word) throw new Error(`Invalid entityType '${entityType}'`);
  return word;
}
