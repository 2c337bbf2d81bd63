import { isNews, newsTimeOf } from '../../shared/derive/discussion';
import { projectDefaults } from '../../shared/protocol/fields/project';
import { type BoardKind, type Entity, type Held, held, parseEntity, projectIdIn } from './entity';
import type { LinkName } from './links';
import { addUsers, colleaguesOn } from './named';
import type { Payload } from './payload';
import { aroundAssigned, isAssigned, isMember, memberIds, seesAssignedOnly, sightOf } from './sight';
import type { LinkQuery, StoredEntity } from './storage';
import type { Work } from './work';

const found = (work: Work, name: LinkName, value: string): StoredEntity[] => work.storage.findEntities({ name, value });

/**
 * Ids under a name anywhere in the JSON text: quicker than building the entity. Clients can write any id there, so
 * each has to be judged before it opens anything.
 */
function idsIn(texts: Iterable<StoredEntity>, name: string): Set<string> {
  const pattern = new RegExp(`"${name}":"([\\w-]+)"`, 'g');
  const ids = new Set<string>();
  for (const { text } of texts) for (const match of text.matchAll(pattern)) ids.add(match[1] ?? '');
  return ids;
}

/** Its members, whether or not they have made anything. Of visitors who have only looked nobody is told. */
export const addMembers = (work: Work, payload: Payload, { entity }: Held<BoardKind>): void =>
  addUsers(work, payload, memberIds(entity), colleaguesOn(entity, work.actor.userId));

/** Reminders of the reader for the tasks, and the tasks' places in the net of dependencies. */
function addTaskCompanions(
  work: Work,
  payload: Payload,
  tasks: readonly StoredEntity[],
  projectIds: Iterable<string>,
): void {
  const { userId } = work.actor;
  const boards = new Map(tasks.map(({ id, text }) => [id, projectIdIn(text)]));
  for (const reminder of work.linked('REMINDER.user', userId)) {
    if (boards.has(reminder.taskId)) payload.addHeld(held('REMINDER', reminder));
  }
  for (const reminder of work.linked('DATE_REMINDER.user', userId)) {
    if (boards.has(reminder.entityId)) payload.addHeld(held('DATE_REMINDER', reminder));
  }
  for (const projectId of projectIds) {
    for (const dependency of found(work, 'DEPENDENCY.projectId', projectId)) {
      const ends = idsIn([dependency], '(?:predecessor|successor)TaskId');
      // A task that has left the board has left its net, too.
      if ([...ends].some((id) => boards.get(id) === projectId)) payload.add(dependency);
    }
  }
}

/** Tasks with all that a screen needs to show them: categories with their ancestors, reminders and dependencies. */
export function addTasks(work: Work, payload: Payload, tasks: readonly StoredEntity[]): void {
  payload.addAll(tasks);
  const boards = tasks.map(({ text }) => projectIdIn(text));
  addGroups(work, payload, idsIn(tasks, 'groupId'), boards);
  addTaskCompanions(work, payload, tasks, idsIn(tasks, 'projectId'));
}

/** Categories with their ancestors, as far as they stand on a board in sight or on one of these, whose tasks are. */
export function addGroups(
  work: Work,
  payload: Payload,
  ids: Iterable<string>,
  boardsOfTasks: Iterable<string | undefined> = [],
): void {
  const open = [...ids];
  const boards = new Map([...boardsOfTasks].map((id) => [id, true]));
  const isOnSeenBoard = ({ projectId }: Entity<'GROUP'>): boolean => {
    const board = work.find('PROJECT', projectId);
    if (!board) return false;
    const isSeen = boards.get(board._id) ?? sightOf(work, held('PROJECT', board), work.actor.userId) === 'yes';
    boards.set(board._id, isSeen);
    return isSeen;
  };
  for (const id of open) {
    const group = payload.has('GROUP', id) ? undefined : work.find('GROUP', id);
    // Nothing keeps a task from naming a category of another board.
    if (!group || !isOnSeenBoard(group)) continue;
    payload.addHeld(held('GROUP', group));
    if (group.parentId) open.push(group.parentId);
  }
}

