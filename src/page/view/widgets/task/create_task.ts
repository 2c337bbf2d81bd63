/*
 * Turns the attributes that a form has gathered into a stored task with its creator, followers and
 * list positions. createTask first lets boardPlaces and plannerPlaces fill in missing positions,
 * then adds the entity, and only then creates reminders and updates contacts, since both work from
 * the finished task. Tracking comes last.
 */
import { scheduleFields } from '../../../../shared/derive/list_position';
import type { TaskFields } from '../../../../shared/protocol/fields/task';
import { serverNow } from '../../../base/server_time/server_time';
import { increment, track } from '../../../base/tracking/tracking';
import { sendWebEvent } from '../../../base/tracking/web_analytics';
import type { EntityStore } from '../../../collection/entities';
import { remindOfFirstDates } from '../../../model/date_reminder/batch';
import {
  calculateNextTaskProjectListPosition,
  calculateNextTaskZoneListPosition,
  orLast,
  ScheduleOrder,
} from '../../../model/list_positions/list_positions';
import type { Task } from '../../../model/task';

export type TaskAttributes = Partial<TaskFields>;

/** Adds a task of the signed-in user. In each list for which it brings no place it goes to the end. */
export function createTask(entityManager: EntityStore, given: TaskAttributes): Task {
  const { user } = entityManager;
  if (!user) throw new Error('Only somebody who is signed in can create a task');
  // The entry is spread last, so an addedAt that it brings wins over the present time.
  const assigned = (given.assigned ?? []).map((entry) => ({ addedAt: serverNow(), ...entry }));
  // The order matters: the computed places are spread after the given attributes and replace them.
  const attributes: TaskAttributes = {
    ...given,
    ...boardPlaces(entityManager, given),
    ...plannerPlaces(entityManager, given),
    assigned,
    followers: assigned.map(({ userId }) => ({ userId })),
    createdBy: user.id,
  };
  const task = entityManager.addEntity({ entityType: 'TASK', attributes });
  remindOfFirstDates(task, entityManager);
  const board = task.getProject(given.projectId, entityManager);
  user.updateLocalContactLastInteractedValues(entityManager, task.getAssignedUserIds());
  if (board?.isTypeTemplate()) sendWebEvent('Templates', 'Task - Create');
  else sendWebEvent('Task', 'Create');
  track('task create');
  increment('#tasks created');
  return task;
}

function boardPlaces(entityManager: EntityStore, given: TaskAttributes): TaskAttributes {
  const { projectId } = given;
  // Positions mean nothing without a board, so even given ones become null.
  if (!projectId) return { projectListPosition: null, urgencyListPosition: null };
  const end = (taskAttribute: 'groupId' | 'urgency'): number =>
    orLast(calculateNextTaskProjectListPosition({ projectId, taskAttribute, entityManager }));
  return {
    projectListPosition: given.projectListPosition ?? end('groupId'),
    urgencyListPosition: given.urgencyListPosition ?? end('urgency'),
  };
}

function plannerPlaces(entityManager: EntityStore, given: TaskAttributes): TaskAttributes {
  // A copy, so that the caller's object stays as it was; the schedule below is copied for the same
  // reason.
  const zones = { ...given.zones };
  for (const [userId, { zone, listPosition }] of Object.entries(zones)) {
    zones[userId] = {
      zone,
      listPosition: listPosition ?? calculateNextTaskZoneListPosition({ zone, userId, entityManager }),
    };
  }
  const schedule = { ...given.schedule };
  for (const { userId } of given.assigned ?? []) {
    for (const taskAttribute of ['startAt', 'dueAt'] as const) {
      const date = given[taskAttribute];
      const field = scheduleFields[taskAttribute];
      // A position of 0 counts as given, because the test is for a number and not for truth. An
      // assignee gets a place only for a date that the task has.
      if (!date || typeof schedule[userId]?.[field] === 'number') continue;
      const position = new ScheduleOrder({ userId, taskAttribute, entityManager }).place(undefined, date);
      schedule[userId] = { ...schedule[userId], [field]: position };
    }
  }
  return { zones, schedule };
}
