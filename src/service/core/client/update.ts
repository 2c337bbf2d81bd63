import { isRecord } from '../../../shared/json';
import type { UserFields } from '../../../shared/protocol/fields/user';
import { type EntityKind, isEntityKind } from '../../../shared/protocol/kinds';
import { Operations, type Patch, patchedAttributes } from '../../../shared/protocol/patch';
import { type BoardKind, type Entity, type Held, held, isBoard } from '../entity';
import { denied, invalid, notFound, Refusal } from '../refusal';
import {
  changePath,
  type ContentKind,
  concerned,
  isContent,
  requireBoardChange,
  requireContentChange,
  requireCreation,
  requireRight,
  requireSight,
} from '../rights';
import { isId } from '../shape';
import { findBoard } from '../sight';
import type { Work } from '../work';
import { requireKnown } from './create';

/** What no client changes by itself. */
const fixed = new Set(['_id', 'version', 'createdBy', 'createdAt', 'permissions', 'ownerUserId', 'userId']);

/** What people change of their own record: marks and choices, nothing that rights or sign-in hang on. */
const userSettings = new Set<string>([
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
] satisfies (keyof UserFields)[]);

/** Kept by the service. */
const keptOfDiscussion = new Set([
  'type',
  'parentId',
  'lastDiscussionMessageCreatedAt',
  'lastSeenDiscussionMessageCreatedAts',
]);

const attributeOf = ({ path }: Patch): string => path.split('/')[1] ?? '';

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
  (value['_p0'] === undefined || isRecord(value['_p0']));

/** A client changed an entity: the patches count as a whole or not at all. */
export function updateByClient(work: Work, data: Readonly<Record<string, unknown>>): void {
  const { type: kind, id } = data;
  if (!isEntityKind(kind) || !isId(id)) throw invalid('UPDATE_ENTITY');
  const patches = parsePatches(data['patches']);
  const one = work.get(id);
  if (one?.kind !== kind) throw notFound();
  if (patches.some((patch) => fixed.has(attributeOf(patch)))) throw denied();
  requireChange(work, one, patches);
  work.update(kind, id, patches, { isEcho: true });
}

function requireChange(work: Work, one: Held, patches: readonly Patch[]): void {
  const { userId } = work.actor;
  const { entity } = one;
  // Only bringing it back reaches an entity that is deleted; what is judged then is the right to delete it.
  const isRestored = patches.some(({ path, value }) => path === '/deleted' && value === false);
  if (entity.deleted && !isRestored) throw new Refusal(404, 'DELETED');
  const present: Held = held<EntityKind>(one.kind, { ...entity, deleted: false } as Entity);
  requireSight(work, present, userId);
  requireOwnEntries(entity, patches, userId);

  if (isBoard(present)) {
    requireBoardChange(present, patches, userId);
    const added = patches.filter((patch) => changePath(patch) === 'members/add');
    requireKnown(
      work,
      added.flatMap((patch) => memberIdOf(patch.value)),
    );
  } else if (isContent(present)) {
    requireContentChange(work, present, patches, userId);
    const changed = patchedAttributes({ ...entity }, patches);
    if (['projectId', 'paperId', 'projectBoardId'].some((home) => home in changed)) {
      requireCreation(work, held(present.kind, { ...entity, ...changed } as never), userId);
    }
    const assignees = patches.filter((patch) => changePath(patch) === 'assigned/add');
    if (present.kind === 'TASK' && !present.entity.projectId) {
      requireKnown(
        work,
        assignees.flatMap((patch) => memberIdOf(patch.value)),
      );
    }
  } else requireOtherChange(work, present, patches);
}

const memberIdOf = (value: unknown): string[] =>
  isRecord(value) && typeof value['userId'] === 'string' ? [value['userId']] : [];

/** Nobody writes a comment or reacts in the name of somebody else. */
function requireOwnEntries(entity: Entity, patches: readonly Patch[], userId: string): void {
  for (const patch of patches) {
    const path = changePath(patch);
    if (path !== 'comments/add' && !path.endsWith('reactions/add') && path !== 'reactions/remove') continue;
    if (concerned(entity, patch).some(({ addedBy }) => addedBy !== undefined && addedBy !== userId)) throw denied();
  }
}

function requireOtherChange(
  work: Work,
  one: Exclude<Held, Held<BoardKind | ContentKind>>,
  patches: readonly Patch[],
): void {
  const { userId } = work.actor;
  const only = (...attributes: string[]): void => {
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
      break;
    case 'IMPORT_JOB':
    case 'EXPORT_JOB':
      only('status');
      if (patches.some(({ value }) => value !== 'CANCELLED')) throw denied();
      break;
    case 'DISCUSSION': {
      const { parentId } = one.entity;
      if (patches.some((patch) => keptOfDiscussion.has(attributeOf(patch)))) throw denied();
      const board = findBoard(work, parentId);
      if (board) {
        only('name', 'attachments', 'avatarUrl', 'avatarPalette');
        requireRight(board, 'discussionMessage/create', userId);
      }
      requireKnownMembers(work, patches);
      break;
    }
    case 'DISCUSSION_MESSAGE':
      if (one.entity.createdBy !== userId || one.entity.type !== 'USER') only('reactions');
      if (patches.some((patch) => ['discussionId', 'type'].includes(attributeOf(patch)))) throw denied();
      break;
    case 'USER_GROUP':
      requireKnownMembers(work, patches);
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

/** Chats and teams take new members by patch, but only people whom the user knows. */
function requireKnownMembers(work: Work, patches: readonly Patch[]): void {
  for (const patch of patches) {
    if (attributeOf(patch) !== 'members') continue;
    const path = changePath(patch);
    if (path !== 'members/add' && path !== 'members/remove') throw denied();
    if (path === 'members/add') requireKnown(work, memberIdOf(patch.value));
  }
}

function requireOwnSettings(user: Entity<'USER'>, patches: readonly Patch[], userId: string): void {
  if (user._id !== userId) throw denied();
  for (const patch of patches) {
    const attribute = attributeOf(patch);
    if (!userSettings.has(attribute)) throw denied();
    // Who is a contact, and whether that person has an account, is not for the user to say.
    const isMark = changePath(patch).startsWith('contacts/update/') && !/\/(userId|status)$/.test(patch.path);
    if (attribute === 'contacts' && !isMark) throw denied();
  }
}
