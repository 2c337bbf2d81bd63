import { closesLoop } from '../../../shared/derive/dependency';
import { arrivalOf } from '../../../shared/derive/discussion';
import { discussionIdOfBoard, discussionIdOfUsers, isDerivedId } from '../../../shared/ids';
import { isRecord } from '../../../shared/json';
import { minuteMs } from '../../../shared/days';
import { type EntityKind, isEntityKind } from '../../../shared/protocol/kinds';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { type BoardKind, commonFields, type Entity, type Held, held, isBoardKind, newRecord } from '../entity';
import { introduceGuest, introduceVisitor } from '../guests';
import { linkedProjectFields } from '../linked_project';
import { hideInvited } from '../people_in_texts';
import { denied, invalid } from '../refusal';
import { isContent, requireCreation, requireRight, requireSight } from '../rights';
import { placeOf } from '../rules/trees';
import { type Attribute, isId, isInstant, takeShape } from '../shape';
import { findBoard, isMember, isProductTemplate, knowsAll, memberIds, readersOf, sightOf } from '../sight';
import type { Work } from '../work';
import type { Corrections } from './corrections';
import { leaveOutForeignEntries } from './own_entries';
import { requireRoomOnBoard } from './board_room';
import { requireReferences, requireRoomBelow } from './references';

type Attributes = Readonly<Record<string, unknown>>;

/** What only the service or the client's own memory says about an entity. */
const unstored: readonly (Attribute | 'updatedBy' | 'dirty' | 'loaded')[] = [
  'permissions',
  'updatedBy',
  'localUndoRedo',
  'keepers',
  'userId',
  'ownerUserId',
  'inactiveOwner',
  'arrivedAt',
  'dirty',
  'loaded',
];

/** A client made an entity: it is stored as sent, but for what the service decides. */
export function createByClient(work: Work, data: Attributes, corrections: Corrections): void {
  const { type: kind, attributes } = data;
  if (!isEntityKind(kind) || !isRecord(attributes)) throw invalid('CREATE_ENTITY');
  const id = attributes['_id'];
  if (!isId(id)) throw invalid('_id');
  // Whoever took the id of a chat that is still to come would keep its people from ever opening it.
  if (isDerivedId(id) && kind !== 'DISCUSSION') throw denied('DERIVED_ID');
  const existing = work.get(id);
  const isChat = existing?.kind === 'DISCUSSION' && kind === 'DISCUSSION';
  if (isChat) reopenPair(work, existing.entity, attributes);
  // Two clients may open the same chat, whose id is derived, or one may send the same creation twice.
  const present = work.get(id);
  if (present?.kind === kind && sightOf(work, present, work.actor.userId) === 'yes') {
    corrections.reload(kind, id);
    return;
  }
  // Whoever may not know of a chat is refused it as if it were new.
  if (existing && !isChat) throw denied();
  const { userId, now } = work.actor;
  const { createdAt } = attributes;
  const isSane = isInstant(createdAt) && Date.parse(createdAt) <= Date.parse(now) + minuteMs;
  const record = newRecord(commonFields(id, isSane ? createdAt : now), {
    ...(kind === 'TASK' && { projectId: null }),
    ...attributes,
  });
  for (const name of unstored) if (name in record) delete record[name];
  record['createdBy'] = userId;
  if (isBoardKind(kind)) record['ownerUserId'] = userId;
  if (kind === 'REMINDER' || kind === 'DATE_REMINDER') record['userId'] = userId;
  takeShape(kind, record);
  hideInvited(work, record);
  if (leaveOutForeignEntries(record, userId)) corrections.reload(kind, id);
  Object.assign(record, decidedFields(work, held<EntityKind>(kind, record as unknown as Entity), corrections));
  if (existing) throw denied();
  introduceGuest(work);
  const created = held<EntityKind>(kind, record as unknown as Entity);
  if (isContent(created)) introduceVisitor(work, created);
  work.createWhole(kind, record, { isEcho: true });
}

