import type { Project } from '../../model/project';
import type { EntityManager } from '../../sync/entity_manager';

/**
 * Leaves of the board's tasks the assigned ones when the signed-in user sees no others. The service tells what goes with the rest:
 * it alone knows all tasks of a category.
 */
export function removeUnassignedTasks(board: Project, entityManager: EntityManager): void {
  const { user } = entityManager;
  if (!user || board.getUserPermission(user.id) !== 'ASSIGNED_TASKS') return;
  const tasks = entityManager.getCollection('TASK').filterByProjectId(board.id).filterByNotAssignedUserId(user.id);
  entityManager.removeEntities(
    'TASK',
    tasks.models.map(({ id }) => id),
  );
}
