import type { EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import { PatchBuilder } from '../protocol/patch_builder';

/** The step after the last member of a list, or before its first. */
export const LIST_POSITION_INCREMENT = 1024;

/** The fields of a task's schedule entry that hold its places by start and by due date. */
export const scheduleFields = { startAt: 'listPosition', dueAt: 'dueAtListPosition' } as const;

/** A member of a hand-ordered list; one that was never placed has no position and stands at the end. */
export interface ListItem {
  id: string;
  listPosition?: number | null | undefined;
}

interface Placement {
  /** In list order. */
  items: readonly ListItem[];
  previousItemId?: string | null | undefined;
  /** Counts only without a previous item. */
  nextItemId?: string | null | undefined;
  /** The member that is being moved. */
  ignoreItemId?: string | null | undefined;
}

/** The position that puts a member between its new neighbours, or at the end when none is named. */
export function calculateListPosition({ items, previousItemId, nextItemId, ignoreItemId }: Placement): number {
  const others = items.filter(({ id }) => id !== ignoreItemId);
  return positionAt(others, placeIn(others, previousItemId, nextItemId));
}

/** How many of the items stand before the new member. */
function placeIn(
  items: readonly ListItem[],
  previousItemId: string | null | undefined,
  nextItemId: string | null | undefined,
): number {
  if (previousItemId) {
    const index = items.findIndex(({ id }) => id === previousItemId);
    if (index < 0) throw new Error(`Could not get previous item by id. previousItemId=${previousItemId}.`);
    return index + 1;
  }
  if (nextItemId) {
    const index = items.findIndex(({ id }) => id === nextItemId);
    if (index < 0) throw new Error(`Could not get next item by id. nextItemId=${nextItemId}.`);
    return index;
  }
  return items.length;
}

/** The position for a new member before which `count` of the items stand. */
export function positionAt(items: readonly ListItem[], count: number): number {
  // Members without a position stand last: after them a new one can only go behind all that have one.
  const previous = items.slice(0, count).findLast(isPlaced)?.listPosition;
  const next = items.slice(count).find(isPlaced)?.listPosition;
  if (previous !== undefined && next !== undefined) return previous + (next - previous) / 2;
  if (previous !== undefined) return previous + LIST_POSITION_INCREMENT;
  return next === undefined ? 0 : next - LIST_POSITION_INCREMENT;
}

const isPlaced = (item: ListItem): item is ListItem & { listPosition: number } => Number.isFinite(item.listPosition);

/**
 * A place for somebody who doesn't read the list. A step for each of its members leads to the end, or near to it where many have
 * gone; the id keeps the new member off all other places.
 */
export const placeAfter = (count: number, id: string): number =>
  (count + (Number.parseInt(id.slice(0, 8), 16) || 0) / 2 ** 32) * LIST_POSITION_INCREMENT;

/** How many tasks there are on a board, and how many are assigned to a person. */
interface TaskCounts {
  onBoard(projectId: string): number;
  assignedTo(userId: string): number;
}

/**
 * The places that a task lacks in the order of its board and in the schedules of its assignees: without one it is in no list.
 * Whoever changed the task may hold neither the board's other tasks nor those of the assignees.
 */
export function missingPlaces(task: Readonly<EntityRecord<'TASK'>>, counts: TaskCounts): Patch[] {
  const builder = new PatchBuilder();
  const { _id, projectId, schedule } = task;
  const boardFields = (['projectListPosition', 'urgencyListPosition'] as const).filter(
    (name) => !Number.isFinite(task[name]),
  );
  if (projectId && boardFields.length) {
    const place = placeAfter(counts.onBoard(projectId), _id);
    for (const name of boardFields) builder.update(name, place);
  }
  for (const { userId } of task.assigned) {
    const dates = (['startAt', 'dueAt'] as const).filter((name) => task[name]);
    const names = dates
      .map((date) => scheduleFields[date])
      .filter((name) => !Number.isFinite(schedule[userId]?.[name]));
    if (!names.length) continue;
    const place = placeAfter(counts.assignedTo(userId), _id);
    for (const name of names) builder.updateByKey('schedule', userId, name, place);
  }
  return builder.getPatches();
}
