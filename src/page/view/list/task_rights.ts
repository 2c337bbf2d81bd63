import type { EntityStore } from '../../collection/entities';
import { getTaskPermissionReason, hasTaskPermission } from '../../model/permissions/permissions';
import type { Task } from '../../model/task';
import { showPermissionAlert } from '../common/permission_alerts';

/** `path` is one of the task, such as "task/update/status". */
export const mayOnTask = (store: EntityStore, task: Task, path: string): boolean =>
  hasTaskPermission(path, task, task.getProject(task.get('projectId'), store), store.user?.id);

/** The same, and says why not. */
export function askOnTask(store: EntityStore, task: Task, path: string): boolean {
  if (mayOnTask(store, task, path)) return true;
  showPermissionAlert(getTaskPermissionReason(path, task, task.getProject(task.get('projectId'), store)));
  return false;
}
