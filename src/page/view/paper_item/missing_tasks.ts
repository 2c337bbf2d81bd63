import type { PaperItem } from '../../model/paper_item';
import type { ShellEntityManager } from '../app/contracts';

/** Answers how to fetch the tasks that items link to and that are not held here. Each is asked for until the service has answered. */
export function makeTaskFetcher(
  owner: { isRemoved: boolean },
  entityManager: ShellEntityManager,
): (items: readonly PaperItem[]) => void {
  const asked = new Set<string>();
  const tasks = entityManager.getCollection('TASK');
  return (items) => {
    const missing = items.flatMap((item) => item.getTaskIds()).filter((id) => !tasks.get(id) && !asked.has(id));
    if (!missing.length) return;
    for (const id of missing) asked.add(id);
    entityManager.getAPI().getTasksByIds(missing, ({ status, body }) => {
      if (status === 200 && body && !owner.isRemoved) entityManager.loadEntities({ data: body });
      else for (const id of missing) asked.delete(id);
    });
  };
}
