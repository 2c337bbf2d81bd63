import { shownDates } from '../../../shared/derive/task_dates';
import { groupBy } from '../../../shared/group_by';
import type { Size } from '../../../shared/protocol/fields/task';
import type { Bounds } from '../../canvas/bounds/box';
import { Box } from '../../canvas/bounds/box';
import type { Point } from '../../canvas/math/vector';
import type { EntityStore } from '../../collection/entities';
import { type FilterState, taskFilter } from '../../collection/filter_state';
import type { Group } from '../../model/group';
import type { Task } from '../../model/task';
import type { StyleId } from '../../style/base';
import type { Placed } from './view_layout';

interface Shown extends Placed {
  readonly parent: GroupCircle | undefined;
  /** That of the top-most category. */
  readonly style: StyleId;
}

export interface TaskCircle extends Shown {
  readonly kind: 'task';
  readonly model: Task;
  readonly children?: undefined;
}

export interface GroupCircle extends Shown {
  readonly kind: 'group';
  readonly model: Group;
  /** None while it is collapsed. */
  readonly children: Circle[];
  /** What a collapsed one holds, at all depths. */
  readonly summary: Counts | undefined;
}

export type Circle = TaskCircle | GroupCircle;

export interface Counts {
  tasks: number;
  groups: number;
}

/** Of a task of medium size. */
export const taskRadius = 50;
/** Around it, for dates and tags, which reach so far where those of two tasks meet, and for the progress ring. */
const [labelRoom, progressRoom] = [17, 5];
/** For the labels of a task that somebody has put on the bare canvas: there it stays, also close to others. */
const placedLabelRoom = 10;
const sizeScales: Readonly<Record<Size, number>> = { SMALL: 0.8, MEDIUM: 1, LARGE: 1.3 };

export const collapsedIds = ({ user }: EntityStore, projectId: string): readonly string[] =>
  user?.getProjectSettings2(projectId)?.groupsCollapsedInCanvas ?? [];

/** The circles that a board shows, not yet placed. Nothing stands below an archived or a missing category. */
export function readBoard(store: EntityStore, projectId: string, filterState: FilterState): Circle[] {
  const passes = taskFilter(filterState);
  const collapsed = new Set(collapsedIds(store, projectId));
  const keepsPlaces = store.user?.getSetting('canvasAutoLayout') !== true;
  const allTasks = store.getCollection('TASK').filterByProjectId(projectId).models;
  const allGroups = store.getCollection('GROUP').filterByProjectId(projectId).models;
  const tasksIn = groupBy(
    allTasks.filter((task) => !task.isArchived() && passes(task)),
    ({ attributes }) => attributes.groupId,
  );
  const groupsIn = groupBy(
    allGroups.filter(({ attributes }) => !attributes.archived),
    ({ attributes }) => attributes.parentId,
  );

  const count = (id: string, counts: Counts = { tasks: 0, groups: 0 }): Counts => {
    counts.tasks += tasksIn.get(id)?.length ?? 0;
    for (const group of groupsIn.get(id) ?? []) {
      counts.groups++;
      count(group.id, counts);
    }
    return counts;
  };
  const fill = (circles: Circle[], parent?: GroupCircle): Circle[] => {
    for (const model of groupsIn.get(parent?.id ?? null) ?? []) {
      const summary = collapsed.has(model.id) ? count(model.id) : undefined;
      const style = parent?.style ?? model.get('style');
      const circle: GroupCircle = { kind: 'group', model, ...recordOf(model), parent, style, children: [], summary };
      if (!summary) fill(circle.children, circle);
      circles.push(circle);
    }
    for (const model of tasksIn.get(parent?.id ?? null) ?? []) {
      const { size, tags } = model.attributes;
      const { startAt, dueAt } = shownDates(model.attributes);
      const scale = sizeScales[size] ?? 1;
      const record = recordOf(model);
      const forLabels = !parent && record.position && keepsPlaces ? placedLabelRoom : labelRoom;
      const room = (tags.length || startAt || dueAt ? forLabels : 0) + (model.isInProgress() ? progressRoom : 0);
      const [r, margin] = [taskRadius * scale, room * scale];
      circles.push({ kind: 'task', model, ...record, r, margin, parent, style: parent?.style });
    }
    return circles;
  };
  return fill([]);
}

function recordOf({ id, attributes: { createdAt, position } }: Task | Group): Omit<Placed, 'children'> {
  const isPlaced = Number.isFinite(position?.x) && Number.isFinite(position?.y);
  return { id, order: `${createdAt} ${id}`, position: isPlaced ? position : null, x: 0, y: 0, r: 0, margin: 0 };
}

/** Each category before what it holds. */
export const flatten = (circles: readonly Circle[]): Circle[] =>
  circles.flatMap((circle) => (circle.children ? [circle, ...flatten(circle.children)] : circle));

/** The innermost circle at a point. The one that is set aside hides all that it holds. */
export function circleAt(circles: readonly Circle[], point: Point, ignoredId?: string): Circle | undefined {
  const hit = circles.find(({ id, x, y, r }) => id !== ignoredId && Math.hypot(point.x - x, point.y - y) <= r);
  return (hit?.children && circleAt(hit.children, point, ignoredId)) ?? hit;
}

/** The category that takes what is dropped on a circle. */
export const categoryOf = (circle: Circle | undefined): GroupCircle | undefined =>
  circle?.kind === 'task' ? circle.parent : circle;

/** A point of the canvas as it is stored for what stands in a category, or in none. */
export const positionIn = (category: Point | undefined, { x, y }: Point): Point => ({
  x: Math.round(x - (category?.x ?? 0)),
  y: Math.round(y - (category?.y ?? 0)),
});

export const boundsOf = (circles: readonly Placed[], padding = 0): Bounds =>
  new Box(
    circles.flatMap(({ x, y, r, margin }) => {
      const reach = r + margin + padding;
      return [
        { x: x - reach, y: y - reach },
        { x: x + reach, y: y + reach },
      ];
    }),
  ).calculate();
