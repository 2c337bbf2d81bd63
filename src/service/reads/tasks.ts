/*
 * Builds the task lists of the read routes, open and archived, and the statistics of a project.
 * Lists start from the tasks the reader can see, narrow them by the query's values and end in a
 * payload that also carries categories and boards. Archived tasks may be many, so they are paged
 * by instant: a page ends at one, and the next asks for what lies strictly below it. Tasks
 * exchanged between people are found by their assignments, not by boards, so sight is checked on
 * each one.
 */
import { dayOf } from '../../shared/days';
import { shownDates } from '../../shared/derive/task_dates';
import type { ProjectStats } from '../../shared/protocol/routes';
import { dayOfUserDate } from '../../shared/user_dates';
import { addTasksAnywhere } from '../core/contents';
import { type Entity, held } from '../core/entity';
import { Payload } from '../core/payload';
import { timeZoneOf } from '../core/people';
import { requireSight } from '../core/rights';
import { isAssigned, readersOf } from '../core/sight';
import type { Work } from '../core/work';
import type { Values } from '../http/values';
import { firstPage, newestFirst, readPage } from './paging';
import {
  archivedAtOf,
  archivedTasks,
  archivedTasksOf,
  asTasks,
  canSee,
  type StoredTask,
  visibleTasks,
} from './visible_tasks';

export const defaultPageSize = 50;
const maxPageSize = 200;
/**
 * Clamps instead of refusing: none gives 50, 0 gives 1, 2.9 gives 2 and 1000 gives 200.
 */
export const pageSize = (values: Values): number =>
  Math.min(Math.max(1, Math.trunc(values.optionalNumber('limit') ?? defaultPageSize)), maxPageSize);

type Task = Entity<'TASK'>;

/** Tasks with their categories and boards, in the order given. */
export function taskPayload(work: Work, tasks: readonly StoredTask[]): Payload {
  const payload = new Payload(work);
  addTasksAnywhere(
    work,
    payload,
    tasks.map(({ stored }) => stored),
  );
  return payload;
}

/** Whose tasks are asked for: a person's, those with anybody, those with nobody, or all. */
function assigneeTest(userId: string | undefined, isAnybody: boolean, isNobody: boolean): (task: Task) => boolean {
  // The first that applies wins: a named person outranks both flags, and anybody outranks nobody.
  if (userId) return (task) => isAssigned(task, userId);
  if (isAnybody) return ({ assigned }) => assigned.length > 0;
  if (isNobody) return ({ assigned }) => assigned.length === 0;
  return () => true;
}

/**
 * The flag is passed on even when the query lacks it, so the default of `visibleTasks`, which
 * includes tasks without projects, doesn't apply. Callers that pass `{}` do get it.
 */
const boardsOf = (values: Values): Parameters<typeof visibleTasks>[1] => ({
  projectId: values.optionalId('projectId'),
  includeTasksWithoutProjects: values.flag('includeTasksWithoutProjects'),
});

export function allTasks(work: Work, values: Values): Payload {
  const isWanted = assigneeTest(
    values.optionalId('assignedUserId'),
    values.flag('assignedAnybody'),
    values.flag('assignedNobody'),
  );
  const isOpenOnly = values.optionalText('completedTasks') === 'NONE';
  const tasks = visibleTasks(work, boardsOf(values)).filter(
    ({ task }) => isWanted(task) && !(isOpenOnly && task.status === 'COMPLETED'),
  );
  return taskPayload(work, tasks);
}

/**
 * The zone is that of the person given, while the tasks are those the reader sees, so one may look
 * at another's zones on shared boards.
 */
export function zonedTasks(work: Work, userId: string): Payload {
  return taskPayload(
    work,
    visibleTasks(work, {}).filter(({ task }) => task.zones[userId]?.zone),
  );
}

export function scheduledTasks(work: Work, values: Values): Payload {
  // Any value other than `startAt` is taken as `dueAt`.
  const attribute = values.text('taskAttribute') === 'startAt' ? 'startAt' : 'dueAt';
  const userId = values.optionalId('userId');
  const isWanted = assigneeTest(userId, values.flag('assignedAnybody'), values.flag('assignedNobody'));
  return taskPayload(
    work,
    visibleTasks(work, {}).filter(({ task }) => task[attribute] && isWanted(task)),
  );
}

/**
 * Ids that are unknown, of another kind or out of sight are passed over silently, so the result
 * may be shorter than the request.
 */
export const tasksByIds = (work: Work, ids: readonly string[]): Payload =>
  taskPayload(
    work,
    asTasks(ids.flatMap((id) => work.storage.readEntity(id) ?? [])).filter(({ task }) => canSee(work, task)),
  );

/** Of a public map that the reader hasn't opened they are told nothing: they would not hear of its changes. */
export function branchesOfTasks(work: Work, taskIds: readonly string[]): Payload {
  const { userId } = work.actor;
  const payload = new Payload(work);
  for (const branch of taskIds.flatMap((id) => work.linked('PAPER_ITEM.linked', id))) {
    const one = held('PAPER_ITEM', branch);
    if (readersOf(work, one).includes(userId)) payload.addHeld(one);
  }
  return payload;
}

