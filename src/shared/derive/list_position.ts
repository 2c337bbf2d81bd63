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
  /** Orders those that were never placed. */
  fallback?: number | string | undefined;
}

const placeOf = (item: ListItem): number => (isPlaced(item) ? item.listPosition : Infinity);

/**
 * Which of two members comes first. Two people may give the same place at the same time, and each of them gets the records in an
 * order of their own: the ids then decide, so that everybody sees the same.
 */
export function compareListItems(a: ListItem, b: ListItem): number {
  const [first, second] = [placeOf(a), placeOf(b)];
  if (first !== second) return first - second;
  const [{ fallback: before = 0 }, { fallback: after = 0 }] = [a, b];
  if (first === Infinity && before !== after) return before < after ? -1 : 1;
  return a.id === b.id ? 0 : a.id < b.id ? -1 : 1;
}

export const listItemOf = ({ _id, listPosition }: { _id: string; listPosition?: number | null }): ListItem => ({
  id: _id,
  listPosition,
});

/** The one order for all that people have put in order by hand: by it everybody sees the same. */
export const inListOrder = <M>(members: readonly M[], itemOf: (member: M) => ListItem): M[] =>
  members
    .map((member) => ({ member, item: itemOf(member) }))
    .sort((a, b) => compareListItems(a.item, b.item))
    .map(({ member }) => member);

interface Placement {
  /** In list order. */
  items: readonly ListItem[];
  previousItemId?: string | null | undefined;
  /** Counts only without a previous item. */
  nextItemId?: string | null | undefined;
  /** The member that is being moved. */
  ignoreItemId?: string | null | undefined;
  part?: number | undefined;
}

/**
 * For what people type one after another, the `part` of the usual step that each goes on by. Others may be typing there at the same time:
 * a place that nobody else gives makes nobody move for the next, who would get behind what is still being typed. And of the room before
 * the next member enough is left for hundreds.
 */
export const partOfTyped = (): number => (1 + Math.random()) / 16;

/** The neighbour by which a new member stands when it takes only a part of the usual step. */
type Side = 'previous' | 'next';

/** The position that puts a member between its new neighbours, or at the end when none is named. */
export function calculateListPosition(placement: Placement): number {
  const { others, before, side } = gapOf(placement);
  const [previous, next] = neighboursAt(others, before);
  return between(previous, next, 1, placement.part, side)[0] ?? 0;
}

/** The same between neighbours that share a place: `moved` has the new ones that keep the members apart. */
export function makeListPosition(placement: Placement): { place: number; moved: ReadonlyMap<string, number> } {
  const { others, before, side } = gapOf(placement);
  const { places, moved } = makePlaces(others, before, 1, placement.part, side);
  return { place: places[0] ?? 0, moved };
}

/** Whoever goes on typing above a member needs the room above it, not that below the one before. */
function gapOf({ items, previousItemId, nextItemId, ignoreItemId }: Placement): {
  others: readonly ListItem[];
  before: number;
  side: Side;
} {
  const others = items.filter(({ id }) => id !== ignoreItemId);
  const side = previousItemId || !nextItemId ? 'previous' : 'next';
  return { others, before: placeIn(others, previousItemId, nextItemId), side };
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
export const positionAt = (items: readonly ListItem[], count: number, part?: number): number => {
  const [previous, next] = neighboursAt(items, count);
  return between(previous, next, 1, part)[0] ?? 0;
};

/** The placed members around a gap. Those without a position stand last: a new one can only go behind all that have one. */
const neighboursAt = (items: readonly ListItem[], count: number): [number | undefined, number | undefined] => [
  items.slice(0, count).findLast(isPlaced)?.listPosition,
  items.slice(count).find(isPlaced)?.listPosition,
];

/** So many positions at even distances. */
function between(
  previous: number | undefined,
  next: number | undefined,
  count: number,
  part = 1,
  side: Side = 'previous',
): number[] {
  const isInside = previous !== undefined && next !== undefined;
  const step = part * (isInside ? (next - previous) / (count + 1) : LIST_POSITION_INCREMENT);
  const start = next === undefined ? LIST_POSITION_INCREMENT - step : next - count * step;
  const first = previous === undefined || (isInside && side === 'next') ? start : previous + step;
  return Array.from({ length: count }, (_, index) => first + index * step);
}

/**
 * Places of their own for `count` new members before which `before` of the items stand. Where those around the gap have no
 * place, share one, or leave next to no room between theirs, some of them first have to move to the positions in `moved`.
 */
export function makePlaces(
  items: readonly ListItem[],
  before: number,
  count = 1,
  part = 1,
  side: Side = 'previous',
): { places: number[]; moved: ReadonlyMap<string, number> } {
  const [previous, next] = neighboursAt(items, before);
  if (previous === undefined || next === undefined) {
    const unplaced = items.slice(0, before).filter((item) => !isPlaced(item));
    const places = between(previous, next, unplaced.length + count, part);
    return {
      places: places.slice(unplaced.length),
      moved: new Map(unplaced.map(({ id }, index) => [id, places[index] ?? 0])),
    };
  }
  const following = items.slice(before).filter(isPlaced);
  // Numbers lie the further apart the larger they are.
  const leastStep = Math.max(1, Math.abs(previous), Math.abs(next)) * 2 ** -45;
  const isTight = ({ listPosition }: { listPosition: number }, index: number): boolean =>
    listPosition - previous <= leastStep * (count + index + 1);
  const free = following.findIndex((item, index) => !isTight(item, index));
  const moving = following.slice(0, free < 0 ? following.length : free);
  // Whoever has to move gets room for all that is still to come.
  const [partOfStep, end] = [moving.length ? 1 : part, following[moving.length]?.listPosition];
  const places = between(previous, end, count + moving.length, partOfStep, side);
  return {
    places: places.slice(0, count),
    moved: new Map(moving.map(({ id }, index) => [id, places[count + index] ?? 0])),
  };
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
