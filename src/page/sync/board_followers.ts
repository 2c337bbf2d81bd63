import { isRecord } from '../../shared/json';
import type { UserFields } from '../../shared/protocol/fields/user';
import type { BoardKind } from '../../shared/derive/permissions';
import { type EntityKind, payloadKeys } from '../../shared/protocol/kinds';
import type { Attributes } from '../../shared/protocol/patch';
import { isBoardKind, publicBoardIds } from '../model/user_boards';
import type { EntityRecords } from './entity_records';

/** The board on which something stands, by the field that names it. */
const homes = { projectId: 'PROJECT', paperId: 'PAPER', projectBoardId: 'PROJECT_BOARD' } as const;
const contents: ReadonlySet<EntityKind> = new Set(['TASK', 'GROUP', 'DEPENDENCY', 'PAPER_ITEM', 'PROJECT_BOARD_ITEM']);

/**
 * A public board answers to everybody, but tells what happens there only to its members, to those who have opened it, and of a task to
 * those who see it on a map: they get the board with it. Whoever has left it would keep what it was when something last asked for it.
 */
export function isFollowed(
  records: EntityRecords,
  userId: string,
  kind: EntityKind,
  record: Attributes,
  answer: object = {},
): boolean {
  if (!isBoardKind(kind)) {
    if (standsWithoutTask(records, kind, record)) return false;
    if (!contents.has(kind)) return true;
    return Object.entries(homes).every(([field, board]) => {
      const id = record[field];
      return typeof id !== 'string' || records.storedRecord(board, id) !== undefined || holds(answer, board, id);
    });
  }
  const { members, visibility, _id: id } = record;
  const isMember = Array.isArray(members) && members.some((member) => isRecord(member) && member['userId'] === userId);
  const user = records.confirmedOf('USER', userId) as unknown as UserFields | undefined;
  return visibility !== 'PUBLIC' || isMember || (user !== undefined && publicBoardIds(user, kind).includes(String(id)));
}

function holds(answer: object, kind: BoardKind, id: string): boolean {
  const list: unknown = Reflect.get(answer, payloadKeys[kind].many);
  return Array.isArray(list) && list.some((record) => isRecord(record) && record['_id'] === id);
}

/** Reminders come with their task. One alone would stay when the task's board goes, of which this client knows nothing. */
export function standsWithoutTask(records: EntityRecords, kind: EntityKind, record: Attributes): boolean {
  const taskId = kind === 'REMINDER' ? record['taskId'] : kind === 'DATE_REMINDER' ? record['entityId'] : undefined;
  return typeof taskId === 'string' && records.confirmedOf('TASK', taskId) === undefined;
}

/**
 * Whether the person sees only their own tasks on the board of this one, which is none of them. After a crash messages come again from
 * before that, while the board is on the disk as it was later.
 */
export function isOfOthers(records: EntityRecords, userId: string, { projectId, assigned }: Attributes): boolean {
  const board = typeof projectId === 'string' ? records.storedRecord('PROJECT', projectId) : undefined;
  const entryIn = (list: unknown): Attributes | undefined =>
    Array.isArray(list) ? list.filter(isRecord).find((entry) => entry['userId'] === userId) : undefined;
  return entryIn(board?.['members'])?.['permissionGroup'] === 'ASSIGNED_TASKS' && !entryIn(assigned);
}