/** Tasks of a board as the reader sees them; without a range those that are not in the archive. */
export function tasksOfBoard(
  work: Work,
  board: Entity<'PROJECT'>,
  range: Omit<LinkQuery, 'name' | 'value'> = { to: '' },
): StoredEntity[] {
  const tasks = work.storage.findEntities({ name: 'TASK.projectId', value: board._id, ...range });
  const { userId } = work.actor;
  if (!seesAssignedOnly(board, userId)) return tasks;
  return tasks.filter((task) => {
    const one = parseEntity(task);
    return one.kind === 'TASK' && isAssigned(one.entity, userId);
  });
}

/** Whoever comes to a board or chat finds the meeting that is held there. */
export function addMeetings(work: Work, payload: Payload, placeId: string): void {
  for (const meeting of work.linked('VIDEO_MEETING.entityId', placeId)) {
    if (meeting.status === 'IN_PROGRESS') payload.addHeld(held('VIDEO_MEETING', meeting));
  }
}

/** The chat and the meeting of a board, for one of its members. */
export function addBoardChat(work: Work, payload: Payload, boardId: string): void {
  addMeetings(work, payload, boardId);
  for (const discussion of found(work, 'DISCUSSION.parentId', boardId)) {
    payload.add(discussion);
    addNewestMessage(work, payload, discussion.id);
  }
}

type Message = Entity<'DISCUSSION_MESSAGE'>;

/** Whether somebody else tells the reader something by it. */
const isTelling = (message: Message, readerId: string): boolean => isNews(message) && message.createdBy !== readerId;

interface Reader {
  id: string;
  /** How far they have seen the chat. */
  seenAt: string;
}

/** Those who have not seen all of the chat: most often nobody. */
function findBehind(work: Work, discussionId: string, readerIds: readonly string[]): Reader[] {
  const lastAt = work.find('DISCUSSION', discussionId)?.lastDiscussionMessageCreatedAt;
  return readerIds.flatMap((id) => {
    const seenAt = work.find('USER', id)?.discussions[discussionId]?.lastSeenDiscussionMessageCreatedAt ?? '';
    return lastAt && seenAt >= lastAt ? [] : { id, seenAt };
  });
}

/** The latest messages, read once for all of these readers, and no further back than one of them needs. */
function readLatest(
  work: Work,
  name: 'DISCUSSION_MESSAGE.discussionId' | 'DISCUSSION_MESSAGE.late',
  discussionId: string,
  readers: readonly Reader[],
): Message[] {
  const [above] = readers.map(({ seenAt }) => seenAt).toSorted();
  return above === undefined ? [] : work.linked(name, discussionId, { above, isDescending: true, limit: 50 });
}

/** Chooses for one of the readers. */
type Choice = (reader: Reader) => Message[];

/** What others have written in the chat since the reader looked, the latest first. */
function writtenSince(work: Work, discussionId: string, readers: readonly Reader[]): Choice {
  const latest = readLatest(work, 'DISCUSSION_MESSAGE.discussionId', discussionId, readers);
  return ({ id, seenAt }) => latest.filter((message) => message.createdAt > seenAt && isTelling(message, id));
}

/** What others had written before that, and what came only afterwards. */
function slippedInSince(work: Work, discussionId: string, readers: readonly Reader[]): Choice {
  const haveLooked = readers.filter(({ seenAt }) => seenAt);
  const late = readLatest(work, 'DISCUSSION_MESSAGE.late', discussionId, haveLooked);
  return ({ id, seenAt }) =>
    late.filter((message) => message.createdAt <= seenAt && newsTimeOf(message) > seenAt && isTelling(message, id));
}

export function unseenMessages(work: Work, discussionId: string, readerId: string): Message[] {
  const readers = findBehind(work, discussionId, [readerId]);
  return [
    ...readers.flatMap(writtenSince(work, discussionId, readers)),
    ...readers.flatMap(slippedInSince(work, discussionId, readers)),
  ];
}

/**
 * What clients need of a chat that is not open, each with its readers: the newest message for their lists, and by what it tells that
 * the chat is unread.
 */
