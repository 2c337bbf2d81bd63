import { Events } from '../../base/halvoran/events';
import { isFiltering } from '../../collection/filter_state';
import type { Task } from '../../model/task';
import { followFaces } from '../avatar/face_template';
import type { GanttView } from './gantt';

/** What decides whether a task has a row, and where. */
const placing = [
  'projectId',
  'groupId',
  'projectListPosition',
  'zones',
  'assigned',
  'startAt',
  'dueAt',
  'status',
  'milestone',
] as const;

/** Keeps the chart in step with what changes here and elsewhere. Rows are judged anew only when their places may have changed. */
export function followChanges(view: GanttView): void {
  const { entityManager, chart } = view;
  const rebuild = (): void => view.rebuild();
  view.listenTo(entityManager.getCollection('TASK'), 'settled', (news) => {
    const concerns = (task: Task): boolean => chart.tree.find(task.id) !== undefined || view.isOwnTask(task);
    const changed = news.changed.filter(concerns);
    const isMoved = (task: Task): boolean => isFiltering(view.filterState) || news.hasChanged(task, ...placing);
    if (news.added.some(concerns) || news.removed.some(concerns) || changed.some(isMoved)) rebuild();
    else if (changed.length) chart.redraw();
  });
  view.listenTo(entityManager.getCollection('GROUP'), 'settled', rebuild);
  view.listenTo(entityManager.getCollection('DEPENDENCY'), 'settled', rebuild);
  view.listenTo(entityManager.getCollection('PROJECT'), 'settled', (news) => {
    const isChanged = news.changed.some((board) =>
      news.hasChanged(board, 'archived', 'type', 'permissions', 'members'),
    );
    if (news.added.length || news.removed.length || isChanged) rebuild();
  });
  // Dates that give way to another task's are written silently.
  view.listenTo(Events, 'dependantTasksUpdated', rebuild);
  view.listenTo(Events, 'day:changed', rebuild);
  view.listenTo(Events, 'task:select', ({ taskId, lookAtTask }) => view.selectTask(taskId, lookAtTask));
  view.listenTo(Events, 'task/created', ({ id }) => view.showRow(id));
  followFaces(view, entityManager, () => chart.redraw());
}
