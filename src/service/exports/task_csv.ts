import { inListOrder, listItemOf } from '../../shared/derive/list_position';
import { shownDates } from '../../shared/derive/task_dates';
import { dayOfUserDate } from '../../shared/user_dates';
import { groupBy } from '../../shared/group_by';
import { textOfHtml } from '../../shared/html_text';
import { timeOf } from '../../shared/days';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import { tasksOfBoard } from '../core/contents';
import { type Entity, parseEntity } from '../core/entity';
import { wordOf } from '../core/feed';
import { namesFor } from '../core/named';
import { timeZoneOf } from '../core/people';
import { memberIds } from '../core/sight';
import type { StoredEntity } from '../core/storage';
import type { Work } from '../core/work';
import { shortened } from './shortened';

export interface CsvOptions {
  projectId: string;
  includeSubtasks: boolean;
  includeArchivedTasks: boolean;
  removeNotesNewlines: boolean;
}

/** The tasks of a board that the reader sees, as they are stored, and what else their rows tell. */
export interface BoardSource extends CsvOptions {
  tasks: readonly StoredEntity[];
  categories: readonly StoredEntity[];
  /** The names of the members by their ids. */
  people: ReadonlyMap<string, string>;
  timeZone: string;
}

export function boardSource(work: Work, options: CsvOptions): BoardSource {
  const { projectId, includeArchivedTasks } = options;
  const board = work.require('PROJECT', projectId);
  const archived = includeArchivedTasks ? tasksOfBoard(work, board, { above: '', isDescending: true }) : [];
  return {
    ...options,
    tasks: [...tasksOfBoard(work, board), ...archived],
    categories: work.storage.findEntities({ name: 'GROUP.projectId', value: projectId }),
    people: namesFor(work, work.actor.userId, memberIds(board)),
    timeZone: timeZoneOf(work),
  };
}

const headings = [
  'Category',
  'Task',
  'Notes',
  'Status',
  'Progress',
  'Assigned to',
  'Start date',
  'Due date',
  'Importance',
  'Urgency',
  'Effort',
  'Tags',
  'Created at',
  'Completed at',
];

/**
 * Spreadsheets run what begins like a formula, whoever wrote it. In some languages cells end at a ";" or a tab; then our quotes
 * stand within them, and no longer hold lines together.
 */
function cell(value: string): string {
  const guarded = value.replaceAll(/(^|[;\t\r\n]"*)(?=[=+\-@])/g, "$1'");
  const safe = /^[\t\r]/.test(guarded) ? `'${guarded}` : guarded;
  return /[",\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

export const csvOf = (rows: readonly (readonly string[])[]): string =>
  `\u{feff}${rows.map((row) => row.map(cell).join(',')).join('\r\n')}\r\n`;

/** Each of thousands of tasks repeats the names of its categories. */
const longestCategory = 1000;

/** Each category with those above it, "Garden / Roof", by its id and in the order of the board: below the top-level ones, names decide. */
function categoryNames(stored: readonly StoredEntity[]): ReadonlyMap<string, string> {
  const groups = stored.map((one) => parseEntity(one).entity as Entity<'GROUP'>);
  const ids = new Set(groups.map(({ _id }) => _id));
  const below = groupBy(groups, ({ parentId }) => (parentId !== null && ids.has(parentId) ? parentId : null));
  const names = new Map<string, string>();
  const coming = inListOrder(below.get(null) ?? [], listItemOf).toReversed();
  for (let group = coming.pop(); group; group = coming.pop()) {
    const whole = [names.get(group.parentId ?? ''), group.name].filter(Boolean).join(' / ');
    names.set(group._id, shortened(whole, longestCategory));
    const children = inListOrder(below.get(group._id) ?? [], ({ _id: id, name }) => ({
      id,
      fallback: name.toLowerCase(),
    }));
    for (const child of children.toReversed()) coming.push(child);
  }
  return names;
}

/** The tasks one to a row, category by category; those without one come last, as on the board. */
export function taskRows({ tasks, categories, people, timeZone, ...options }: BoardSource): string[][] {
  const dateText = (date: UserDate | null): string => {
    if (!date) return '';
    const day = dayOfUserDate(date, timeZone);
    return date.hasTime ? `${day} ${timeOf(date.date, timeZone)}` : day;
  };
  const instantText = (date: string | null | undefined): string => dateText(date ? { date, hasTime: true } : null);
  const names = categoryNames(categories);
  const notesOf = ({ notes, richNotes }: Entity<'TASK'>): string => {
    const text = (typeof richNotes === 'string' ? textOfHtml(richNotes) : notes).trim();
    return options.removeNotesNewlines
      ? text
          .split(/[\r\n]+/)
          .map((line) => line.trim())
          .filter(Boolean)
          .join(' ')
      : text;
  };
  const whole = tasks.map((stored, index) => ({
    ...taskDefaults(),
    ...(parseEntity(stored).entity as Entity<'TASK'>),
    index,
  }));
  // Those of the archive follow as they come.
  const ordered = inListOrder(whole, ({ _id: id, status, projectListPosition, index }) => ({
    id,
    listPosition: status === 'ARCHIVED' ? null : projectListPosition,
    fallback: index,
  }));
  const rowsOf = (task: Entity<'TASK'>): string[][] => {
    const category = names.get(task.groupId ?? '') ?? '';
    const { startAt, dueAt } = shownDates(task);
    const row = [
      category,
      task.name,
      notesOf(task),
      wordOf(task.status),
      `${task.percentComplete}%`,
      task.assigned.flatMap(({ userId }) => people.get(userId) || []).join(', '),
      dateText(startAt),
      dateText(dueAt),
      wordOf(task.importance),
      wordOf(task.urgency),
      wordOf(task.size),
      task.tags.join(', '),
      instantText(task.createdAt),
      instantText(task.completedAt),
    ];
    const subtasks = options.includeSubtasks ? inListOrder(task.subtasks, listItemOf) : [];
    return [
      row,
      ...subtasks.map(({ name, status }) => [category, `• ${name}`, '', status === 'COMPLETED' ? wordOf(status) : '']),
    ];
  };
  const byCategory = groupBy(ordered, ({ groupId }) => (names.has(groupId ?? '') ? groupId : null));
  return [headings, ...[...names.keys(), null].flatMap((id) => (byCategory.get(id) ?? []).flatMap(rowsOf))];
}
