import type { PermissionReason } from '../../../shared/protocol/permissions';
import type { TaskRight } from '../../../shared/protocol/rights';
import { Alert } from '../../base/alert/alert';
import type { EntityStore } from '../../collection/entities';
import { getTaskPermissionReason, hasTaskPermission } from '../../model/permissions/permissions';
import type { Task } from '../../model/task';
import { showPermissionAlert, templateSentence } from '../common/permission_alerts';

/** `path` is one of the task, such as "task/update/status". */
export const mayOnTask = (store: EntityStore, task: Task, path: TaskRight): boolean =>
  hasTaskPermission(path, task, task.getProject(task.get('projectId'), store), store.user?.id);

/** The same, and says why not. */
export function askOnTask(store: EntityStore, task: Task, path: TaskRight): boolean {
  if (mayOnTask(store, task, path)) return true;
  const sentence = templateSentenceOf(store, task, path);
  if (sentence) Alert.warn(sentence);
  else showPermissionAlert(reasonOf(store, task, path));
  return false;
}

const reasonOf = (store: EntityStore, task: Task, path: TaskRight): PermissionReason | undefined =>
  getTaskPermissionReason(path, task, task.getProject(task.get('projectId'), store));

/** Why the task can't be changed so, if that is because it stands on a template. */
export const templateSentenceOf = (store: EntityStore, task: Task, path: TaskRight): string | undefined =>
  templateSentence(path, reasonOf(store, task, path));
