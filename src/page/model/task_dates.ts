import { scheduleFields } from '../../shared/derive/list_position';
import { endForStart, isSameUserDate, startForEnd } from '../../shared/derive/task_dates';
import { isEqual } from '../../shared/json';
import type { RepeatRule } from '../../shared/protocol/fields/task';
import type { UserDate } from '../../shared/protocol/fields/user_date';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { localTimeZone } from '../base/date/today';
import { createUserDateFromLocalDate, type Instant } from '../base/date/util';
import { track } from '../base/tracking/tracking';
import { sendWebEvent } from '../base/tracking/web_analytics';
import type { EntityStore } from '../collection/entities';
import { updateWithReminders } from './date_reminder/batch';
import { calculateTaskScheduleListPosition, ScheduleOrder } from './list_positions/list_positions';
import type { Task } from './task';
import type { DateAttribute } from './task_reader';

type Repeats = Pick<RepeatRule, 'type' | 'frequency'> | null | undefined;

/** What a picker reports. Without a date it takes the task's date away. */
export interface PickedDate {
  date?: Instant | null;
  hasTime?: boolean;
  repeats?: Repeats;
}
type Picked = PickedDate | null | undefined;

interface Place {
  /** The neighbours between which the task was dropped in a day of the planner; without them its date decides. */
  previousTaskId?: string | null | undefined;
  nextTaskId?: string | null | undefined;
  entityManager: EntityStore;
}

export type StartAtChange = Place & { startAt: Picked };
export type DueAtChange = Place & { dueAt: Picked };

const kinds = {
  startAt: { other: 'dueAt', follow: endForStart, action: 'Edit Start Date' },
  dueAt: { other: 'startAt', follow: startForEnd, action: 'Edit Due Date' },
} as const;

/** The picked date as it is stored; null when none was picked. */
export function storedDate(picked: Picked): UserDate | null {
  if (!picked?.date) return null;
  const { date, hasTime } = createUserDateFromLocalDate({ date: picked.date, hasTime: picked.hasTime === true });
  return { date, hasTime };
}

/** The change that gives the task a start date, or takes it away. A due date never stays before the start. */
export const generateUpdateStartAtPatches = (
  task: Task,
  { startAt, maybeUpdateDueAt = true, ...place }: StartAtChange & { maybeUpdateDueAt?: boolean },
): Patch[] => [
  ...datePatches(task, 'startAt', storedDate(startAt), place),
  ...(maybeUpdateDueAt ? followingPatches(task, 'startAt', storedDate(startAt)) : []),
];

/** The same for the due date, with which the repeat rule comes and goes. */
export const generateUpdateDueAtPatches = (
  task: Task,
  { dueAt, maybeUpdateStartAt = true, ...place }: DueAtChange & { maybeUpdateStartAt?: boolean },
): Patch[] => [
  ...datePatches(task, 'dueAt', storedDate(dueAt), place),
  ...repeatPatches(task, storedDate(dueAt), dueAt?.repeats),
  ...(maybeUpdateStartAt ? followingPatches(task, 'dueAt', storedDate(dueAt)) : []),
];

/** The date itself and the task's place in the signed-in user's planner. */
function datePatches(task: Task, attribute: DateAttribute, date: UserDate | null, place: Place): Patch[] {
  const patches = new PatchBuilder();
  if (!isSameUserDate(task.get(attribute), date)) {
    if (date) sendWebEvent('Task', kinds[attribute].action);
    patches.update(attribute, date);
  }
  const { user } = place.entityManager;
  if (date && user) {
    const list = { userId: user.id, taskAttribute: attribute, entityManager: place.entityManager };
    const isDropped = Boolean(place.previousTaskId || place.nextTaskId);
    const position = isDropped
      ? calculateTaskScheduleListPosition({ ...place, ...list, ignoreTaskId: task.id })
      : new ScheduleOrder(list).place(task.id, date);
    patches.updateByKey('schedule', user.id, scheduleFields[attribute], position);
  }
  return patches.getPatches();
}

/** What the task's other date does when this one is set. */
function followingPatches(task: Task, attribute: DateAttribute, date: UserDate | null): Patch[] {
  const { other, follow } = kinds[attribute];
  const held = task.get(other);
  if (!date || !held) return [];
  const followed = follow(date, held, localTimeZone());
  return isSameUserDate(followed, held) ? [] : new PatchBuilder().update(other, followed).getPatches();
}

function repeatPatches(task: Task, dueAt: UserDate | null, repeats: Repeats): Patch[] {
  const rule = dueAt && repeats ? { ...repeats, start: dueAt } : null;
  return isEqual(rule, task.get('repeats')) ? [] : new PatchBuilder().update('repeats', rule).getPatches();
}

export function updateStartAt(task: Task, change: StartAtChange): void {
  const { startAt, entityManager } = change;
  const patches = generateUpdateStartAtPatches(task, { ...change, maybeUpdateDueAt: !task.isMilestone() });
  // A milestone has one date, whichever the planner goes by.
  if (task.isMilestone())
    patches.push(...generateUpdateDueAtPatches(task, { dueAt: startAt, maybeUpdateStartAt: false, entityManager }));
  applyDates(task, patches, 'start date updated', entityManager);
}

export function updateDueAt(task: Task, change: DueAtChange): void {
  // The start that a milestone has kept would take the place of its date.
  if (task.isMilestone() && !change.dueAt?.date) return updateStartAndDueAt(task, { ...change, startAt: null });
  applyDates(task, generateUpdateDueAtPatches(task, change), 'due date updated', change.entityManager);
}

/** Sets both dates at once, as when a whole bar of the Gantt chart is dragged. */
export function updateStartAndDueAt(task: Task, { startAt, dueAt, ...place }: StartAtChange & DueAtChange): void {
  const start = storedDate(startAt);
  const pickedDue = storedDate(dueAt);
  const due = start && pickedDue ? endForStart(start, pickedDue, localTimeZone()) : pickedDue;
  const patches = [
    ...datePatches(task, 'dueAt', due, place),
    ...repeatPatches(task, due, dueAt?.repeats),
    ...datePatches(task, 'startAt', start, place),
  ];
  applyDates(task, patches, 'start and due date updated', place.entityManager);
}

function applyDates(task: Task, patches: readonly Patch[], event: string, entityManager: EntityStore): void {
  if (patches.length && updateWithReminders({ task, patches, entityManager })) track(event);
}
