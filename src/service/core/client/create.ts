import { closesLoop } from '../../../shared/derive/dependency';
import { isRecord } from '../../../shared/json';
import { minuteMs } from '../../../shared/days';
import { type EntityKind, isEntityKind } from '../../../shared/protocol/kinds';
import { type BoardKind, commonFields, type Entity, type Held, held, isBoardKind, newRecord } from '../entity';
import { denied, invalid } from '../refusal';
import { isContent, requireCreation, requireRight, requireSight } from '../rights';
import { complete, isId, isInstant } from '../shape';
import { findBoard, knows, memberIds, readersOf, sightOf } from '../sight';
import type { Work } from '../work';
import type { Corrections } from './corrections';
import { leaveOutForeignEntries } from './own_entries';

type Attributes = Readonly<Record<string, unknown>>;

/** What only the service or the client's own memory says about an entity. */
const unstored = ['permissions', 'updatedBy', 'localUndoRedo', 'userId', 'ownerUserId', 'dirty', 'loaded'];

/** A client made an entity: it is stored as sent, but for what the service decides. */
export function createByClient(work: Work, data: Attributes, corrections: Corrections): void {
  const { type: kind, attributes } = data;
  if (!isEntityKind(kind) || !isRecord(attributes)) throw invalid('CREATE_ENTITY');
  const id = attributes['_id'];
  if (!isId(id)) throw invalid('_id');
  const existing = work.get(id);
  if (existing) {
    // Two clients may open the same chat, whose id is derived, or one may send the same creation twice.
    if (existing.kind !== kind || sightOf(work, existing, work.actor.userId) !== 'yes') throw denied();
    corrections.reload(kind, id);
    return;
  }
  const { userId, now } = work.actor;
  const { createdAt } = attributes;
  const isSane = isInstant(createdAt) && Date.parse(createdAt) <= Date.parse(now) + minuteMs;
  const record = newRecord(commonFields(id, isSane ? createdAt : now), attributes);
  for (const name of unstored) if (name in record) delete record[name];
  record['createdBy'] = userId;
  if (isBoardKind(kind)) record['ownerUserId'] = userId;
  if (kind === 'REMINDER' || kind === 'DATE_REMINDER') record['userId'] = userId;
  complete(kind, record);
  if (leaveOutForeignEntries(record, userId)) corrections.reload(kind, id);
  Object.assign(record, decidedFields(work, held<EntityKind>(kind, record as unknown as Entity), corrections));
  work.createWhole(kind, record, { isEcho: true });
}

/** Judges the creation by its kind, and answers the fields that are not stored as they were sent. */
function decidedFields(work: Work, one: Held, corrections: Corrections): Attributes {
  const { userId } = work.actor;
  if (isContent(one)) {
    requireCreation(work, one, userId);
    if (one.kind === 'TASK' && !one.entity.projectId) requireKnown(work, memberIds({ members: one.entity.assigned }));
    if (one.kind === 'DEPENDENCY') requireDependency(work, one.entity);
    return {};
  }
  switch (one.kind) {
    case 'PROJECT':
    case 'PAPER':
    case 'PROJECT_BOARD':
      return newBoard(work, one, corrections);
    case 'DISCUSSION':
      return newDiscussion(work, one.entity);
    case 'DISCUSSION_MESSAGE': {
      const discussion = work.require('DISCUSSION', one.entity.discussionId);
      requireSight(work, held('DISCUSSION', discussion), userId);
      const board = findBoard(work, discussion.parentId);
      if (board) requireRight(board, 'discussionMessage/create', userId);
      const readers = readersOf(work, held('DISCUSSION', discussion));
      const notifiedUsers = one.entity.notifiedUsers.filter((user) => readers.includes(user.userId));
      return { type: 'USER', notifiedUsers };
    }
    case 'USER_GROUP':
      requireKnown(work, memberIds(one.entity));
      return {};
    case 'VIDEO_MEETING':
      if (!readersOf(work, one).includes(userId)) throw denied();
      return {};
    case 'FOLDER':
      return {};
    case 'REMINDER':
    case 'FROG':
      requireSight(work, held('TASK', work.require('TASK', one.entity.taskId)), userId);
      return {};
    case 'DATE_REMINDER':
      requireSight(work, held('TASK', work.require('TASK', one.entity.entityId)), userId);
      return { processed: false };
    case 'USER':
    case 'NOTIFICATION':
    case 'TASK_FEED_ITEM':
    case 'USER_TASK_DATA':
    case 'IMPORT_JOB':
    case 'EXPORT_JOB':
      throw denied();
  }
}

export function requireKnown(work: Work, userIds: readonly string[]): void {
  if (!userIds.every((id) => knows(work, work.actor.userId, id))) throw denied();
}

function requireDependency(work: Work, dependency: Entity<'DEPENDENCY'>): void {
  for (const id of [dependency.predecessorTaskId, dependency.successorTaskId]) {
    requireSight(work, held('TASK', work.require('TASK', id)), work.actor.userId);
  }
  const links = dependency.projectId ? work.linked('DEPENDENCY.projectId', dependency.projectId) : [];
  if (closesLoop(links, dependency)) throw invalid('loop of dependencies');
}

/** A new board has its maker as its one member; everybody else comes by invitation. */
function newBoard(work: Work, { kind, entity }: Held<BoardKind>, corrections: Corrections): Attributes {
  const { userId, now } = work.actor;
  const { type, members } = entity;
  if (type === 'INBOX' || type?.startsWith('ZUVO_')) throw denied();
  if (kind === 'PROJECT' && entity.parentBoardId) {
    const paper = held('PAPER', work.require('PAPER', entity.parentBoardId));
    requireRight(paper, 'update', userId);
    if (work.linked('PROJECT.parentBoardId', entity.parentBoardId).length) throw invalid('linked task board exists');
  }
  const own = members.find((member) => member.userId === userId);
  if (members.length > 1) corrections.reload(kind, entity._id);
  const added = { _id: work.environment.newId(), userId, addedBy: userId, addedAt: now };
  return { members: [{ ...added, ...own, permissionGroup: 'ADMIN' }] };
}

function newDiscussion(work: Work, discussion: Entity<'DISCUSSION'>): Attributes {
  const { userId } = work.actor;
  const { type, parentId, members } = discussion;
  const fields = { lastDiscussionMessageCreatedAt: null, lastSeenDiscussionMessageCreatedAts: {} };
  if (isBoardKind(type as EntityKind)) {
    const board = findBoard(work, parentId);
    if (!board || board.kind !== type) throw invalid('parentId');
    requireSight(work, board, userId);
    if (work.linked('DISCUSSION.parentId', board.entity._id).length) throw invalid('the board has its chat');
    return { ...fields, members: [] };
  }
  const people = new Set(memberIds({ members }));
  const isPair = type === 'ONE_TO_ONE';
  if (!(isPair || type === 'MULTI_USER') || parentId || !people.has(userId)) throw invalid('members');
  if (isPair && people.size > 2) throw invalid('members');
  requireKnown(work, [...people]);
  return fields;
}
