import { peopleOfTask } from '../../shared/derive/task_people';
import type { EntityKind } from '../../shared/protocol/kinds';
import { type Board, type BoardKind, type Entity, type Held, held, isBoard } from './entity';
import type { LinkedKind, LinkName } from './links';
import type { RecordArea } from './storage';

/** The stored entities as far as questions of sight and rights need them. Deleted ones are never found. */
export interface Lookup {
  find<K extends EntityKind>(kind: K, id: string | null | undefined): Entity<K> | undefined;
  linked<N extends LinkName>(name: N, value: string | readonly string[]): Entity<LinkedKind<N>>[];
  linkedIds(name: LinkName, value: string): string[];
  /** The maps that show tasks of the board. */
  mapsShowing(projectId: string): readonly string[];
  readRecord(area: RecordArea, key: string): string | undefined;
}

export const memberIds = ({ members }: { members: readonly { userId?: string }[] }): string[] =>
  members.flatMap(({ userId }) => userId ?? []);

interface Members {
  readonly ids: readonly string[];
  readonly limited: ReadonlySet<string>;
}

/** By the list of members: it is asked for each of thousands of things that stand on the same board. */
const known = new WeakMap<Board['members'], Members>();

function membersIn({ members }: Board): Members {
  let found = known.get(members);
  if (!found) {
    const limited = members.filter(({ permissionGroup }) => permissionGroup === 'ASSIGNED_TASKS');
    found = { ids: memberIds({ members }), limited: new Set(memberIds({ members: limited })) };
    known.set(members, found);
  }
  return found;
}

export const isMember = (board: { members: readonly { userId?: string }[] }, userId: string): boolean =>
  board.members.some((member) => member.userId === userId);

export const isTemplate = ({ type }: Board): boolean => type?.endsWith('TEMPLATE') ?? false;
export const isProductTemplate = ({ type }: Board): boolean => type?.startsWith('ZUVO_') ?? false;
export const ownerOf = ({ ownerUserId, createdBy }: Board): string | undefined => ownerUserId ?? createdBy;

/** Somebody without an account, who was let in for one board and sees nothing else. */
export const isGuest = (
  user: Entity<'USER'> | undefined,
): user is Entity<'USER'> & { status: 'ANONYMOUS' | 'RENDERER' } =>
  user?.status === 'ANONYMOUS' || user?.status === 'RENDERER';

/** The public boards of others that the user has opened. */
export const publicBoardIds = ({ publicPapers, publicProjects, publicProjectBoards }: Entity<'USER'>): string[] => [
  ...publicPapers.map(({ paperId }) => paperId),
  ...publicProjects.map(({ projectId }) => projectId),
  ...publicProjectBoards.map(({ projectBoardId }) => projectBoardId),
];

/** A password keeps strangers out of a public board until they have given it. Answers whether somebody may pass. */
function passwordOf(lookup: Lookup, boardId: string): (userId: string) => boolean {
  if (lookup.readRecord('board-password', boardId) === undefined) return () => true;
  return (userId) => lookup.readRecord('board-access', `${boardId}/${userId}`) !== undefined;
}

const isPublic = (board: Board): boolean => board.visibility === 'PUBLIC' && !board.archived;

/** Members, and the visitors who have opened the public board. */
export function readersOfBoard(lookup: Lookup, board: Board | undefined): readonly string[] {
  if (!board) return [];
  const members = membersIn(board).ids;
  if (!isPublic(board)) return members;
  const visitors = lookup.linkedIds('USER.publicBoard', board._id);
  return [...new Set([...members, ...visitors.filter(passwordOf(lookup, board._id))])];
}

export function findBoard(lookup: Lookup, id: string | null | undefined): Held<BoardKind> | undefined {
  for (const kind of ['PROJECT', 'PAPER', 'PROJECT_BOARD'] as const) {
    const board = lookup.find(kind, id);
    if (board) return held(kind, board);
  }
  return undefined;
}

/** The category, as long as it stands on this board: tasks and categories may name one of any other. */
export function categoryOn(
  lookup: Lookup,
  projectId: string | null,
  id: string | null | undefined,
): Entity<'GROUP'> | undefined {
  const group = lookup.find('GROUP', id);
  return group?.projectId === projectId ? group : undefined;
}

/** The members who see the tasks that are assigned to them, and no others. */
export const limitedMembers = (board: Entity<'PROJECT'> | undefined): ReadonlySet<string> =>
  board ? membersIn(board).limited : new Set();
