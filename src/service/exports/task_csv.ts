import { dayOfUserDate } from '../../shared/user_dates';
import { textOfHtml } from '../../shared/html_text';
import { timeOf } from '../../shared/days';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { Entity } from '../core/entity';
import { timeZoneOf } from '../core/people';
import { categoryOn } from '../core/sight';
import { wordOf } from '../core/feed';
import type { Work } from '../core/work';
import { archivedTasks, canSee, visibleTasks } from '../reads/visible_tasks';

export interface CsvOptions {
  projectId: string;
  includeSubtasks: boolean;
  includeArchivedTasks: boolean;
  removeNotesNewlines: boolean;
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

/** Spreadsheets run what begins like a formula, whoever wrote it. */
function cell(value: string): string {
  const safe = /^[=+\-@\t\r]/.test(value) ? `'${value}` : value;
  return /[",\n\r]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

export const csvOf = (rows: readonly (readonly string[])[]): string =>
  `\u{feff}${rows.map((row) => row.map(cell).join(',')).join('\r\n')}\r\n`;

/** The tasks of a board that the reader sees, one to a row, category by category. */
export function taskRows(work: Work, options: CsvOptions): string[][] {
  const { projectId } = options;
  const timeZone = timeZoneOf(work);
  const dateText = (date: UserDate | null): string => {
    if (!date) return '';
    const day = dayOfUserDate(date, timeZone);
    return date.hasTime ? `${day} ${timeOf(date.date, timeZone)}` : day;
  };
  const instantText = (date: string | null | undefined): string => dateText(date ? { date, hasTime: true } : null);
  const categoryOf = ({ groupId }: Entity<'TASK'>): string => {
    const names: string[] = [];
    const met = new Set<string>();
    for (
      let group = categoryOn(work, projectId, groupId);
      group && !met.has(group._id);
      group = categoryOn(work, projectId, group.parentId)
    ) {
      met.add(group._id);
      names.unshift(group.name);
    }
    return names.join(' / ');
  };
  const notesOf = ({ notes, richNotes }: Entity<'TASK'>): string => {
    const text = (typeof richNotes === 'string' ? textOfHtml(richNotes) : notes).trim();
    return options.removeNotesNewlines ? text.replaceAll(/\s*[\r\n]+\s*/g, ' ') : text;
  };
  const archived = options.includeArchivedTasks
    ? archivedTasks(work, { projectId }).filter(({ task }) => canSee(work, task))
    : [];
  const rows = [...visibleTasks(work, { projectId }), ...archived].flatMap(({ task }) => {
    const category = categoryOf(task);
    const row = [
      category,
      task.name,
      notesOf(task),
      wordOf(task.status),
      `${task.percentComplete}%`,
      task.assigned.flatMap(({ userId }) => work.find('USER', userId)?.fullname ?? []).join(', '),
      dateText(task.startAt),
      dateText(task.dueAt),
      wordOf(task.importance),
      wordOf(task.urgency),
      wordOf(task.size),
      task.tags.join(', '),
      instantText(task.createdAt),
      instantText(task.completedAt),
    ];
    const subtasks = options.includeSubtasks ? task.subtasks : [];
    return [
      row,
      ...subtasks.map(({ name, status }) => [category, `• ${name}`, '', status === 'COMPLETED' ? wordOf(status) : '']),
    ];
  });
  return [headings, ...rows.toSorted(([a = ''], [b = '']) => (a < b ? -1 : a > b ? 1 : 0))];
}
