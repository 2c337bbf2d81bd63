import { addDays, daysBetween, toInstant } from '../days';
import type { TaskFields } from '../protocol/fields/task';
import type { UserDate } from '../protocol/fields/user_date';
import type { Patch } from '../protocol/patch';
import { compareUserDates, dayOfUserDate, endsWithDay, onDay, shiftUserDate, userDateOfDay } from '../user_dates';
import { updatePatch } from './change';
import { isSameUserDate } from './task_dates';

type Dates = Readonly<Pick<TaskFields, 'milestone' | 'startAt' | 'dueAt'>>;

/** Tasks and the links between them. Only those on one board push each other. */
export interface DependencyNet {
  datesOf: (taskId: string) => (Dates & Readonly<Pick<TaskFields, 'projectId'>>) | undefined;
  successorsOf: (taskId: string) => readonly string[];
  predecessorsOf: (taskId: string) => readonly string[];
}

export interface DateShift extends Dates {
  taskId: string;
}

/** The change that gives a task its shifted dates: none when they only touch. */
export const shiftPatches = (task: Dates, shift: Dates): Patch[] =>
  (['startAt', 'dueAt'] as const)
    .filter((attribute) => !isSameUserDate(task[attribute], shift[attribute]))
    .map((attribute) => updatePatch(attribute, shift[attribute]));

/**
 * The new dates of the tasks that have to make way for this one: its successors begin after it has ended, its
 * predecessors end before it begins, and so on from each task that moved. A task whose dates touch counts as moved.
 */
export function shiftedDependants(taskId: string, net: DependencyNet, timeZone: string): DateShift[] {
  const projectId = net.datesOf(taskId)?.projectId;
  const datesOf = (id: string): Dates | undefined => {
    const task = net.datesOf(id);
    return task?.projectId === projectId ? task : undefined;
  };
  const later = shiftAlong(taskId, 1, datesOf, net.successorsOf, timeZone);
  // Only in a loop is a task on both sides.
  const isLater = new Set(later.map((shift) => shift.taskId));
  const otherDates = (id: string): Dates | undefined => (isLater.has(id) ? undefined : datesOf(id));
  return [...later, ...shiftAlong(taskId, -1, otherDates, net.predecessorsOf, timeZone)];
}

type Direction = 1 | -1;

function shiftAlong(
  taskId: string,
  direction: Direction,
  datesOf: (taskId: string) => Dates | undefined,
  neighboursOf: (taskId: string) => readonly string[],
  timeZone: string,
): DateShift[] {
  const dates = datesOf(taskId);
  if (!dates) return [];
  // Most changes push nobody: then the rest of the net needs no look.
  const pushes = (id: string): boolean => pushed(dates, datesOf(id), direction, timeZone) !== undefined;
  if (!neighboursOf(taskId).some(pushes)) return [];

  // Each task after all that can push it: its dates are final before it pushes others, and each link is looked at once.
  const order = inDependencyOrder(taskId, neighboursOf);
  const places = new Map(order.map((id, place) => [id, place]));
  const moved = new Map<string, Dates>();
  for (const [place, id] of order.entries()) {
    const pushing = id === taskId ? dates : moved.get(id);
    if (!pushing) continue;
    for (const neighbour of neighboursOf(id)) {
      // A link back into the path closes a loop.
      if ((places.get(neighbour) ?? 0) <= place) continue;
      const next = pushed(pushing, moved.get(neighbour) ?? datesOf(neighbour), direction, timeZone);
      if (next) moved.set(neighbour, next);
    }
  }
  return [...moved].map(([id, next]) => ({ taskId: id, ...next }));
}

/** Everything that can be reached, each task before those behind it. Without recursion: chains can be long. */
function inDependencyOrder(taskId: string, neighboursOf: (taskId: string) => readonly string[]): string[] {
  const done: string[] = [];
  const met = new Set([taskId]);
  const path = [{ id: taskId, neighbours: neighboursOf(taskId)[Symbol.iterator]() }];
  for (let top = path.at(-1); top; top = path.at(-1)) {
    const { value: id } = top.neighbours.next();
    if (id === undefined) {
      done.push(top.id);
      path.pop();
    } else if (!met.has(id)) {
      met.add(id);
      path.push({ id, neighbours: neighboursOf(id)[Symbol.iterator]() });
    }
  }
  return done.toReversed();
}

const endOf = ({ startAt, dueAt }: Dates): UserDate | null => dueAt ?? startAt;

/** A milestone stands on one day, as on the chart: its due date, or else the start that it has kept. */
const beginOf = (dates: Dates): UserDate | null => (dates.milestone ? endOf(dates) : (dates.startAt ?? dates.dueAt));

/** The dates of a task that has to make way for its neighbour; nothing when it has no dates or stands clear. */
function pushed(by: Dates, task: Dates | undefined, direction: Direction, timeZone: string): Dates | undefined {
  if (!task) return undefined;
  const isForward = direction === 1;
  const [limit, near] = isForward ? [endOf(by), beginOf(task)] : [beginOf(by), endOf(task)];
  if (!limit || !near) return undefined;
  const [end, begin] = isForward ? [limit, near] : [near, limit];
  // Nothing else begins on a day that an end has for itself.
  const isByDay = !begin.hasTime || endsWithDay(end, timeZone);
  const last = isByDay ? userDateOfDay(dayOfUserDate(end, timeZone)) : end;
  if (compareUserDates(begin, last, timeZone) > 0) return undefined;
  const isCopied = !isByDay && !endsWithDay(begin, timeZone);
  const next: UserDate = isCopied
    ? { date: limit.date, hasTime: true }
    : onDay(near, addDays(dayOfUserDate(limit, timeZone), isByDay ? direction : 0), timeZone);

  // The other end keeps its distance: to the minute between times, else in days as the calendar counts them.
  const follow = (far: UserDate): UserDate =>
    isCopied && !endsWithDay(far, timeZone)
      ? { date: toInstant(Date.parse(far.date) + Date.parse(next.date) - Date.parse(near.date)), hasTime: true }
      : shiftUserDate(far, daysBetween(dayOfUserDate(near, timeZone), dayOfUserDate(next, timeZone)), timeZone);
  const move = (date: UserDate | null): UserDate | null => (date === near ? next : date && follow(date));
  return { milestone: task.milestone, startAt: move(task.startAt), dueAt: move(task.dueAt) };
}
