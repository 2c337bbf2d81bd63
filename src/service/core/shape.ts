import { clone, isRecord } from '../../shared/json';
import { isTimeZone } from '../../shared/days';
import type { EntityKind } from '../../shared/protocol/kinds';
import { invalid } from './refusal';

/**
 * The form of the attributes that the service itself reads, and that every member's client reads without asking.
 * A wrong one would lie in the store and fail each later request that meets it.
 */
type Check = (value: unknown) => boolean;

const text: Check = (value) => typeof value === 'string';
const flag: Check = (value) => typeof value === 'boolean';
const number: Check = (value) => typeof value === 'number' && Number.isFinite(value);
const record: Check = isRecord;
const orNull =
  (check: Check): Check =>
  (value) =>
    value === null || check(value);
/** Also for what older clients leave out, and for what undo takes away again. */
const optional =
  (check: Check): Check =>
  (value) =>
    value === undefined || value === null || check(value);
const oneOf =
  (...values: string[]): Check =>
  (value) =>
    values.some((allowed) => allowed === value);
const listOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check);
const fields =
  (checks: Readonly<Record<string, Check>>): Check =>
  (value) =>
    isRecord(value) && Object.entries(checks).every(([name, check]) => check(value[name]));
const recordOf =
  (check: Check): Check =>
  (value) =>
    isRecord(value) && Object.values(value).every(check);

export const isInstant = (value: unknown): value is string =>
  typeof value === 'string' &&
  /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/.test(value) &&
  !Number.isNaN(Date.parse(value));
/** Ids are UUIDs; whatever looks like one does no harm. */
export const isId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{1,64}$/.test(value);

export const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member) => isDeeper(member, levels - 1)));

const instant: Check = isInstant;
const id: Check = isId;
const userDate = fields({ date: instant, hasTime: flag });
const users = listOf(fields({ userId: id }));
const words = optional(text);
const amount = optional(number);
const choice = optional(flag);
const point = fields({ x: number, y: number });
const linkedEntities = listOf(fields({ entityId: text, entityType: text, listPosition: amount }));
const archive = { archived: flag, archivedAt: orNull(instant) };
const notes = { description: words, richNotes: words };
const richDocument = fields({
  blocks: listOf(
    fields({ text, inlineStyleRanges: optional(listOf(fields({ offset: number, length: number, style: text }))) }),
  ),
});
const richText = optional((value) => text(value) || richDocument(value));
const reactions = optional(listOf(fields({ addedBy: text, emoji: words })));
const attachments = listOf(
  fields({ _id: text, filename: words, url: words, thumbnailUrl: words, type: words, filesize: amount }),
);
const comment = fields({
  _id: text,
  text: words,
  addedAt: words,
  notifiedUsers: optional(users),
  attachments: optional(listOf(record)),
  reactions,
});
const comments = { comments: listOf(comment), attachments };
const coverImage = optional(fields({ largeUrl: words, smallUrl: words }));
const avatar = { avatarUrl: words, avatarPalette: words };
/** The same check under several names. */
const each = (check: Check, ...names: string[]): Record<string, Check> =>
  Object.fromEntries(names.map((name) => [name, check]));

const board = (...groups: string[]): Record<string, Check> => ({
  name: text,
  type: words,
  members: listOf(fields({ userId: id, permissionGroup: oneOf(...groups) })),
  visibility: oneOf('PRIVATE', 'PUBLIC'),
  defaultPermissionGroupDeleteEntities: optional(oneOf('YES', 'CREATED_BY', 'NO')),
  defaultPermissionGroupAddMembers: optional(oneOf('YES', 'NO')),
  presentation: optional(fields({ presenter: words, ...each(optional(listOf(text)), 'followers', 'selected') })),
  documentCategoryIds: optional(listOf(text)),
  ...each(words, 'description', 'language', 'previewImageUrl', 'thumbnailUrl', 'themeId'),
  ...each(words, 'backgroundColor', 'boardFontFamily'),
  ...archive,
});

