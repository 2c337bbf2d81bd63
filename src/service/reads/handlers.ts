/*
 * Maps each read request to the function that collects its entities, and turns the result into
 * JSON text. Most handlers go through `answer`, which opens a `Work` for the session, lets the
 * read fill a `Payload` and adds the number of the person's last message. The others answer with
 * plain objects, or, for the linked task board, may write first and hand on the deliveries. What a
 * person may see is decided in the reads, so a new handler has to bring its own check.
 */
import { held } from '../core/entity';
import { addUsers } from '../core/named';
import { Payload } from '../core/payload';
import { readersOf, sightOf } from '../core/sight';
import type { Work } from '../core/work';
import { JsonText } from '../http/answers';
import type { CallContext, Handlers } from '../http/call';
import { linkedProject } from './linked_project';
import { discussionMessages, notifications, type PayloadPage, taskFeedItems } from './messages';
import { searchItems, searchTasks } from './search';
import {
  allTasks,
  archivedPage,
  branchesOfTasks,
  peopleArchivedPage,
  peopleTasks,
  projectStats,
  scheduledTasks,
  tasksByIds,
  zonedTasks,
} from './tasks';

/** Reads for the signed-in person and answers the entities with the last message that they contain. */
function answer({ core, session }: CallContext, read: (work: Work) => Payload | PayloadPage): JsonText {
  // Reading and numbering happen without an `await` between them, so no other request can change
  // the data in the middle and the number fits the entities.
  const work = core.work(session);
  const result = read(work);
  const sequenceNumber = core.lastNumber(session.userId);
  if (result instanceof Payload) return new JsonText(result.toText({ sequenceNumber }));
  // `more` is sent for paged reads alone; a bare `Payload` is a whole list.
  return new JsonText(result.payload.toText({ sequenceNumber, more: result.more }));
}

/** Lists of entities that screens ask for when they are shown. */
export const readHandlers: Handlers = {
  getAllTasks: (call) => answer(call, (work) => allTasks(work, call.values)),
  getTasksByIds: (call) => answer(call, (work) => tasksByIds(work, call.values.ids('taskIds'))),
  getBranchesOfTasks: (call) => answer(call, (work) => branchesOfTasks(work, call.values.ids('taskIds'))),
  getZonedTasks: (call) => answer(call, (work) => zonedTasks(work, call.values.id('userId'))),
  getScheduledTasks: (call) => answer(call, (work) => scheduledTasks(work, call.values)),
  getArchivedTasks: (call) => answer(call, (work) => archivedPage(work, call.values)),
  getPeopleTasks: (call) => answer(call, (work) => peopleTasks(work, call.values.ids('userIds'))),
  getPeopleArchivedTasks: (call) => answer(call, (work) => peopleArchivedPage(work, call.values)),
  searchTasks: (call) => answer(call, (work) => searchTasks(work, call.values)),
  searchPaperItems: (call) => answer(call, (work) => searchItems(work, 'PAPER_ITEM', call.values)),
  searchProjectBoardItems: (call) => answer(call, (work) => searchItems(work, 'PROJECT_BOARD_ITEM', call.values)),
  // Goes without `answer`, so the statistics carry no sequence number.
  getProjectStats: ({ core, session, params }) => ({ stats: projectStats(core.work(session), params.id) }),
  getTaskFeedItems: (call) => answer(call, (work) => taskFeedItems(work, call.values)),
  getTaskFeedItemsByIds: (call) =>
    answer(call, (work) => {
      const payload = new Payload(work);
      // Ids that are unknown or out of the reader's sight are left out without an error, so the
      // answer may hold fewer items than were asked for.
      for (const id of call.values.ids('taskFeedItemIds')) {
        const item = work.find('TASK_FEED_ITEM', id);
        // `sightOf` answers with a word, not a boolean, so the comparison with "yes" is needed: a
        // bare truth test would let any other word pass.
        if (item && sightOf(work, held('TASK_FEED_ITEM', item), work.actor.userId) === 'yes') {
          payload.addHeld(held('TASK_FEED_ITEM', item));
        }
      }
      return payload;
    }),
  getNotifications: (call) => answer(call, (work) => notifications(work, call.values)),
  getDiscussionMessages: (call) => answer(call, (work) => discussionMessages(work, call.params.id, call.values)),
  getPulse: (call) =>
    answer(call, (work) => {
      const { userId } = work.actor;
      const payload = new Payload(work);
      for (const discussion of work.linked('DISCUSSION.member', userId)) {
        // The index gives every kind of discussion that the person is a member of.
        if (discussion.type !== 'PULSE') continue;
        payload.addHeld(held('DISCUSSION', discussion));
        // The readers are sent along as users, so that the discussion's people can be shown
        // without a second request.
        const readers = readersOf(work, held('DISCUSSION', discussion));
        addUsers(work, payload, readers, readers);
      }
      return payload;
    }),
  getExportJobs: (call) => answer(call, (work) => jobs(work, 'EXPORT_JOB.user')),
  getImportJobs: (call) => answer(call, (work) => jobs(work, 'IMPORT_JOB.user')),
  getBanners: () => ({ banners: [] }),
  // Unlike the other handlers this one may create something, so it takes `core` itself and pushes
  // the deliveries. When the board already exists the list is empty.
  getOrCreateLinkedProject: ({ core, session, params, push }) => {
    const { text, deliveries } = linkedProject(core, session, params.id);
    push(deliveries);
    return new JsonText(text);
  },
};

/**
 * The looked-up value is the actor's own id, so nobody gets the jobs of others; `name` chooses
 * between exports and imports.
 */
function jobs(work: Work, name: 'EXPORT_JOB.user' | 'IMPORT_JOB.user'): Payload {
  const payload = new Payload(work);
  payload.addAll(work.storage.findEntities({ name, value: work.actor.userId }));
  return payload;
}
