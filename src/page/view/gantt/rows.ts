import { inListOrder } from '../../../shared/derive/list_position';
import { shownDates } from '../../../shared/derive/task_dates';
import { sortedByKey } from '../../base/halvoran/sorting';
import type { GanttRow } from '../../kit/gantt/tree';
import type { Task } from '../../model/task';
import { spanOf } from './dates';
import type { SortOrder } from './sort_by';

/** A category of a board, or a zone of the planner. */
export interface Parent {
  id: string;
  parentId: string | null;
  listPosition: number | null | undefined;
  text: string;
  hue: string;
}

export type Row = GanttRow & { task?: Task; parent?: Parent };

/** Where a task stands in the custom order. */
export type TaskPlace = Pick<Parent, 'parentId' | 'listPosition'>;

export interface RowSource {
  tasks: readonly Task[];
  parents: readonly Parent[];
  placeOf(task: Task): TaskPlace;
  allowParentlessTasks: boolean;
  sortBy: SortOrder;
  timeZone: string;
}

const placeholderIn = (parentId: string | null): Row => ({
  id: `${parentId ?? 0}-placeholder`,
  kind: 'placeholder',
  parentId,
});
const spacer: Row = { id: 'zuvo-gantt-spacer', kind: 'spacer', parentId: null };

const rowOf = (task: Task, parentId: string | null, timeZone: string): Row => ({
  id: task.id,
  kind: task.isMilestone() ? 'milestone' : 'task',
  parentId,
  task,
  span: spanOf(shownDates(task.attributes), timeZone),
});

/**
 * In the custom order each parent holds its tasks, its placeholder and then its parents; equal positions go by id, missing ones last.
 * By date there is one list: tasks without dates first, equals by their age.
 */
export function buildRows(source: RowSource): Row[] {
  const { tasks, parents, timeZone } = source;
  if (source.sortBy === 'DATE') {
    const byAge = sortedByKey(tasks, ({ attributes, id }) => attributes.createdAt + id);
    const dated = sortedByKey(byAge, (task) => {
      const { startAt, dueAt } = shownDates(task.attributes);
      return (startAt ?? dueAt)?.date ?? '';
    });
    return [...dated.map((task) => rowOf(task, null, timeZone)), placeholderIn(null), spacer];
  }
  const placed = inListOrder(tasks, (task) => ({ id: task.id, listPosition: source.placeOf(task).listPosition }));
  const taskRows = placed.map((task) => rowOf(task, source.placeOf(task).parentId, timeZone));
  const parentRows = inListOrder(parents, (parent) => parent).map((parent): Row => ({
    id: parent.id,
    kind: 'parent',
    parentId: parent.parentId,
    parent,
  }));
  const parentIds = [...(source.allowParentlessTasks ? [null] : []), ...parents.map(({ id }) => id)];
  return [...taskRows, ...parentIds.map(placeholderIn), ...parentRows, spacer];
}