const shapes: Partial<Record<EntityKind, Record<string, Check>>> = {
  TASK: {
    name: text,
    status: oneOf('NOT_STARTED', 'IN_PROGRESS', 'ON_HOLD', 'COMPLETED', 'ARCHIVED'),
    percentComplete: number,
    projectId: orNull(id),
    groupId: orNull(id),
    assigned: users,
    followers: users,
    notes: words,
    richNotes: words,
    importance: words,
    urgency: words,
    size: words,
    subtasks: listOf(fields({ _id: text, name: words, status: words, listPosition: amount })),
    ...each(amount, 'projectListPosition', 'urgencyListPosition'),
    position: optional(point),
    milestone: choice,
    coverImage,
    ...comments,
    tags: listOf(text),
    importantDates: listOf(fields({ _id: text, startAt: userDate, endAt: orNull(userDate), notes: words })),
    startAt: orNull(userDate),
    dueAt: orNull(userDate),
    completedAt: optional(instant),
    archivedAt: optional(instant),
    repeats: orNull(fields({ type: text, frequency: number, start: userDate })),
    congrats: users,
    congratsSeen: record,
    zones: recordOf(orNull(fields({ zone: words, listPosition: amount }))),
    schedule: recordOf(orNull(fields(each(amount, 'listPosition', 'dueAtListPosition')))),
  },
  GROUP: {
    name: text,
    projectId: orNull(id),
    parentId: orNull(id),
    position: optional(point),
    listPosition: amount,
    style: words,
    ...archive,
  },
  DEPENDENCY: { projectId: orNull(id), predecessorTaskId: id, successorTaskId: id },
  PROJECT: {
    ...board('ADMIN', 'DEFAULT', 'READ_ONLY', 'ASSIGNED_TASKS'),
    type: oneOf('NORMAL', 'TEMPLATE', 'INBOX', 'ZUVO_TEMPLATE'),
  },
  PAPER: { ...board('ADMIN', 'DEFAULT', 'READ_ONLY'), publicPermissions: record },
  PROJECT_BOARD: board('ADMIN', 'DEFAULT', 'READ_ONLY'),
  PAPER_ITEM: {
    type: text,
    paperId: id,
    parentId: orNull(id),
    relative: orNull(point),
    sourceId: orNull(id),
    targetId: orNull(id),
    categoryMembers: listOf(text),
    linkedEntities,
    importance: number,
    text,
    richText,
    position: optional(point),
    controlPoints: optional(listOf(record)),
    collapsedUserIds: optional(listOf(text)),
    textProperties: optional(record),
    coverImage,
    reactions,
    ...each(amount, 'listPosition', 'creationIndex', 'width', 'height', 'rotation', 'strokeWidth', 'zindex'),
    ...each(
      words,
      'textColour',
      'fillStartColour',
      'fillEndColour',
      'strokeColour',
      'edgeStartColour',
      'edgeEndColour',
    ),
    ...each(words, 'boxShape', 'edgeStyle', 'edgeShape', 'nodeWidth', 'nodeHeight', 'sticker'),
    ...notes,
    ...comments,
  },
  PROJECT_BOARD_ITEM: {
    type: text,
    projectBoardId: id,
    parentId: orNull(id),
    position: point,
    name: words,
    text: richText,
    reactions,
    ...each(amount, 'listPosition', 'width', 'height', 'zIndex', 'layer'),
    ...each(words, 'plainText', 'referencedEntityId', 'fill', 'stroke', 'boxShape'),
    ...notes,
    ...comments,
  },
  DISCUSSION: {
    type: oneOf('ONE_TO_ONE', 'MULTI_USER', 'PROJECT', 'PAPER', 'PROJECT_BOARD', 'PULSE', 'TOPIC', 'TASK'),
    name: text,
    members: users,
    attachments,
    ...avatar,
    lastSeenDiscussionMessageCreatedAts: record,
  },
  DISCUSSION_MESSAGE: {
    discussionId: id,
    text,
    cleanText: words,
    data: record,
    notifiedUsers: users,
    reactions: listOf(record),
    replyDiscussionMessageId: orNull(text),
  },
  USER: {
    settings: record,
    contacts: users,
    discussions: recordOf(fields({ lastSeenDiscussionMessageCreatedAt: words })),
    ...avatar,
    ...each(words, 'lastActiveAt', 'presenceStatusType', 'presenceStatusText', 'presenceStatusClearType', 'language'),
    completedTasksAchievementShareTokens: optional(listOf(fields({ token: id, count: number }))),
    tags: listOf(text),
    publicPapers: listOf(fields({ paperId: id })),
    publicProjects: listOf(fields({ projectId: id })),
    publicProjectBoards: listOf(fields({ projectBoardId: id })),
    presenceStatusClearAt: orNull(instant),
    timezone: orNull(isTimeZone),
    paperSettings2: recordOf(record),
    projectSettings2: recordOf(record),
    projectBoardSettings2: recordOf(record),
    folderSettings2: recordOf(record),
  },
  USER_GROUP: { name: text, members: users, visibility: oneOf('MEMBERS', 'PLAN_MEMBERS'), ...avatar },
  VIDEO_MEETING: {
    entityType: oneOf('DISCUSSION', 'PAPER', 'PROJECT'),
    entityId: id,
    status: oneOf('NOT_STARTED', 'IN_PROGRESS', 'FINISHED'),
    joinedUsers: users,
  },
  FOLDER: { name: text, documents: linkedEntities, coverImage },
  REMINDER: { taskId: id, userId: id, remindAt: orNull(userDate), notes: words },
  TASK_FEED_ITEM: { reactions },
  DATE_REMINDER: {
    type: oneOf('TASK_START', 'TASK_DUE', 'TASK_IMPORTANT_DATE'),
    entityId: id,
    userId: id,
    data: record,
    remindBeforeDuration: number,
    remindBeforeType: oneOf('MINUTES', 'HOURS', 'DAYS'),
    remindBeforeAtTime: words,
    remindAt: optional(userDate),
  },
  FROG: { taskId: id },
};

/** Refuses an attribute of a form that its kind can't have. */
export function checkShape(kind: EntityKind, attributes: Readonly<Record<string, unknown>>, changed: string[]): void {
  const checks = shapes[kind] ?? {};
  for (const name of changed) {
    const check = name === 'deleted' ? flag : Object.hasOwn(checks, name) ? checks[name] : undefined;
    if (check && !check(attributes[name])) throw invalid(`${kind} ${name}`);
  }
}

const empties: readonly unknown[] = [null, [], {}, false, ''];

/** Fills in what was left out of a new entity because it is empty, and refuses what has no right form. */
export function complete(kind: EntityKind, attributes: Record<string, unknown>): void {
  const checks = shapes[kind] ?? {};
  for (const name in checks) {
    const check = checks[name];
    if (!check || check(attributes[name])) continue;
    attributes[name] ??= clone(empties.find(check) ?? null);
    if (!check(attributes[name])) throw invalid(`${kind} ${name}`);
  }
}
