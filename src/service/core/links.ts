import { peopleOfTask } from '../../shared/derive/task_people';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Entity } from './entity';
import { isGuest, publicBoardIds } from './sight';
import type { Link } from './storage';

type Value = string | null | undefined;
type Values = Iterable<Value | readonly [value: Value, sort: string]>;

const userIds = (list: readonly { userId?: string }[] | undefined): Value[] => (list ?? []).map(({ userId }) => userId);

/** Tasks in the archive sort by the time they went there, all others before them under the empty text. */
const archiveSort = ({ status, archivedAt, createdAt }: Entity<'TASK'>): string =>
  status === 'ARCHIVED' ? (archivedAt ?? createdAt) : '';

const isRunning = ({ status }: { status: string }): boolean => status !== 'COMPLETED' && status !== 'CANCELLED';

const dueReminder = ({ processed, remindAt }: Entity<'REMINDER' | 'DATE_REMINDER'>): Values =>
  processed || !remindAt ? [] : [['all', remindAt.date]];

const lists = {
  TASK: {
    projectId: (task) => [[task.projectId, archiveSort(task)]],
    assigned: (task) => userIds(task.assigned).map((id) => [id, archiveSort(task)] as const),
    /** Who assigned it to somebody else. */
    assignedBy: (task) => (task.assigned ?? []).map(({ byUserId }) => [byUserId, archiveSort(task)] as const),
    /** Tasks without a board, by the people whose tasks they are. */
    person: (task) => (task.projectId ? [] : peopleOfTask(task).map((id) => [id, archiveSort(task)] as const)),
  },
  GROUP: { projectId: ({ projectId }) => [projectId], parentId: ({ parentId }) => [parentId] },
  DEPENDENCY: {
    projectId: ({ projectId }) => [projectId],
    task: ({ predecessorTaskId, successorTaskId }) => [predecessorTaskId, successorTaskId],
  },
  PAPER_ITEM: {
    paperId: ({ paperId }) => [paperId],
    parentId: ({ parentId }) => [parentId],
    /** Relationships by the items at their ends. */
    end: ({ sourceId, targetId }) => [sourceId, targetId],
    categoryMember: ({ categoryMembers }) => categoryMembers ?? [],
    linked: ({ linkedEntities }) => (linkedEntities ?? []).map(({ entityId }) => entityId),
  },
  PROJECT_BOARD_ITEM: { projectBoardId: (item) => [item.projectBoardId], parentId: ({ parentId }) => [parentId] },
  PROJECT: {
    member: ({ members }) => userIds(members),
    parentBoardId: ({ parentBoardId }) => [parentBoardId],
    template: ({ type }) => (type === 'ZUVO_TEMPLATE' ? ['all'] : []),
  },
  PAPER: {
    member: ({ members }) => userIds(members),
    template: ({ type }) => (type?.startsWith('ZUVO_') ? ['all'] : []),
  },
  PROJECT_BOARD: {
    member: ({ members }) => userIds(members),
    template: ({ type }) => (type === 'ZUVO_TEMPLATE' ? ['all'] : []),
  },
  DISCUSSION: { member: ({ members }) => userIds(members), parentId: ({ parentId }) => [parentId] },
  DISCUSSION_MESSAGE: {
    discussionId: ({ discussionId, createdAt }) => [[discussionId, createdAt]],
    /** Those that came after a newer one, by when they came. */
    late: ({ discussionId, arrivedAt }) => (arrivedAt ? [[discussionId, arrivedAt]] : []),
  },
  USER: {
    email: ({ email }) => [email],
    teamOwner: ({ teamOwner }) => [teamOwner],
    /** Who has this person among the contacts. */
    contact: ({ contacts }) => userIds(contacts),
    /** Who opened a public board as a visitor; behind the others those of whom nobody is told. */
    publicBoard: (user) => publicBoardIds(user).map((id) => [id, user.silent ? 'silent' : ''] as const),
    /** Guests who are still let in, by when they came. */
    guest: (user) => (isGuest(user) && publicBoardIds(user).length > 0 ? [['all', user.createdAt]] : []),
    shareToken: (user) => (user.completedTasksAchievementShareTokens ?? []).map(({ token }) => token),
    /** When a presence status ends. */
    due: ({ presenceStatusClearAt }) => (presenceStatusClearAt ? [['all', presenceStatusClearAt]] : []),
  },
  USER_GROUP: { member: ({ members }) => userIds(members), createdBy: ({ createdBy }) => [createdBy] },
  VIDEO_MEETING: {
    entityId: ({ entityId }) => [entityId],
    running: ({ status }) => (status === 'IN_PROGRESS' ? ['all'] : []),
  },
  FOLDER: {
    user: ({ createdBy }) => [createdBy],
    document: ({ documents }) => (documents ?? []).map(({ entityId }) => entityId),
  },
  REMINDER: {
    user: ({ userId }) => [userId],
    taskId: ({ taskId }) => [taskId],
    due: dueReminder,
  },
  DATE_REMINDER: {
    user: ({ userId }) => [userId],
    entityId: ({ entityId }) => [entityId],
    due: dueReminder,
  },
  FROG: { user: ({ createdBy }) => [createdBy], taskId: ({ taskId }) => [taskId] },
  USER_TASK_DATA: { taskId: ({ taskId }) => [taskId] },
  NOTIFICATION: {
    user: ({ userId, timestamp }) => [[userId, timestamp]],
    undismissed: ({ userId, timestamp, dismissed }) => (dismissed ? [] : [[userId, timestamp]]),
    dismissed: ({ userId, timestamp, dismissed }) => (dismissed ? [[userId, timestamp]] : []),
    /** What a person has not yet dismissed about a task. */
    openTask: ({ userId, type, dismissed, data }) =>
      dismissed || type !== 'TASK' || !data.taskId ? [] : [`${userId}/${data.taskId}`],
    openCongrats: ({ userId, type, dismissed, data }) =>
      dismissed || type !== 'CONGRATS' || !data.taskId ? [] : [`${userId}/${data.taskId}`],
  },
  TASK_FEED_ITEM: {
    /** Their ids grow with time. */
    taskId: ({ taskId, _id }) => [[taskId, _id]],
    projectId: ({ projectId, _id }) => [[projectId, _id]],
  },
  IMPORT_JOB: { user: ({ createdBy }) => [createdBy], running: (job) => (isRunning(job) ? [job.createdBy] : []) },
  EXPORT_JOB: {
    open: (job) => (isRunning(job) ? ['all'] : []),
    user: ({ createdBy }) => [createdBy],
    running: (job) => (isRunning(job) ? [job.createdBy] : []),
  },
} as const satisfies { [K in EntityKind]: Record<string, (entity: Entity<K>) => Values> };

