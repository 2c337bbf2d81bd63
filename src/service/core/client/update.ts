import { isDeletion, isRestoration } from '../../../shared/derive/deletion';
import { isRecord } from '../../../shared/json';
import type { UserFields } from '../../../shared/protocol/fields/user';
import { type EntityFields, type EntityKind, isEntityKind } from '../../../shared/protocol/kinds';
import { limits } from '../../../shared/protocol/limits';
import { Operations, type Patch, standingPatches } from '../../../shared/protocol/patch';
import {
  attributesOf,
  type Board,
  type BoardKind,
  type Entity,
  type Held,
  held,
  isBoard,
  isBoardKind,
} from '../entity';
import { introduceGuest, introduceVisitor } from '../guests';
import { withoutInvited } from '../people_in_texts';
import { denied, invalid, notFound, Refusal } from '../refusal';
import {
  changePath,
  type ContentKind,
  homeId,
  homeOf,
  isContent,
  mayEndCaptureMode,
  requireBoardChange,
  requireContentChange,
  requireMove,
  requireRight,
  requireSight,
} from '../rights';
import { type Attribute, attributeOf, isId, type ShapedChange, shapedChange } from '../shape';
import { patchesOffBoard } from '../rules/task_places';
import { isItem, keepOthers } from '../rules/trees';
import { findBoard, isMember, isProductTemplate, memberIds } from '../sight';
import type { Work } from '../work';
import { noteWriting } from '../writing';
import { requireDependency, requireKnown } from './create';
import { requireEntry, requireOwnAdditions, requireOwnEntries } from './own_entries';
import { requireRoomOnBoard } from './board_room';
import { keepContentsStill, keptStill, measuredNow } from './element_places';
import { requireNoRing, requireReferences, requireRoomBelow } from './references';

/** What no client changes by itself. */
const fixed = new Set<Attribute>([
  '_id',
  'version',
  'createdBy',
  'createdAt',
  'permissions',
  'ownerUserId',
  'inactiveOwner',
  'userId',
]);

/** What people change of their own record: marks and choices, nothing that rights or sign-in hang on. */
const userSettings = new Set<Attribute>([
  'avatarUrl',
  'avatarPalette',
  'lastActiveAt',
  'presenceStatusType',
  'presenceStatusText',
  'presenceStatusClearType',
  'presenceStatusClearAt',
  'jobTitle',
  'language',
  'timezone',
  'weekStartDay',
  'theme',
  'settings',
  'contacts',
  'discussions',
  'sentLastViewedAt',
  'paperSettings',
  'projectSettings',
  'projectBoardSettings',
  'paperSettings2',
  'projectSettings2',
  'projectBoardSettings2',
  'folderSettings2',
  'publicPapers',
  'publicProjects',
  'publicProjectBoards',
  'seenInfoMessages',
  'tags',
  'task-dependency-filter',
  'project-completed-filter',
  'defaultAllowWorkflowSubCategories',
  'completedTasksAchievementShow',
  'completedTasksAchievementDismissedCount',
  'completedTasksAchievementShareTokens',
] satisfies (keyof UserFields)[]);

/**
 * What else of a kind stays as it was made, or is kept by the service. Above all what an entity belongs to: the rights
 * and the consequences of every later change hang on it.
 */
const fixedOfKind: Partial<Record<EntityKind, readonly Attribute[]>> = {
  PROJECT: ['parentBoardId', 'publicPasswordSet'],
  PAPER: ['publicPasswordSet'],
  PROJECT_BOARD: ['publicPasswordSet'],
  DISCUSSION: ['type', 'parentId', 'lastDiscussionMessageCreatedAt', 'lastSeenDiscussionMessageCreatedAts'],
  DISCUSSION_MESSAGE: ['type', 'discussionId', 'arrivedAt', 'replyDiscussionMessageId', 'replyCount'],
  VIDEO_MEETING: ['entityType', 'entityId'],
  REMINDER: ['taskId'],
  DATE_REMINDER: ['entityId'],
  FROG: ['taskId'],
  TASK: ['keepers'],
} satisfies { [K in EntityKind]?: (keyof EntityFields[K])[] };

