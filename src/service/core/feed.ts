import { isEqual } from '../../shared/json';
import { missingIn } from '../../shared/missing_in';
import type { TaskFeedItemData, TaskFeedItemType } from '../../shared/protocol/fields/task_feed_item';
import type { TaskFields } from '../../shared/protocol/fields/task';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import { type Entity, held } from './entity';
import { dateXml, otherXml, userXml, valueXml, withoutNames } from './markup';
import { categoryOn, isMember, memberIds } from './sight';
import { timeId } from './time_id';
import type { Work } from './work';

/** One entry of a task's or board's history before it is written. */
export interface Happening {
  type: TaskFeedItemType;
  text: string;
  data?: TaskFeedItemData;
  /** Where it is told, when that is not where the task stands now. */
  projectId?: string | null;
}

type Task = Entity<'TASK'>;

/** The words of the program's pickers. */
const labels: Readonly<Record<string, string>> = {
  NOT_STARTED: 'No Status',
  IN_PROGRESS: 'In Progress',
  ON_HOLD: 'On Hold',
  COMPLETED: 'Completed',
  ARCHIVED: 'Archived',
  NORMAL: 'Normal',
  HIGH: 'High',
  VHIGH: 'Very high',
  SMALL: 'Small',
  MEDIUM: 'Medium',
  LARGE: 'Large',
  NOW: 'Now',
  NEXT: 'Next',
  LATER: 'Later',
};
export const wordOf = (value: string): string => labels[value] ?? value;
const label = (value: string): string => valueXml(wordOf(value));

const dateText = (name: string, date: UserDate | null): string =>
  date ? `Changed ${name} to ${dateXml(date)}.` : `Removed ${name}.`;

/** Fields with one value, and how a new value is worded. */
const fields: { [F in keyof TaskFields]?: [TaskFeedItemType, (value: TaskFields[F], old: TaskFields[F]) => string] } = {
  status: ['UPDATE_STATUS', (value) => `Changed status to ${label(value)}.`],
  milestone: ['UPDATE_MILESTONE', (value) => (value ? 'Marked as milestone.' : 'No longer a milestone.')],
  name: ['UPDATE_NAME', (value, old) => `Changed title from ${valueXml(old)} to ${valueXml(value)}.`],
  dueAt: ['UPDATE_DUE_AT', (value) => dateText('due date', value)],
  startAt: ['UPDATE_START_AT', (value) => dateText('start date', value)],
  importance: ['UPDATE_IMPORTANCE', (value) => `Changed importance to ${label(value)}.`],
  urgency: ['UPDATE_URGENCY', (value) => `Changed urgency to ${label(value)}.`],
  size: ['UPDATE_SIZE', (value) => `Changed effort to ${label(value)}.`],
  percentComplete: ['UPDATE_PERCENT_COMPLETE', (value) => `Changed progress to ${valueXml(`${value}%`)}.`],
  coverImage: ['UPDATE_COVER_IMAGE', (value) => (value ? 'Changed cover image.' : 'Removed cover image.')],
};

/** Elements of a list by id: the new ones, the lost ones, and those that stayed, as they were and are. */
function compared<T extends { _id: string }>(
  before: readonly T[],
  after: readonly T[],
): { added: T[]; removed: T[]; kept: [T, T][] } {
  const old = new Map(before.map((entry) => [entry._id, entry]));
  const ids = new Set(after.map(({ _id }) => _id));
  return {
    added: after.filter(({ _id }) => !old.has(_id)),
    removed: before.filter(({ _id }) => !ids.has(_id)),
    kept: after.flatMap((entry) => {
      const former = old.get(entry._id);
      return former ? [[former, entry] as [T, T]] : [];
    }),
  };
}

/** Of hundreds of tags that come at once the first are told. */
const mostTold = 250;

/** What a change of a task is told as. */
export function taskHappenings(work: Work, before: Task | undefined, after: Task): Happening[] {
  if (!before) return [{ type: 'CREATE', text: 'Task created.' }];
  if (after.deleted || before.deleted) return [];
  const told: Happening[] = [];
  const tell = (type: TaskFeedItemType, text: string, data: TaskFeedItemData = {}): void => {
    told.push({ type, text, data });
  };
  for (const name of Object.keys(fields) as (keyof typeof fields)[]) {
    const [value, oldValue] = [after[name], before[name]];
    // Progress follows the status at both ends.
    const isImplied = name === 'percentComplete' && before.status !== after.status && (value === 0 || value === 100);
    // A milestone has one date, and the start that it has kept goes along.
    const isAlong = name === 'startAt' && after.milestone && !isEqual(before.dueAt, after.dueAt);
    if (isEqual(value, oldValue) || isImplied || isAlong) continue;
    const [type, word] = fields[name] as [TaskFeedItemType, (value: unknown, old: unknown) => string];
    tell(type, word(value, oldValue), { value, oldValue });
  }
  if (after.notes !== before.notes || after.richNotes !== before.richNotes) tell('UPDATE_NOTES', 'Changed notes.');
  tellLists(work, before, after, tell);
  told.splice(mostTold);
  tellPlace(work, before, after, told);
  return told;
}

