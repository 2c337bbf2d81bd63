import type { EntityStore } from '../../collection/entities';
import type { Group } from '../../model/group';
import type { Task } from '../../model/task';
import { PillTask } from '../../style/pill_task';
import { getThemeFromProjectId } from '../../style/theme/themes';

/** The colours of a task or category as a pill: those of its outermost category, in the person's theme for that board. */
export function getPillTaskStyle(
  group: Group | undefined,
  projectId: string | undefined,
  task: Task | undefined,
  entityManager: EntityStore,
): PillTask {
  const groups = entityManager.getCollection('GROUP');
  const own = group ?? groups.get(task?.get('groupId'));
  const outermost = own && (groups.getFirstParent(own) ?? own);
  return PillTask.createStyle(outermost?.get('style'), getThemeFromProjectId({ entityManager, projectId }));
}