export const seesAssignedOnly = (board: Entity<'PROJECT'>, userId: string): boolean =>
  limitedMembers(board).has(userId);

export const isAssigned = ({ assigned }: Entity<'TASK'>, userId: string): boolean =>
  assigned.some((entry) => entry.userId === userId);

function readersOfTask(lookup: Lookup, task: Entity<'TASK'> | undefined): readonly string[] {
  if (!task) return [];
  if (!task.projectId) return peopleOfTask(task);
  const board = lookup.find('PROJECT', task.projectId);
  return board ? readersOnBoard(lookup, task, board) : [];
}

/** The same on a board that may be deleted by now. */
export function readersOnBoard(lookup: Lookup, task: Entity<'TASK'>, board: Entity<'PROJECT'>): readonly string[] {
  const readers = readersOfBoard(lookup, board);
  const limited = limitedMembers(board);
  return limited.size ? readers.filter((id) => !limited.has(id) || isAssigned(task, id)) : readers;
}

/**
 * What a member who sees assigned tasks only sees of the board besides them: their categories with all above, and their
 * dependencies.
 */
export function aroundAssigned(lookup: Lookup, projectId: string, userId: string): Set<string> {
  const ids = new Set<string>();
  for (const task of lookup.linked('TASK.assigned', userId)) {
    if (task.projectId !== projectId) continue;
    let group = categoryOn(lookup, projectId, task.groupId);
    for (; group && !ids.has(group._id); group = categoryOn(lookup, projectId, group.parentId)) ids.add(group._id);
    for (const dependency of lookup.linked('DEPENDENCY.task', task._id)) {
      if (dependency.projectId === projectId) ids.add(dependency._id);
    }
  }
  return ids;
}

/** Categories and dependencies belong to their board: whoever sees one of its former tasks elsewhere sees neither. */
function readersAround(lookup: Lookup, { _id, projectId }: Entity<'GROUP' | 'DEPENDENCY'>): string[] {
  const board = lookup.find('PROJECT', projectId);
  if (!board) return [];
  const limited = limitedMembers(board);
  return readersOfBoard(lookup, board).filter(
    (id) => !limited.has(id) || aroundAssigned(lookup, board._id, id).has(_id),
  );
}

/** What the members of a board tell each other is not for its visitors. */
const membersOfBoard = (lookup: Lookup, boardId: string | null): string[] => {
  const board = findBoard(lookup, boardId);
  return board ? memberIds(board.entity) : [];
};

function readersOfDiscussion(lookup: Lookup, discussion: Entity<'DISCUSSION'> | undefined): string[] {
  if (!discussion) return [];
  return discussion.parentId ? membersOfBoard(lookup, discussion.parentId) : memberIds(discussion);
}

/** Who has done what is not for visitors either. */
function readersOfHistory(lookup: Lookup, { type, taskId, projectId }: Entity<'TASK_FEED_ITEM'>): string[] {
  // The board that a task has left is told of it too.
  const hasLeft = type === 'UPDATE_PROJECT_ID_SOURCE';
  if (taskId && !hasLeft) {
    const task = lookup.find('TASK', taskId);
    const home = lookup.find('PROJECT', task?.projectId);
    return readersOfTask(lookup, task).filter((id) => !home || isMember(home, id));
  }
  const board = lookup.find('PROJECT', projectId);
  if (!board) return [];
  const isOfBoard = !hasLeft && !type?.startsWith('GROUP_');
  return memberIds(board).filter((id) => isOfBoard || !seesAssignedOnly(board, id));
}

function readersOfTeam(lookup: Lookup, team: Entity<'USER_GROUP'>): string[] {
  const readers = new Set([...memberIds(team), ...(team.createdBy ? [team.createdBy] : [])]);
  if (team.visibility === 'PLAN_MEMBERS' && team.createdBy) {
    const owner = lookup.find('USER', team.createdBy)?.teamOwner;
    if (owner) for (const { _id } of lookup.linked('USER.teamOwner', owner)) readers.add(_id);
  }
  return [...readers];
}

/** The teams that somebody sees: as a member, as its founder, or as a colleague in the same plan. */
export function teamsInSight(lookup: Lookup, userId: string): Entity<'USER_GROUP'>[] {
  const owner = lookup.find('USER', userId)?.teamOwner;
  const colleagues = owner ? lookup.linked('USER.teamOwner', owner) : [];
  return [
    ...lookup.linked('USER_GROUP.member', userId),
    ...lookup.linked('USER_GROUP.createdBy', userId),
    ...colleagues.flatMap(({ _id }) => lookup.linked('USER_GROUP.createdBy', _id)),
  ].filter((team) => readersOfTeam(lookup, team).includes(userId));
}