/** Stands for an empty list of patches where rights are judged. */
const noChange: Patch = { op: 'UPDATE', path: '/nothing', value: null };

export function parsePatches(value: unknown): Patch[] {
  if (!Array.isArray(value)) throw invalid('patches');
  return value.map((patch: unknown) => {
    if (!isPatch(patch)) throw invalid('patch');
    return patch;
  });
}

const isPatch = (value: unknown): value is Patch =>
  isRecord(value) &&
  typeof value['op'] === 'string' &&
  Object.hasOwn(Operations, value['op']) &&
  typeof value['path'] === 'string' &&
  value['path'].startsWith('/') &&
  value['path'].split('/').length <= limits.path + 1 &&
  (value['_p0'] === undefined || isRecord(value['_p0'])) &&
  (value['pulled'] === undefined || isRecord(value['pulled']));

/** A client changed an entity: the patches count as a whole or not at all. */
export function updateByClient(work: Work, data: Readonly<Record<string, unknown>>): void {
  const { type: kind, id } = data;
  if (!isEntityKind(kind) || !isId(id)) throw invalid('UPDATE_ENTITY');
  const patches = parsePatches(data['patches']);
  const one = work.get(id);
  if (one?.kind !== kind) throw notFound();
  const isFixed = (name: Attribute): boolean => fixed.has(name) || !!fixedOfKind[kind]?.includes(name);
  if (patches.some((patch) => isFixed(attributeOf(patch)))) throw denied();
  const measured = one.kind === 'PROJECT_BOARD_ITEM' ? measuredNow(work, one.entity, patches) : patches;
  const present = standingPatches(measured, (name) => Reflect.get(one.entity, name));
  const standing = withoutOutdated(work, one, present);
  const judged = withoutInvited(work, requireChange(work, one, standing));
  if (patches.length > 0 && standing.length === 0) return;
  // It has come back with what it hangs on.
  if (isRestoration(judged) && judged.length === 1 && !one.entity.deleted) return;
  if (kind !== 'USER') introduceGuest(work);
  if (isContent(one) && judged.some(saysSomething)) introduceVisitor(work, one);
  noteWriting(work, kind, id, judged);
  const { along } = data;
  if (isItem(one) && takesAlong(one, judged)) {
    keepOthers(work, one, Array.isArray(along) ? new Set(along.filter(isId)) : undefined);
  }
  work.update(kind, id, [...judged, ...patchesOffBoard(work, one, judged)], { isEcho: true });
  if (one.kind === 'PROJECT_BOARD_ITEM') keepContentsStill(work, one.entity, standing);
}

/** Some patches are left out without a word: their sender could not know yet that they don't count any more. */
function withoutOutdated(work: Work, one: Held, patches: readonly Patch[]): readonly Patch[] {
  if (one.kind === 'PROJECT_BOARD_ITEM') return keptStill(work, one.entity, patches);
  if (one.kind === 'USER') return patches.filter((patch) => !isFormerLook(one.entity, patch));
  // Another style may end the capture mode along with it. Whoever may not end that gets the style alone.
  const hasStyle = one.kind === 'PAPER' && patches.some((patch) => attributeOf(patch) === 'themeId');
  if (!hasStyle || mayEndCaptureMode(one, work.actor.userId)) return patches;
  return patches.filter((patch) => attributeOf(patch) !== 'captureMode');
}

/** A computer that was cut off tells late how far its person had read a chat by then. They may have read on elsewhere. */
function isFormerLook({ discussions }: Entity<'USER'>, { path, value, _p0 }: Patch): boolean {
  const [, attribute, key = '', name] = path.split('/');
  if (attribute !== 'discussions' || name !== 'lastSeenDiscussionMessageCreatedAt') return false;
  const seenAt = discussions[String(_p0?.matchKey ?? key)]?.lastSeenDiscussionMessageCreatedAt;
  return typeof value === 'string' && !!seenAt && value < seenAt;
}

const saysSomething = (patch: Patch): boolean => /^(?:comments|reactions)$/.test(attributeOf(patch));

