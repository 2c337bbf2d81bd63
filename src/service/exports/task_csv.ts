import { inListOrder, listItemOf } from '../../shared/derive/list_position';
import { dayOfUserDate } from '../../shared/user_dates';
import { textOfHtml } from '../../shared/html_text';
import { timeOf } from '../../shared/days';
import { taskDefaults } from '../../shared/protocol/fields/task';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import { tasksOfBoard } from '../core/contents';
import type { Entity } from '../core/entity';
import { wordOf } from '../core/feed';
import { namesFor } from '../core/named';
import { timeZoneOf } from '../core/people';
import { memberIds } from '../core/sight';
import type { StoredEntity } from '../core/storage';
import type { Work } from '../core/work';
import { wholeEntity } from './whole_entity';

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

/** A category with those above it, "Garden / Roof", by its id. */
function categoryNames(stored: readonly StoredEntity[]): (id: string | null) => string {
  const groups = new Map(stored.map((one) => [one.id, wholeEntity('GROUP', one)]));
  const names = new Map<string, string>();
  const nameOf = (id: string | null): string => {
    const path: Entity<'GROUP'>[] = [];
    const met = new Set<string>();
    let group = id === null ? undefined : groups.get(id);
    for (; group && !names.has(group._id) && !met.has(group._id); group = groups.get(group.parentId ?? '')) {
      met.add(group._id);
      path.push(group);
    }
    let name = (group && names.get(group._id)) ?? '';
    for (const one of path.toReversed()) {
      const whole = [name, one.name].filter(Boolean).join(' / ');
      name = whole.length > longestCategory ? `${whole.slice(0, longestCategory - 1)}…` : whole;
      names.set(one._id, name);
    }
    return name;
  };
  return nameOf;
}

/** The tasks one to a row, category by category. */
export function taskRows({ tasks, categories, people, timeZone, ...options }: BoardSource): string[][] {
  const dateText = (date: UserDate | null): string => {
    if (!date) return '';
    const day = dayOfUserDate(date, timeZone);
    return date.hasTime ? `${day} ${timeOf(date.date, timeZone)}` : day;
  };
  const instantText = (date: string | null | undefined): string => dateText(date ? { date, hasTime: true } : null);
  const categoryOf = categoryNames(categories);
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
  const whole = tasks.map((stored, index) => ({ ...taskDefaults(), ...wholeEntity('TASK', stored), index }));
  // Those of the archive follow as they come.
  const ordered = inListOrder(whole, ({ _id: id, status, projectListPosition, index }) => ({
    id,
    listPosition: status === 'ARCHIVED' ? null : projectListPosition,
    fallback: index,
  }));
  const rows = ordered.flatMap((task) => {
    const category = categoryOf(task.groupId);
    const row = [
      category,
      task.name,
      notesOf(task),
      wordOf(task.status),
      `${task.percentComplete}%`,
      task.assigned.flatMap(({ userId }) => people.get(userId) || []).join(', '),
      dateText(task.startAt),
      dateText(task.dueAt),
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
  });
  return [headings, ...rows.toSorted(([a = ''], [b = '']) => (a < b ? -1 : a > b ? 1 : 0))];
}