/** "TASK.projectId" leads from a task board to its tasks. */
export type LinkName = { [K in EntityKind]: `${K}.${Extract<keyof (typeof lists)[K], string>}` }[EntityKind];

/** The kind of entity that a link leads to. */
export type LinkedKind<N extends LinkName> = N extends `${infer K}.${string}` ? Extract<K, EntityKind> : never;

export const kindOfLink = (name: LinkName): EntityKind => name.slice(0, name.indexOf('.')) as EntityKind;

/** Ids and addresses are shorter. */
const maxLetters = 300;

type Lists = Readonly<Record<string, (entity: Entity) => Values>>;

/** All ways to the entity; none lead to a deleted one. */
export function linksOf(kind: EntityKind, entity: Entity): Link[] {
  if (entity.deleted) return [];
  // Each list takes entities of its own kind only; the compiler can't follow the kind through the table.
  const ofKind = lists[kind] as unknown as Lists;
  const links = new Map<string, Link>();
  for (const list in ofKind) {
    const name = `${kind}.${list}` as LinkName;
    for (const entry of ofKind[list]?.(entity) ?? []) {
      const [value, sort] = typeof entry === 'object' && entry !== null ? entry : ([entry, ''] as const);
      // Whatever else a client has written there leads nowhere.
      if (value && typeof value === 'string' && value.length <= maxLetters && typeof sort === 'string')
        links.set(`${list} ${value}`, { name, value, sort });
    }
  }
  return [...links.values()];
}

/** What changes in the store when the entity goes from one state to the next. */
export function changedLinks(
  kind: EntityKind,
  before: Entity | undefined,
  after: Entity,
): { added: Link[]; removed: Link[] } {
  const old = before ? linksOf(kind, before) : [];
  const next = linksOf(kind, after);
  const keyOf = ({ name, value, sort }: Link): string => `${name} ${sort} ${value}`;
  const [held, kept] = [new Set(old.map(keyOf)), new Set(next.map(keyOf))];
  return {
    added: next.filter((link) => !held.has(keyOf(link))),
    removed: old.filter((link) => !kept.has(keyOf(link))),
  };
}