/** Judges the creation by its kind, and answers the fields that are not stored as they were sent. */
function decidedFields(work: Work, one: Held, corrections: Corrections): Attributes {
  const { userId } = work.actor;
  if (isContent(one)) {
    requireCreation(work, one, userId);
    requireReferences(work, undefined, one);
    requireRoomBelow(work, undefined, one);
    requireRoomOnBoard(work, undefined, one);
    if (one.kind === 'TASK' && !one.entity.projectId) requireKnown(work, memberIds({ members: one.entity.assigned }));
    if (one.kind === 'DEPENDENCY') requireDependency(work, one.entity);
    // Others may already have hung on it what it is to hang on.
    if (one.kind === 'GROUP') return { parentId: placeOf(work, one).parentId };
    if (one.kind !== 'TASK' || one.entity.followers.some((follower) => follower.userId === userId)) return {};
    // Who writes a task down hears what becomes of it.
    return { followers: [...one.entity.followers, { userId, reason: 'AUTHOR' }] };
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
      return { type: 'USER', notifiedUsers, ...arrivalOf(discussion, one.entity.createdAt, work.actor.now) };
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
  if (!knowsAll(work, work.actor.userId, userIds)) throw denied();
}

/** Tasks push each other's dates along the link: so it takes the rights of the board that both stand on. */
export function requireDependency(work: Work, dependency: Entity<'DEPENDENCY'>): void {
  const { _id, projectId, predecessorTaskId, successorTaskId } = dependency;
  for (const id of [predecessorTaskId, successorTaskId]) {
    const task = work.require('TASK', id);
    requireSight(work, held('TASK', task), work.actor.userId);
    if (task.projectId !== projectId) throw invalid('tasks of another board');
  }
  const links = projectId ? work.linked('DEPENDENCY.projectId', projectId).filter((link) => link._id !== _id) : [];
  if (closesLoop(links, dependency)) throw invalid('loop of dependencies');
}

/** A new board has its maker as its one member; everybody else comes by invitation. That of a map has the map's. */
function newBoard(work: Work, { kind, entity }: Held<BoardKind>, corrections: Corrections): Attributes {
  const { userId, now } = work.actor;
  const { type, members } = entity;
  if (type === 'INBOX' || isProductTemplate(entity)) throw denied();
  if (kind === 'PROJECT' && entity.parentBoardId) {
    const paper = held('PAPER', work.require('PAPER', entity.parentBoardId));
    requireRight(paper, 'update', userId);
    if (work.linked('PROJECT.parentBoardId', entity.parentBoardId).length) throw invalid('linked task board exists');
    // Making it decides nothing that is up to the map's administrators.
    if (entity.visibility !== 'PRIVATE') throw denied('PERMISSION_GROUP');
    corrections.reload(kind, entity._id);
    return linkedProjectFields(paper.entity);
  }
  const own = members.find((member) => member.userId === userId);
  if (members.length > 1) corrections.reload(kind, entity._id);
  const added = { _id: work.environment.newId(), userId, addedBy: userId, addedAt: now };
  return { members: [{ ...added, ...own, permissionGroup: 'ADMIN' }] };
}

/**
 * Two people have one chat, under the one id that belongs to them. When it was deleted, or one of them has left, it opens
 * again.
 */
function reopenPair(work: Work, chat: Entity<'DISCUSSION'>, { members }: Attributes): void {
  const { userId, now } = work.actor;
  const wanted = Array.isArray(members) ? (members as unknown[]).filter(isRecord) : [];
  const pair = [...new Set([userId, ...wanted.flatMap((member) => (isId(member['userId']) ? member['userId'] : []))])];
  if (chat.type !== 'ONE_TO_ONE' || chat._id !== idOfPair(pair)) return;
  const builder = new PatchBuilder();
  if (chat.deleted) builder.update('deleted', false);
  for (const id of pair) {
    if (!isMember(chat, id)) builder.add('members', { userId: id, addedBy: userId, addedAt: now }, { userId: id });
  }
  const patches = builder.getPatches();
  if (patches.length) work.update('DISCUSSION', chat._id, patches);
}

/** One person alone has a chat too. */
const idOfPair = ([first = '', second = first, ...others]: readonly string[]): string | undefined =>
  others.length ? undefined : discussionIdOfUsers([first, second]);

function newDiscussion(work: Work, discussion: Entity<'DISCUSSION'>): Attributes {
  const { userId } = work.actor;
  const { _id, type, parentId, members } = discussion;
  const fields = { lastDiscussionMessageCreatedAt: null, lastSeenDiscussionMessageCreatedAts: {} };
  if (isBoardKind(type as EntityKind)) {
    const board = findBoard(work, parentId);
    if (!board || board.kind !== type) throw invalid('parentId');
    requireSight(work, board, userId);
    if (_id !== discussionIdOfBoard(type, board.entity._id)) throw invalid('_id');
    return { ...fields, members: [] };
  }
  const people = new Set(memberIds({ members }));
  const isPair = type === 'ONE_TO_ONE';
  if (!(isPair || type === 'MULTI_USER') || parentId || !people.has(userId)) throw invalid('members');
  if (isPair ? _id !== idOfPair([...people]) : isDerivedId(_id)) throw invalid('_id');
  requireKnown(work, [...people]);
  return fields;
}