type Tell = (type: TaskFeedItemType, text: string, data?: TaskFeedItemData) => void;

function tellLists(work: Work, before: Task, after: Task, tell: Tell): void {
  for (const { _id, attachments } of compared(before.comments, after.comments).added) {
    tell('UPDATE_COMMENTS_ADD', 'Added a comment.', { value: _id, hasAttachment: Boolean(attachments?.length) });
  }
  const subtasks = compared(before.subtasks, after.subtasks);
  for (const { name } of subtasks.added) tell('UPDATE_SUBTASKS_ADD', `Added checklist item ${valueXml(name)}.`);
  for (const { name } of subtasks.removed) tell('UPDATE_SUBTASKS_REMOVE', `Removed checklist item ${valueXml(name)}.`);
  for (const [old, { name, status }] of subtasks.kept) {
    if (old.name !== name) {
      tell('UPDATE_SUBTASKS_UPDATE_NAME', `Changed checklist item from ${valueXml(old.name)} to ${valueXml(name)}.`);
    }
    if (old.status !== status) {
      const word = status === 'COMPLETED' ? 'Completed' : 'Reopened';
      tell('UPDATE_SUBTASKS_UPDATE_STATUS', `${word} checklist item ${valueXml(name)}.`);
    }
  }
  for (const tag of missingIn(before.tags, after.tags)) tell('UPDATE_TAGS_ADD', `Added tag ${valueXml(tag)}.`);
  for (const tag of missingIn(after.tags, before.tags)) tell('UPDATE_TAGS_REMOVE', `Removed tag ${valueXml(tag)}.`);

  const nameOf = (userId: string): string => userXml(work.find('USER', userId));
  // Whoever is no member of the board doesn't stay, and whose id it was is nobody's business there.
  const board = work.find('PROJECT', after.projectId);
  const stays = (userId: string): boolean => !board || isMember(board, userId);
  const [former, assigned] = [before, after].map((task) => memberIds({ members: task.assigned }).filter(stays));
  for (const value of missingIn(former, assigned)) {
    tell('UPDATE_ASSIGNED_ADD', `Assigned to ${nameOf(value)}.`, { value });
  }
  for (const value of missingIn(assigned, former)) {
    tell('UPDATE_ASSIGNED_REMOVE', `No longer assigned to ${nameOf(value)}.`, { value });
  }
  const dates = compared(before.importantDates, after.importantDates);
  for (const { startAt } of dates.added) tell('UPDATE_IMPORTANT_DATE_ADD', `Added important date ${dateXml(startAt)}.`);
  for (const { startAt } of dates.removed) {
    tell('UPDATE_IMPORTANT_DATE_REMOVE', `Removed important date ${dateXml(startAt)}.`);
  }
  for (const [old, { startAt, endAt, notes }] of dates.kept) {
    if (!isEqual([old.startAt, old.endAt], [startAt, endAt])) {
      tell('UPDATE_IMPORTANT_DATE_UPDATE_DATE', `Changed important date to ${dateXml(startAt)}.`);
    }
    if (old.notes !== notes) {
      tell('UPDATE_IMPORTANT_DATE_UPDATE_NOTES', `Changed notes of important date ${dateXml(startAt)}.`);
    }
  }
  const { userId } = work.actor;
  const [zone, oldZone] = [after.zones[userId]?.zone, before.zones[userId]?.zone];
  if (zone && zone !== oldZone) tell('UPDATE_ACTION_ZONE', `Planned for ${label(zone)}.`, { value: zone });
  if (!zone && oldZone) tell('UPDATE_ACTION_ZONE_REMOVE', 'Removed from the planner.');
}

function tellPlace(work: Work, before: Task, after: Task, told: Happening[]): void {
  if (after.projectId !== before.projectId) {
    const board = work.find('PROJECT', after.projectId);
    const place = board ? otherXml('PROJECT', board._id) : 'no Task Board';
    const text = `Moved to ${place}.`;
    told.push({ type: 'UPDATE_PROJECT_ID', text });
    if (before.projectId) told.push({ type: 'UPDATE_PROJECT_ID_SOURCE', text, projectId: before.projectId });
  } else if (after.groupId !== before.groupId) {
    const group = categoryOn(work, after.projectId, after.groupId);
    const text = group ? `Moved to ${otherXml('GROUP', group._id)}.` : 'Removed from its category.';
    told.push({ type: 'UPDATE_GROUP_ID', text });
  }
}

