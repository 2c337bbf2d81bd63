import { settle } from '../../base/halvoran/settle';
import type { Group } from '../../model/group';
import type { Project } from '../../model/project';
import { Task } from '../../model/task';
import type { EntityManager } from '../../sync/entity_manager';
import type { RuledRun } from './ruled_run';

/** A task or category has got another place: who sees assigned tasks only may have lost the last one of a category. */
export function processTaskOrGroupParentChanged(entity: Task | Group, run: RuledRun): void {
  const { entityManager } = run;
  const projects = entityManager.getCollection('PROJECT');
  const left = entity instanceof Task ? entity.previous('projectId') : null;
  for (const projectId of new Set([entity.attributes.projectId, left])) {
    const board = projects.get(projectId);
    if (!board || !isLimitedToAssigned(board, entityManager)) continue;
    // Once all that moves together has moved, but still as a consequence of the edit: with its refusal the categories come back.
    queueMicrotask(() => {
      if (!run.hasEnded) removeUnassignedTasksAndGroupsWithNoAssignedTasks(board, entityManager);
    });
  }
}

const isLimitedToAssigned = (board: Project, { user }: EntityManager): boolean =>
  board.getUserPermission(user?.id) === 'ASSIGNED_TASKS';

/**
 * Leaves of the board what the signed-in user sees when limited to assigned tasks: these, and their categories with all above
 * them. The service tells nobody what they no longer see.
 */
export function removeUnassignedTasksAndGroupsWithNoAssignedTasks(board: Project, entityManager: EntityManager): void {
  const { user } = entityManager;
  if (!user || !isLimitedToAssigned(board, entityManager)) return;
  const tasks = entityManager.getCollection('TASK').filterByProjectId(board.id);
  const groups = entityManager.getCollection('GROUP');
  const needed = new Set<string>();
  for (const task of tasks.filterByAssignedUserId(user.id)) {
    const group = groups.get(task.get('groupId'));
    if (group && !needed.has(group.id)) for (const id of [group.id, ...groups.getParentIds(group)]) needed.add(id);
  }
  const goneTaskIds = tasks.filterByNotAssignedUserId(user.id).models.map(({ id }) => id);
  const goneGroupIds = groups.filterByProjectId(board.id).models.flatMap(({ id }) => (needed.has(id) ? [] : id));
  settle(() => {
    if (goneTaskIds.length) entityManager.removeEntities('TASK', goneTaskIds);
    if (goneGroupIds.length) entityManager.removeEntities('GROUP', goneGroupIds);
  });
}
