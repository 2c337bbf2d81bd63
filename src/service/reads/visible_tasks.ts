import { peopleOfTask } from '../../shared/derive/task_people';
import { tasksOfBoard } from '../core/contents';
import { type Entity, held, parseEntity } from '../core/entity';
import { findBoard, sightOf } from '../core/sight';
import type { LinkName } from '../core/links';
import type { LinkQuery, StoredEntity } from '../core/storage';
import type { Work } from '../core/work';
import { newestFirst } from './paging';

export interface StoredTask {
  stored: StoredEntity;
  task: Entity<'TASK'>;
}

export const asTasks = (stored: readonly StoredEntity[]): StoredTask[] =>
  stored.flatMap((entity) => {
    const one = parseEntity(entity);
    return one.kind === 'TASK' ? { stored: entity, task: one.entity } : [];
  });

export const canSee = (work: Work, task: Entity<'TASK'>): boolean =>
  sightOf(work, held('TASK', task), work.actor.userId) === 'yes';

interface Boards {
  projectId?: string | undefined;
  includeTasksWithoutProjects?: boolean;
}

/** The board that is asked for, if the reader sees it, or all of the reader's own. Those in the archive rest. */
export function visibleBoards(work: Work, projectId: string | undefined): Entity<'PROJECT'>[] {
  const { userId } = work.actor;
  if (!projectId) return work.linked('PROJECT.member', userId).filter(({ archived }) => !archived);
  const board = findBoard(work, projectId);
  return board?.kind === 'PROJECT' && sightOf(work, board, userId) === 'yes' ? [board.entity] : [];
}

/** All unarchived tasks that the reader sees: of one board, or of all boards and of none. */
export function visibleTasks(work: Work, { projectId, includeTasksWithoutProjects = true }: Boards): StoredTask[] {
  const { storage, actor } = work;
  const own =
    includeTasksWithoutProjects && !projectId
      ? storage.findEntities({ name: 'TASK.person', value: actor.userId, to: '' })
      : [];
  return asTasks([...visibleBoards(work, projectId).flatMap((board) => tasksOfBoard(work, board)), ...own]);
}

export const archivedAtOf = ({ task }: StoredTask): string => task.archivedAt ?? task.createdAt;

/** A reader's own boards, or one board that is asked for. */
const boardIdsOf = (work: Work, projectId: string | undefined): string[] =>
  projectId ? [projectId] : work.linkedIds('PROJECT.member', work.actor.userId);

type Range = Pick<LinkQuery, 'below' | 'limit' | 'holding'>;

const archived = ({ storage }: Work, name: LinkName, value: LinkQuery['value'], range: Range): StoredEntity[] =>
  storage.findEntities({ name, value, above: '', isDescending: true, ...range });

/** Tasks in the archives of the boards, newest first; whether the reader sees each is still to be asked. */
export function archivedTasks(
  work: Work,
  { projectId, includeTasksWithoutProjects }: Boards,
  range: Range = {},
): StoredTask[] {
  const own = includeTasksWithoutProjects && !projectId ? archived(work, 'TASK.person', work.actor.userId, range) : [];
  const found = asTasks([...archived(work, 'TASK.projectId', boardIdsOf(work, projectId), range), ...own]);
  return found.toSorted(newestFirst(archivedAtOf)).slice(0, range.limit);
}

/** The same of one assignee, who may have few among thousands. Whether a task stands on one of the boards is told beside. */
export function archivedTasksOf(
  work: Work,
  assignee: string,
  { projectId, includeTasksWithoutProjects }: Boards,
): { read: (range: Range) => StoredTask[]; isOnBoards: (task: Entity<'TASK'>) => boolean } {
  const boardIds = new Set(boardIdsOf(work, projectId));
  const hasOwn = includeTasksWithoutProjects && !projectId;
  return {
    read: (range) => asTasks(archived(work, 'TASK.assigned', assignee, range)),
    isOnBoards: (task) =>
      task.projectId ? boardIds.has(task.projectId) : !!hasOwn && peopleOfTask(task).includes(work.actor.userId),
  };
}
