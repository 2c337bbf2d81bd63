import { MemoryStore } from '../../collection/memory_store';
import { flatten, readBoard } from './board_tree';
import { TaskNode } from './task/task';
import { ViewLayout } from './view_layout';

const [projectId, tasks] = ['sample', 15];

/** Does for a small board that nobody sees what the opening of a large canvas does thousands of times. */
export function arrangeSample(): void {
  const store = new MemoryStore();
  const groupId = store.put('GROUP', { projectId }).id;
  for (let count = 0; count < tasks; count++) store.put('TASK', { projectId, groupId });
  const circles = readBoard(store, projectId, {});
  new ViewLayout().update(circles, false);
  for (const circle of flatten(circles)) if (circle.kind === 'task') new TaskNode(circle).moveTo(circle);
}