const one = (id: string | null | undefined): string[] => (id ? [id] : []);

/** A reminder follows the dates of its task: whoever no longer sees the task isn't told of them. */
function readersOfReminder(lookup: Lookup, userId: string, taskId: string): string[] {
  const task = lookup.find('TASK', taskId);
  return !task || sightOf(lookup, held('TASK', task), userId) === 'yes' ? one(userId) : [];
}

/**
 * Everybody who follows the entity where it belongs, deleted or not; `readersByMap` has those who see it on a map alone. Nothing but these
 * two and `sightOf` says who sees what.
 */
export function readersOf(lookup: Lookup, { kind, entity }: Held): readonly string[] {
  switch (kind) {
    case 'PROJECT':
    case 'PAPER':
    case 'PROJECT_BOARD':
      return readersOfBoard(lookup, entity);
    case 'TASK':
      return readersOfTask(lookup, entity);
    case 'GROUP':
    case 'DEPENDENCY':
      return readersAround(lookup, entity);
    case 'PAPER_ITEM':
      return readersOfBoard(lookup, lookup.find('PAPER', entity.paperId));
    case 'PROJECT_BOARD_ITEM':
      return readersOfBoard(lookup, lookup.find('PROJECT_BOARD', entity.projectBoardId));
    case 'DISCUSSION':
      return readersOfDiscussion(lookup, entity);
    case 'DISCUSSION_MESSAGE':
      return readersOfDiscussion(lookup, lookup.find('DISCUSSION', entity.discussionId));
    case 'USER_GROUP':
      return readersOfTeam(lookup, entity);
    case 'VIDEO_MEETING':
      return entity.entityType === 'DISCUSSION'
        ? readersOfDiscussion(lookup, lookup.find('DISCUSSION', entity.entityId))
        : membersOfBoard(lookup, entity.entityId);
    case 'TASK_FEED_ITEM':
      return readersOfHistory(lookup, entity);
    case 'USER':
      return [entity._id];
    case 'REMINDER':
      return readersOfReminder(lookup, entity.userId, entity.taskId);
    case 'DATE_REMINDER':
      return readersOfReminder(lookup, entity.userId, entity.entityId);
    case 'NOTIFICATION':
    case 'USER_TASK_DATA':
      return one(entity.userId);
    case 'FOLDER':
    case 'FROG':
    case 'IMPORT_JOB':
    case 'EXPORT_JOB':
      return one(entity.createdBy);
  }
}

/** The maps of anybody that show the task, or one that the dependency joins; of a public board and its categories, any task. */
export function mapsWith(lookup: Lookup, one: Held): Entity<'PAPER'>[] {
  const { kind, entity } = one;
  const isAround = kind === 'TASK' || kind === 'GROUP' || kind === 'DEPENDENCY';
  const board = kind === 'PROJECT' ? entity : isAround ? lookup.find('PROJECT', entity.projectId) : undefined;
  if (entity.deleted || !board || !isPublic(board)) return [];
  // A branch may show thousands of tasks: it is read once for all of them.
  const showing = (taskId: string): string[] =>
    lookup.linkedIds('PAPER_ITEM.linked', taskId).flatMap((id) => lookup.find('PAPER_ITEM', id)?.paperId ?? []);
  const ids =
    kind === 'TASK'
      ? showing(entity._id)
      : kind === 'DEPENDENCY'
        ? [entity.predecessorTaskId, entity.successorTaskId].flatMap(showing)
        : lookup.mapsShowing(board._id);
  return [...new Set(ids)].flatMap((id) => lookup.find('PAPER', id) ?? []);
}

/**
 * A public board may never have been opened by those who see its tasks on a map. They are told of these tasks all the same, and of what
 * comes with them: the board, its categories and dependencies.
 */
export function readersByMap(lookup: Lookup, one: Held): string[] {
  const maps = mapsWith(lookup, one);
  const board = maps.length ? boardAround(lookup, one) : undefined;
  if (!board) return [];
  const readers = new Set(maps.flatMap((map) => readersOfBoard(lookup, map)));
  for (const id of readersOfBoard(lookup, board)) readers.delete(id);
  return [...readers].filter(passwordOf(lookup, board._id));
}