const changeText = (name: string, oldValue: unknown, value: unknown): string =>
  `Changed ${name} from ${valueXml(oldValue)} to ${valueXml(value)}.`;
const descriptionName = 'Task Board description';

/** What a change of a task board itself is told as; clients have words of their own for these. */
export function projectHappenings(
  work: Work,
  before: Entity<'PROJECT'> | undefined,
  after: Entity<'PROJECT'>,
): Happening[] {
  if (!before) return [{ type: 'PROJECT_CREATE', text: 'Task Board created.' }];
  const told: Happening[] = [];
  const change = (type: TaskFeedItemType, name: string, oldValue: unknown, value: unknown): void => {
    if (isEqual(value, oldValue)) return;
    told.push({ type, text: changeText(name, oldValue, value), data: { value, oldValue } });
  };
  change('UPDATE_NAME', 'Task Board title', before.name, after.name);
  change('UPDATE_PROJECT_DESCRIPTION', descriptionName, before.description, after.description);
  if (before.archived !== after.archived) {
    const text = after.archived ? 'Task Board archived.' : 'Task Board unarchived.';
    told.push({ type: 'UPDATE_PROJECT_ARCHIVED', text, data: { value: after.archived } });
  }
  const nameOf = (userId: string): string => userXml(work.find('USER', userId));
  const people = (type: TaskFeedItemType, word: string, userEntitiesXml: string[]): void => {
    if (userEntitiesXml.length === 0) return;
    told.push({ type, text: `${word} Task Board members: ${userEntitiesXml.join(', ')}.`, data: { userEntitiesXml } });
  };
  people('UPDATE_MEMBER_ADD', 'Added', missingIn(memberIds(before), memberIds(after)).map(nameOf));
  people('UPDATE_MEMBER_REMOVE', 'Removed', missingIn(memberIds(after), memberIds(before)).map(nameOf));
  return told;
}

export function groupHappenings(before: Entity<'GROUP'> | undefined, after: Entity<'GROUP'>): Happening[] {
  const name = valueXml(after.name);
  const data = { value: after.name };
  if (!before) return [{ type: 'GROUP_CREATE', text: `Category ${name} created.`, data }];
  // People delete a category by archiving it.
  const isGone = ({ archived, deleted }: Entity<'GROUP'>): boolean => archived || deleted;
  if (isGone(after) && !isGone(before)) return [{ type: 'GROUP_DELETE', text: `Category ${name} deleted.`, data }];
  if (after.name === before.name) return [];
  const text = `Changed category title from ${valueXml(before.name)} to ${name}.`;
  return [{ type: 'GROUP_UPDATE_NAME', text, data: { ...data, oldValue: before.name } }];
}

/** Brings an entry of an earlier version to what is told now. Nobody hears of it: who has read it has read it. */
export function hideNames(work: Work, item: Entity<'TASK_FEED_ITEM'>): void {
  const { email: _email, ...user } = item.user;
  const text = withoutNames(item.text);
  if (_email !== undefined || text !== item.text) work.writeSilently(held('TASK_FEED_ITEM', item), { user, text });
}

/** The entry of a changed description holds it twice. An earlier version has brought only its data up to date. */
export function renewDescription(work: Work, id: string): void {
  const item = work.find('TASK_FEED_ITEM', id);
  if (item?.type !== 'UPDATE_PROJECT_DESCRIPTION') return;
  const text = changeText(descriptionName, item.data.oldValue, item.data.value);
  if (text !== item.text) work.writeSilently(held('TASK_FEED_ITEM', item), { text });
}

/** Writes the entries and answers them. */
export function writeFeed(
  work: Work,
  taskId: string | null,
  projectId: string | null,
  happenings: readonly Happening[],
): Entity<'TASK_FEED_ITEM'>[] {
  const author = work.find('USER', work.actor.userId);
  if (!author) return [];
  const { _id, fullname, avatarUrl, avatarPalette } = author;
  const user = { _id, fullname, avatarUrl, avatarPalette };
  return happenings.map(({ type, text, data = {}, projectId: otherId }) =>
    work.create(
      'TASK_FEED_ITEM',
      {
        _id: timeId(work.environment, work.actor.now),
        type,
        taskId,
        projectId: otherId ?? projectId,
        data,
        user,
        text,
        reactions: [],
        likes: [],
      },
      { isWhole: true },
    ),
  );
}
