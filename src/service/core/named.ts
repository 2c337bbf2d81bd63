import { peopleOfTask } from '../../shared/derive/task_people';
import type { EntityKind } from '../../shared/protocol/kinds';
import { type Board, type Entity, held, isBoardKind, projectIdIn } from './entity';
import { formerOn } from './former';
import type { Payload } from './payload';
import { introduce } from './people';
import { asStranger, nameFor } from './presented';
import { findBoard, isMember, memberIds, readersByMap, readersOf, strangersTo } from './sight';
import type { StoredEntity } from './storage';
import type { Work } from './work';

/** All else than name and picture is told only of `known` people, among whom the reader is, and of those whom they know otherwise. */
export function addUsers(
  work: Work,
  payload: Payload,
  userIds: Iterable<string | null | undefined>,
  known: readonly string[] = [],
): void {
  const users = [...new Set(userIds)].flatMap((id) =>
    id && !payload.has('USER', id) ? (work.find('USER', id) ?? []) : [],
  );
  for (const user of seenPeople(work, users, work.actor.userId, known)) payload.addHeld(held('USER', user));
}

function seenPeople(
  work: Work,
  users: readonly Entity<'USER'>[],
  readerId: string,
  known: readonly string[] = [],
): Entity<'USER'>[] {
  const met = new Set(known);
  const others = users.flatMap(({ _id }) => (met.has(_id) ? [] : _id));
  const strangers = others.length ? strangersTo(work, readerId, others) : new Set();
  return users.map((user) => (strangers.has(user._id) ? asStranger(user) : user));
}

/** What somebody calls these people, by their ids. Nobody in particular, as the reader of a text for many, knows none of them. */
export function namesFor(
  work: Work,
  readerId: string,
  userIds: readonly string[],
  known: readonly string[] = [],
): Map<string, string> {
  const users = userIds.flatMap((id) => work.find('USER', id) ?? []);
  return new Map(seenPeople(work, users, readerId, known).map((user) => [user._id, nameFor(work, user, readerId)]));
}

/** Those who are in somebody's sight as another member of the board; none for a visitor. */
export const colleaguesOn = (board: Board | undefined, userId: string): readonly string[] =>
  board && isMember(board, userId) ? memberIds(board) : [];

// Within a text that people write, a quotation mark stands behind a backslash.
const makers = /By":"([\w-]+)"/g;
/** What people work on also names those who were given it, and whom its comments mention. */
const all = /(?:By|serId)":"([\w-]+)"/g;
/** A board also names those whom its description mentions. */
const onBoard = /(?:By":|type=\\"USER\\" id=\\)"([\w-]+)/g;
/** Where a record names who did something, as in `addedBy`. */
const peopleIn: Partial<Record<EntityKind, RegExp>> = {
  PROJECT: onBoard,
  PAPER: onBoard,
  PROJECT_BOARD: onBoard,
  TASK: all,
  PAPER_ITEM: all,
  PROJECT_BOARD_ITEM: all,
  DISCUSSION: makers,
  DISCUSSION_MESSAGE: makers,
  TASK_FEED_ITEM: /(?:By|"user":\{"_id)":"([\w-]+)"/g,
};

const namesIn = (text: string, pattern: RegExp): string[] => Array.from(text.matchAll(pattern), ([, id = '']) => id);

function boardIn({ kind, id, text }: StoredEntity): string | undefined {
  if (isBoardKind(kind)) return id;
  if (kind === 'TASK') return projectIdIn(text);
  if (kind === 'PAPER_ITEM') return /"paperId":"([\w-]+)"/.exec(text)?.[1];
  return kind === 'PROJECT_BOARD_ITEM' ? /"projectBoardId":"([\w-]+)"/.exec(text)?.[1] : undefined;
}

/** Who is or was on a board. */
const peopleOn = (work: Work, boardId: string): Set<string> =>
  new Set([...memberIds({ members: findBoard(work, boardId)?.entity.members ?? [] }), ...formerOn(work, boardId)]);

/**
 * Whoever sees what somebody has done gets their name and picture. Clients can write any id into some of these fields, and things come
 * from one board to another: so a board and what stands there tell only of those who are or were on it.
 */
export function addNamed(work: Work, payload: Payload, records: Iterable<StoredEntity>): void {
  const named = new Set<string>();
  const isMissing = (id: string): boolean => id !== work.actor.userId && !payload.has('USER', id);
  const boards = new Map<string, Set<string>>();
  const missingOn = (boardId: string): Set<string> => {
    let missing = boards.get(boardId);
    if (!missing) {
      missing = new Set([...peopleOn(work, boardId)].filter(isMissing));
      boards.set(boardId, missing);
    }
    return missing;
  };
  for (const record of records) {
    const pattern = peopleIn[record.kind];
    const boardId = pattern && boardIn(record);
    const missing = boardId === undefined ? undefined : missingOn(boardId);
    // Mostly everybody is there already, and nothing has to be read.
    if (!pattern || missing?.size === 0) continue;
    const ids = namesIn(record.text, pattern).filter(isMissing);
    if (!ids.length) continue;
    const told = missing ?? peopleAround(work, record);
    for (const id of ids) {
      if (!told || told.has(id)) named.add(id);
      missing?.delete(id);
    }
  }
  addUsers(work, payload, named);
}

/**
 * Whoever holds a task gets the same of those whom a change of it names. On a board they know its members, and are told of its visitors;
 * those who see it only on a map know neither, and without a board people who were given a task by different others may be strangers.
 */
export function introduceNamed(work: Work, before: Entity<'TASK'> | undefined, after: Entity<'TASK'>): void {
  const one = held('TASK', after);
  const readers = after.projectId ? readersByMap(work, one) : readersOf(work, one);
  // Whoever has a task alone meets others by it only when it leaves a board: its maker may never have been there.
  if (readers.length < (before?.projectId || after.projectId ? 1 : 2)) return;
  const known = new Set(before && before.projectId === after.projectId ? namesIn(JSON.stringify(before), all) : []);
  const isNews = (id: string): boolean => !known.has(id) && readers.some((reader) => reader !== id);
  const ids = new Set(namesIn(JSON.stringify(after), all).filter(isNews));
  const told = ids.size ? peopleAround(work, { kind: 'TASK', id: after._id }) : undefined;
  for (const id of ids) {
    const user = told?.has(id) ? work.find('USER', id) : undefined;
    if (user) introduce(work, user, readers);
  }
}

/** Those of a task, or who have put files into a chat; nothing where the service itself has written who it was. */
function peopleAround(work: Work, { kind, id }: Pick<StoredEntity, 'kind' | 'id'>): ReadonlySet<string> | undefined {
  if (kind === 'DISCUSSION') return new Set(work.find(kind, id)?.attachments.map(({ addedBy }) => addedBy));
  const task = kind === 'TASK' ? work.find(kind, id) : undefined;
  if (!task) return undefined;
  if (task.projectId) return peopleOn(work, task.projectId);
  const history = work.linked('TASK_FEED_ITEM.taskId', id).map(({ user }) => user._id);
  return new Set([...peopleOfTask(task), ...history]);
}
