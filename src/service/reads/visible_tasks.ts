import { tasksOfBoard } from '../core/contents';
import { type Entity, held, parseEntity } from '../core/entity';
import { findBoard, sightOf } from '../core/sight';
import type { StoredEntity } from '../core/storage';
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

/** All unarchived tasks that the reader sees: of one board, or of all boards and of none. Boards in the archive rest. */
export function visibleTasks(work: Work, { projectId, includeTasksWithoutProjects = true }: Boards): StoredTask[] {
  const { storage, actor } = work;
  if (projectId) {
    const board = findBoard(work, projectId);
    const isSeen = board?.kind === 'PROJECT' && sightOf(work, board, actor.userId) === 'yes';
    return isSeen ? asTasks(tasksOfBoard(work, board.entity)) : [];
  }
  const boards = work.linked('PROJECT.member', actor.userId).filter(({ archived }) => !archived);
  const own = includeTasksWithoutProjects
    ? storage.findEntities({ name: 'TASK.person', value: actor.userId, to: '' })
    : [];
  return asTasks([...boards.flatMap((board) => tasksOfBoard(work, board)), ...own]);
}

export const archivedAtOf = ({ task }: StoredTask): string => task.archivedAt ?? task.createdAt;

/** Tasks in the archives of the boards, newest first; whether the reader sees each is still to be asked. */
export function archivedTasks(
  work: Work,
  { projectId, includeTasksWithoutProjects }: Boards,
  query: { below?: string; limit?: number } = {},
): StoredTask[] {
  const { storage, actor } = work;
  const of = (name: 'TASK.projectId' | 'TASK.person', value: string): StoredEntity[] =>
    storage.findEntities({ name, value, above: '', isDescending: true, ...query });
  const boards = projectId ? [projectId] : work.linked('PROJECT.member', actor.userId).map(({ _id }) => _id);
  const own = includeTasksWithoutProjects && !projectId ? of('TASK.person', actor.userId) : [];
  const found = asTasks([...boards.flatMap((id) => of('TASK.projectId', id)), ...own]);
  return found.toSorted(newestFirst(archivedAtOf)).slice(0, query.limit);
}