export function archivedPage(work: Work, values: Values): { payload: Payload; more: boolean } {
  // Either a person's id or one of the words "anybody" and "nobody", which must not reach the test
  // as if they were ids.
  const assignee = values.optionalText('assignedUserId');
  const isWanted = assigneeTest(
    assignee === 'anybody' || assignee === 'nobody' ? undefined : assignee,
    assignee === 'anybody',
    assignee === 'nobody',
  );
  const lt = values.optionalText('lt');
  const boards = boardsOf(values);
  const isPerson = assignee && assignee !== 'anybody' && assignee !== 'nobody';
  // A person's archive is read by assignee across all boards, so the filter below has to check the
  // boards afterwards.
  const ofPerson = isPerson ? archivedTasksOf(work, assignee, boards) : undefined;
  const { entries, more } = readPage(
    (limit) => {
      // Those with nobody may be few among thousands.
      const range = { ...(lt && { below: lt }), ...(assignee === 'nobody' && { holding: '"assigned":[]' }), limit };
      // Both ways give at most `limit` tasks, newest first. `readPage` takes a shorter result for
      // the end of the list, so neither may drop tasks for another reason while more are left.
      return ofPerson ? ofPerson.read(range) : archivedTasks(work, boards, range);
    },
    ({ task }) => isWanted(task) && (!ofPerson || ofPerson.isOnBoards(task)) && canSee(work, task),
    pageSize(values),
    archivedAtOf,
  );
  return { payload: taskPayload(work, entries), more };
}

/** Tasks that the person gave to one of the others, or got from them. */
const isExchanged = ({ assigned }: Task, userId: string, others: ReadonlySet<string>): boolean =>
  assigned.some(
    (entry) =>
      (entry.userId === userId && others.has(entry.byUserId)) ||
      (others.has(entry.userId) && entry.byUserId === userId),
  );

/** What the reader has assigned or was assigned, whatever board it stands on. */
function exchangedTasks(work: Work, isArchived: boolean): StoredTask[] {
  const value = work.actor.userId;
  const range = isArchived ? { above: '' } : { to: '' };
  // Keyed by id, because a task that someone assigned to themselves is found under both links.
  const found = new Map(
    (['TASK.assigned', 'TASK.assignedBy'] as const)
      .flatMap((name) => work.storage.findEntities({ name, value, ...range }))
      .map((stored) => [stored.id, stored]),
  );
  return asTasks([...found.values()]).filter(({ task }) => canSee(work, task));
}

export function peopleTasks(work: Work, userIds: readonly string[]): Payload {
  const { userId } = work.actor;
  const others = new Set(userIds);
  return taskPayload(
    work,
    exchangedTasks(work, false).filter(({ task }) => isExchanged(task, userId, others)),
  );
}

/** Archived tasks that came from, or went to, one person or anybody. Those that were never completed come first. */
export function peopleArchivedPage(work: Work, values: Values): { payload: Payload; more: boolean } {
  const { userId } = work.actor;
  const otherId = values.id('userId');
  const isSent = values.text('type') === 'SENT';
  const lt = values.optionalText('lt');
  // Asking with one's own id means everybody else: for ann, `userId` ann finds what she exchanged
  // with anyone but herself.
  const isOther = (id: string): boolean => (otherId === userId ? id !== userId : id === otherId);
  const isWanted = ({ assigned }: Task): boolean =>
    assigned.some((entry) =>
      isSent ? entry.byUserId === userId && isOther(entry.userId) : entry.userId === userId && isOther(entry.byUserId),
    );
  const completedAt = ({ task }: StoredTask): string | null => task.completedAt;
  const tasks = exchangedTasks(work, true).filter(({ task }) => isWanted(task));
  // Strictly below `lt`, as `firstPage` keeps tasks completed at the same instant on one page.
  const completed = tasks
    .filter(({ task }) => task.completedAt && (!lt || task.completedAt < lt))
    .toSorted(newestFirst(completedAt));
  const { entries, more } = firstPage(completed, defaultPageSize, completedAt);
  // The client asks for its first page with the present time, and goes on from the last task of each page.
  const isFirst = !lt || Date.parse(work.actor.now) - Date.parse(lt) < 60_000;
  // With an `lt` 30 seconds old these are added; with one two minutes old it is a later page, and
  // they would be repeated. They come on top of the page size and don't affect `more`.
  const others = isFirst ? tasks.filter(({ task }) => !task.completedAt) : [];
  return { payload: taskPayload(work, [...others, ...entries]), more };
}

export function projectStats(work: Work, projectId: string): ProjectStats {
  const board = work.require('PROJECT', projectId);
  // Comes before the counting, so that someone without sight of the board learns no numbers.
  requireSight(work, held('PROJECT', board), work.actor.userId);
  const timeZone = timeZoneOf(work);
  // Today in the reader's time zone, against which due dates without a time are measured.
  const today = dayOf(work.actor.now, timeZone);
  const stats: ProjectStats = {
    NOT_STARTED: 0,
    IN_PROGRESS: 0,
    ON_HOLD: 0,
    COMPLETED: 0,
    IMPORTANT: 0,
    URGENT: 0,
    OVERDUE: 0,
    ASSIGNED: {},
  };
  for (const { task } of visibleTasks(work, { projectId })) {
    const { status, importance, urgency, assigned } = task;
    const { dueAt } = shownDates(task);
    // There is no counter for archived tasks.
    if (status !== 'ARCHIVED') stats[status]++;
    // Completed tasks count once, under their status, and never as important, urgent, overdue or
    // assigned.
    if (status === 'COMPLETED') continue;
    if (importance !== 'NORMAL') stats.IMPORTANT++;
    if (urgency !== 'NORMAL') stats.URGENT++;
    // With a time, a task is over as soon as the instant has passed. Without one it is over only
    // when the day has: due on 4 May, it counts from 5 May on.
    const isOver = dueAt && (dueAt.hasTime ? dueAt.date < work.actor.now : dayOfUserDate(dueAt, timeZone) < today);
    if (isOver) stats.OVERDUE++;
    // A task with two assignees adds one to each, so these numbers can sum to more than the tasks.
    for (const { userId } of assigned) stats.ASSIGNED[userId] = (stats.ASSIGNED[userId] ?? 0) + 1;
  }
  return stats;
}