/** Whether what hangs below the item goes with it: away, or to another board. */
const takesAlong = (one: Held<ContentKind>, patches: readonly Patch[]): boolean =>
  isDeletion(patches) ||
  patches.some((patch) => /^(?:paper|projectBoard)Id$/.test(attributeOf(patch)) && patch.value !== homeId(one)[1]);

/** Judges the change, and answers the patches that make it. */
function requireChange(work: Work, one: Held, patches: readonly Patch[]): readonly Patch[] {
  const { userId } = work.actor;
  const { entity } = one;
  // Only bringing it back reaches an entity that is deleted; what is judged then is the right to delete it.
  if (entity.deleted && !isRestoration(patches)) throw new Refusal(404, 'DELETED');
  const present: Held = held<EntityKind>(one.kind, { ...entity, deleted: false } as Entity);
  // What stands on a deleted board has gone with it, and its writer is told so: nobody has taken a right away.
  if (isContent(present)) homeOf(work, present);
  requireSight(work, present, userId);
  const { changed, patches: shaped } = changeOf(one, patches);
  requireOwnEntries(attributesOf(entity), changed, userId);
  const after: Held = held<EntityKind>(one.kind, { ...present.entity, ...changed } as Entity);

  // Even a list without patches counts as a change, which not everybody who reads may make.
  const judged = patches.length > 0 ? patches : [noChange];

  if (isBoard(present) && isBoard(after)) {
    requireBoardChange(present, judged, after.entity.members, userId);
    if ('type' in changed) requireTypeChange(work, present.entity, after.entity);
  } else if (isContent(present) && isContent(after)) {
    requireContentChange(work, present, judged, userId);
    requireEntry(attributesOf(entity), changed, patches);
    requireMove(work, present, after, userId);
    requireReferences(work, present, after);
    requireNoRing(work, present, after);
    requireRoomBelow(work, present, after);
    requireRoomOnBoard(work, isContent(one) ? one : undefined, after);
    const isTurned = 'predecessorTaskId' in changed || 'successorTaskId' in changed;
    if (after.kind === 'DEPENDENCY' && isTurned) requireDependency(work, after.entity);
  } else if (!isBoard(present) && !isContent(present)) requireOtherChange(work, present, judged);
  if (isGroup(one) && isGroup(after)) requireGroupChange(one, after, userId);
  requireKnown(work, newPeople(present, after));
  return shaped;
}

type Group = Held<'DISCUSSION' | 'USER_GROUP'>;
const isGroup = (one: Held): one is Group => one.kind === 'DISCUSSION' || one.kind === 'USER_GROUP';

/** Nobody but its maker deletes a chat or team, and nobody else takes them out of it. The files of a chat are those of who added them. */
function requireGroupChange(before: Group, after: Group, userId: string): void {
  if (before.kind === 'DISCUSSION' && after.kind === 'DISCUSSION') {
    requireOwnAdditions(before.entity.attachments, after.entity.attachments, userId);
    // The talk of two opens again with the next word.
    if (before.entity.type === 'ONE_TO_ONE') return;
  }
  const { createdBy = '', deleted } = before.entity;
  if (createdBy === userId) return;
  const isOut = isMember(before.entity, createdBy) && !isMember(after.entity, createdBy);
  if (isOut || after.entity.deleted !== deleted) throw denied();
}

/** People make templates for themselves and their members; only staff publishes them to everybody. */
function requireTypeChange(work: Work, ...boards: Board[]): void {
  const isStaff = work.find('USER', work.actor.userId)?.features?.includes('INTERNAL_TEMPLATE_PUBLISHING');
  const isOrdinary = ({ type }: Board): boolean => type === undefined || type === 'NORMAL' || type === 'TEMPLATE';
  if (!boards.every((board) => isOrdinary(board) || (isStaff && isProductTemplate(board)))) throw denied();
}

function changeOf({ kind, entity }: Held, patches: readonly Patch[]): ShapedChange {
  try {
    return shapedChange(kind, attributesOf(entity), patches, true);
  } catch (error) {
    throw error instanceof Refusal ? error : invalid('patches');
  }
}

