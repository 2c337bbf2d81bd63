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

type Keyed = { row: Row; key: number; tie: string };

const byKey = (a: Keyed, b: Keyed): number => (a.key === b.key ? (a.tie < b.tie ? -1 : 1) : a.key - b.key);
const inOrder = (keyed: Keyed[]): Row[] => keyed.sort(byKey).map(({ row }) => row);

const placeholderIn = (parentId: string | null): Row => ({
  id: `${parentId ?? 0}-placeholder`,
  kind: 'placeholder',
  parentId,
});
const spacer: Row = { id: 'zuvo-gantt-spacer', kind: 'spacer', parentId: null };

function rowOf(task: Task, parentId: string | null, timeZone: string): Row {
  const { startAt, dueAt } = task.attributes;
  if (!task.isMilestone())
    return { id: task.id, kind: 'task', parentId, task, span: spanOf({ startAt, dueAt }, timeZone) };
  return {
    id: task.id,
    kind: 'milestone',
    parentId,
    task,
    span: spanOf({ startAt: null, dueAt: dueAt ?? startAt }, timeZone),
  };
}

/**
 * In the custom order each parent holds its tasks, its placeholder and then its parents; equal positions go by id, missing ones last.
 * By date there is one list: tasks without dates first, equals by their age.
 */
export function buildRows(source: RowSource): Row[] {
  const { tasks, parents, timeZone } = source;
  if (source.sortBy === 'DATE') {
    const dated = tasks.map((task): Keyed => {
      const { startAt, dueAt, createdAt } = task.attributes;
      const first = startAt ?? dueAt;
      return {
        row: rowOf(task, null, timeZone),
        key: first ? Date.parse(first.date) : -Infinity,
        tie: createdAt + task.id,
      };
    });
    return [...inOrder(dated), placeholderIn(null), spacer];
  }
  const placed = tasks.map((task): Keyed => {
    const { parentId, listPosition } = source.placeOf(task);
    return { row: rowOf(task, parentId, timeZone), key: listPosition ?? Infinity, tie: task.id };
  });
  const parentRows = parents.map((parent): Keyed => {
    const { id, parentId, listPosition } = parent;
    return { row: { id, kind: 'parent', parentId, parent }, key: listPosition ?? Infinity, tie: id };
  });
  const parentIds = [...(source.allowParentlessTasks ? [null] : []), ...parents.map(({ id }) => id)];
  return [...inOrder(placed), ...parentIds.map(placeholderIn), ...inOrder(parentRows), spacer];
}