export function newestMessages(
  work: Work,
  discussionId: string,
  readerIds: readonly string[],
): Map<Message, Set<string>> {
  const newest = work.linked('DISCUSSION_MESSAGE.discussionId', discussionId, { isDescending: true, limit: 1 });
  const behind = findBehind(work, discussionId, readerIds);
  // Where the newest itself tells it, those before it are not read.
  const untold = behind.filter(({ id }) => !newest.every((message) => isTelling(message, id)));
  const written = writtenSince(work, discussionId, untold);
  const slippedIn = slippedInSince(work, discussionId, behind);
  const needed = new Map(newest.map((message) => [message, new Set(readerIds)]));
  for (const reader of behind) {
    for (const message of [...written(reader).slice(0, 1), ...slippedIn(reader)])
      needed.set(message, (needed.get(message) ?? new Set()).add(reader.id));
  }
  return needed;
}

export function addNewestMessage(work: Work, payload: Payload, discussionId: string): void {
  for (const message of newestMessages(work, discussionId, [work.actor.userId]).keys())
    payload.addHeld(held('DISCUSSION_MESSAGE', message));
}

/** Some see a task on a map and not the board that it stands on. Of that they get no more than it takes to show the task. */
function asSeen(work: Work, board: Held<'PROJECT'>): Held<'PROJECT'> {
  // What is open to everybody is no secret for the guest of another board.
  if ([work.actor.userId, ''].some((reader) => sightOf(work, board, reader) === 'yes')) return board;
  const { _id, version, createdAt, type, archived, visibility, parentBoardId = null } = board.entity;
  const common = { _id, version, createdAt, deleted: false, deletedBy: null, deletedAt: null };
  return held('PROJECT', { ...projectDefaults(), ...common, type, archived, visibility, parentBoardId });
}

/** The same with the boards, which the reader may not have. */
export function addTasksAnywhere(work: Work, payload: Payload, tasks: readonly StoredEntity[]): void {
  addTasks(work, payload, tasks);
  for (const projectId of new Set(tasks.map(({ text }) => projectIdIn(text)))) {
    const board = work.find('PROJECT', projectId);
    if (board) payload.addHeld(asSeen(work, held('PROJECT', board)));
  }
}

/** A map shows the tasks of its branches, which may stand on boards that the reader has never opened. */
function addLinkedTasks(work: Work, payload: Payload, items: readonly StoredEntity[]): void {
  const tasks = [...idsIn(items, 'entityId')].flatMap((id) => {
    const stored = payload.has('TASK', id) ? undefined : work.storage.readEntity(id);
    const isShown = stored?.kind === 'TASK' && sightOf(work, parseEntity(stored), work.actor.userId) === 'yes';
    return isShown ? stored : [];
  });
  if (tasks.length) addTasksAnywhere(work, payload, tasks);
}

/** A whole board: its own record and everything on it that is not in the archive. */
export function addBoard(work: Work, payload: Payload, board: Held<BoardKind>): void {
  const { kind, entity } = board;
  const { _id: id } = entity;
  payload.addHeld(board);
  addMembers(work, payload, board);
  if (isMember(entity, work.actor.userId)) addBoardChat(work, payload, id);
  switch (kind) {
    case 'PROJECT': {
      const tasks = tasksOfBoard(work, entity);
      const { userId } = work.actor;
      const groups = found(work, 'GROUP.projectId', id);
      const sees = seesAssignedOnly(entity, userId) ? aroundAssigned(work, id, userId) : undefined;
      payload.addAll(sees ? groups.filter((group) => sees.has(group.id)) : groups);
      addTasks(work, payload, tasks);
      break;
    }
    case 'PAPER': {
      const items = found(work, 'PAPER_ITEM.paperId', id);
      payload.addAll(items);
      addLinkedTasks(work, payload, items);
      for (const project of work.linked('PROJECT.parentBoardId', id)) {
        if (isMember(project, work.actor.userId)) payload.addHeld(held('PROJECT', project));
      }
      break;
    }
    case 'PROJECT_BOARD':
      payload.addAll(found(work, 'PROJECT_BOARD_ITEM.projectBoardId', id));
      break;
  }
}