/** People are added by those who know them; on a board everybody knows its members. */
function newPeople(before: Held, after: Held): string[] {
  const listOf = ({ kind, entity }: Held): string[] => {
    if (kind === 'TASK') return entity.projectId ? [] : memberIds({ members: entity.assigned });
    const hasMembers = isBoardKind(kind) || kind === 'DISCUSSION' || kind === 'USER_GROUP';
    return hasMembers && 'members' in entity ? memberIds(entity) : [];
  };
  const old = new Set(listOf(before));
  return listOf(after).filter((id) => !old.has(id));
}

function requireOtherChange(
  work: Work,
  one: Exclude<Held, Held<BoardKind | ContentKind>>,
  patches: readonly Patch[],
): void {
  const { userId } = work.actor;
  const only = (...attributes: Attribute[]): void => {
    if (!patches.every((patch) => attributes.includes(attributeOf(patch)))) throw denied();
  };
  switch (one.kind) {
    case 'USER':
      requireOwnSettings(one.entity, patches, userId);
      break;
    case 'NOTIFICATION':
      only('dismissed');
      break;
    case 'TASK_FEED_ITEM':
      only('reactions');
      requireReactions(work, one.entity.projectId, 'taskFeedItem', patches);
      break;
    case 'IMPORT_JOB':
    case 'EXPORT_JOB':
      only('status');
      if (patches.some(({ value }) => value !== 'CANCELLED')) throw denied();
      break;
    case 'DISCUSSION': {
      const board = findBoard(work, one.entity.parentId);
      if (board) {
        only('name', 'attachments', 'avatarUrl', 'avatarPalette');
        requireRight(board, 'discussionMessage/create', userId);
      }
      // Everybody has exactly one pulse, and who shares it is not for one of them to say.
      if (one.entity.type === 'PULSE') only('attachments');
      requireSingleMembers(patches);
      // A talk between two stays theirs: whoever else is wanted comes into a new chat.
      if (one.entity.type === 'ONE_TO_ONE' && patches.some((patch) => changePath(patch) === 'members/add')) {
        throw denied();
      }
      break;
    }
    case 'DISCUSSION_MESSAGE':
      if (one.entity.createdBy !== userId || one.entity.type !== 'USER') only('reactions');
      requireReactions(work, work.find('DISCUSSION', one.entity.discussionId)?.parentId, 'discussionMessage', patches);
      break;
    case 'USER_GROUP':
      requireSingleMembers(patches);
      break;
    case 'USER_TASK_DATA':
      throw denied();
    // Their one reader may change everything that is not fixed; everybody in a meeting keeps its state.
    case 'FOLDER':
    case 'REMINDER':
    case 'DATE_REMINDER':
    case 'FROG':
    case 'VIDEO_MEETING':
      break;
  }
}

/** On a board it takes a right to react, but none to take a reaction back. */
function requireReactions(
  work: Work,
  boardId: string | null | undefined,
  word: 'taskFeedItem' | 'discussionMessage',
  patches: readonly Patch[],
): void {
  const isReacting = patches.some((patch) => attributeOf(patch) === 'reactions' && patch.op !== 'REMOVE');
  const board = isReacting ? findBoard(work, boardId) : undefined;
  if (board) requireRight(board, `${word}/update/reactions`, work.actor.userId);
}

/** Chats and teams change their members one by one. */
function requireSingleMembers(patches: readonly Patch[]): void {
  const paths = patches.filter((patch) => attributeOf(patch) === 'members').map(changePath);
  if (!paths.every((path) => path === 'members/add' || path === 'members/remove')) throw denied();
}

function requireOwnSettings(user: Entity<'USER'>, patches: readonly Patch[], userId: string): void {
  if (user._id !== userId) throw denied();
  for (const patch of patches) {
    const attribute = attributeOf(patch);
    if (patch !== noChange && !userSettings.has(attribute)) throw denied();
    // Who is a contact, and whether that person has an account, is not for the user to say.
    const isMark = changePath(patch).startsWith('contacts/update/') && !/\/(userId|status)$/.test(patch.path);
    if (attribute === 'contacts' && !isMark) throw denied();
  }
}