/** The board whose visibility opens the entity to strangers. */
export function boardAround(lookup: Lookup, one: Held): Board | undefined {
  if (isBoard(one)) return one.entity;
  const { kind, entity } = one;
  if (kind === 'TASK' || kind === 'GROUP' || kind === 'DEPENDENCY') return lookup.find('PROJECT', entity.projectId);
  if (kind === 'PAPER_ITEM') return lookup.find('PAPER', entity.paperId);
  return kind === 'PROJECT_BOARD_ITEM' ? lookup.find('PROJECT_BOARD', entity.projectBoardId) : undefined;
}

export type Sight = 'yes' | 'no' | 'password';

/**
 * A guest sees one board, and of the tasks that stand on that map those which are open to everybody; who takes its picture, those that
 * the person sees who asked for it.
 */
function showsTask(lookup: Lookup, guest: Entity<'USER'>, task: Entity<'TASK'>): boolean {
  const boards = publicBoardIds(guest);
  const isOnMap = lookup.linked('PAPER_ITEM.linked', task._id).some(({ paperId }) => boards.includes(paperId));
  return isOnMap && sightOf(lookup, held('TASK', task), guest.rendersFor ?? '') === 'yes';
}

/** Whether the user may read the entity. Public boards open to everybody, perhaps after a password; templates too. */
export function sightOf(lookup: Lookup, one: Held, userId: string): Sight {
  if (one.entity.deleted) return 'no';
  if (readersOf(lookup, one).includes(userId)) return 'yes';
  const user = lookup.find('USER', userId);
  if (one.kind === 'TASK' && isGuest(user) && showsTask(lookup, user, one.entity)) return 'yes';
  const board = boardAround(lookup, one);
  if (!board || board.deleted || isMember(board, userId)) return 'no';
  if (isGuest(user) && !publicBoardIds(user).includes(board._id)) return 'no';
  if (isProductTemplate(board) || user?.status === 'RENDERER') return 'yes';
  if (!isPublic(board)) return 'no';
  return passwordOf(lookup, board._id)(userId) ? 'yes' : 'password';
}

/** Those who see a team together with somebody, and so each other. */
export const teamMates = (lookup: Lookup, userId: string): string[] =>
  teamsInSight(lookup, userId).flatMap((team) => readersOfTeam(lookup, team));

/** Whom of these people somebody doesn't know: neither from the own contacts nor from something that both belong to. */
export function strangersTo(lookup: Lookup, userId: string, otherIds: readonly string[]): ReadonlySet<string> {
  const strangers = new Set(otherIds);
  const meet = (ids: readonly string[]): void => {
    for (const id of ids) strangers.delete(id);
  };
  meet([userId]);
  if (strangers.size) meet(memberIds({ members: lookup.find('USER', userId)?.contacts ?? [] }));
  for (const name of ['PROJECT.member', 'PAPER.member', 'PROJECT_BOARD.member', 'DISCUSSION.member'] as const) {
    const own = new Set(strangers.size ? lookup.linkedIds(name, userId) : []);
    if (own.size) meet([...strangers].filter((id) => lookup.linkedIds(name, id).some((place) => own.has(place))));
  }
  if (strangers.size) meet(teamMates(lookup, userId));
  return strangers;
}

/** Whether both are on a board or in a chat together. */
export const sharesPlace = (lookup: Lookup, userId: string, otherId: string): boolean =>
  (['PROJECT', 'PAPER', 'PROJECT_BOARD', 'DISCUSSION'] as const).some((kind) =>
    lookup.linkedIds(`${kind}.member`, otherId).some((id) => {
      const place = lookup.find(kind, id);
      // What is being changed may still be found by what it was.
      return place?.deleted === false && isMember(place, userId) && isMember(place, otherId);
    }),
  );

export const knowsAll = (lookup: Lookup, userId: string, otherIds: readonly string[]): boolean =>
  strangersTo(lookup, userId, otherIds).size === 0;

/** In capture mode admins see all ideas, and everybody else their own and those of the admins. */
export function isHiddenIdea(
  { captureMode, members }: Pick<Entity<'PAPER'>, 'captureMode' | 'members'>,
  { createdBy }: Entity<'PAPER_ITEM'>,
  readerId: string,
): boolean {
  if (!captureMode || createdBy === readerId) return false;
  return !members.some(
    ({ userId, permissionGroup }) => permissionGroup === 'ADMIN' && (userId === readerId || userId === createdBy),
  );
}
