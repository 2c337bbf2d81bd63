import {
  type DateShift,
  type DependencyNet,
  shiftedDependants,
  shiftPatches,
} from '../../shared/derive/dependant_dates';
import { scheduleFields } from '../../shared/derive/list_position';
import { isSameUserDate } from '../../shared/derive/task_dates';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { localTimeZone } from '../base/date/today';
import { Events } from '../base/halvoran/events';
import type { EntityStore } from '../collection/entities';
import { ScheduleOrder } from './list_positions/list_positions';
import type { Task } from './task';
import type { DateAttribute } from './task_reader';

/** Whether the other task may come to depend on this one. */
export function canAddTaskAsSuccessor(
  task: Task,
  taskId: string | null | undefined,
  entityManager: EntityStore,
): boolean {
  if (!taskId) return false;
  const dependencies = entityManager.getCollection('DEPENDENCY');
  if (dependencies.filterByPredecessorTaskId(task.id).pluck('successorTaskId').includes(taskId)) return false;
  const link = { predecessorTaskId: task.id, successorTaskId: taskId, projectId: task.get('projectId') };
  return !dependencies.checkCreatingCyclicDependency(link);
}

/**
 * Makes the tasks that depend on this one, and those on which it depends, give way to its dates, where their board asks
 * for it. Every client and the service do so for themselves: nothing is sent, and no further rule runs.
 */
export function updateLocalDependantTasks(task: Task, entityManager: EntityStore): void {
  const project = task.getProject(task.get('projectId'), entityManager);
  if (!project?.shouldAutoUpdateDependantTaskDates() || !(task.hasStartAt() || task.hasDueAt())) return;
  const tasks = entityManager.getCollection('TASK');
  const dependencies = entityManager.getCollection('DEPENDENCY');
  const net: DependencyNet = {
    datesOf: (id) => tasks.get(id)?.attributes,
    successorsOf: (id) =>
      dependencies.filterByPredecessorTaskId(id).models.map(({ attributes }) => attributes.successorTaskId),
    predecessorsOf: (id) =>
      dependencies.filterBySuccessorTaskId(id).models.map(({ attributes }) => attributes.predecessorTaskId),
  };
  const shifts = shiftedDependants(task.id, net, localTimeZone());
  if (!shifts.length) return;
  const placeInSchedule = schedulePlaces(entityManager);
  for (const shift of shifts) {
    const shifted = tasks.get(shift.taskId);
    const patches = shifted ? shiftPatches(shifted.attributes, shift) : [];
    if (!shifted || !patches.length) continue;
    patches.push(...placeInSchedule(shifted, shift));
    entityManager.updateEntity({ entity: shifted, patches, sendToServer: false, silent: true });
  }
  const taskIds = shifts.map(({ taskId }) => taskId);
  Events.trigger('dependantTasksUpdated', taskIds);
}

/** Finds the places of shifted tasks in the signed-in user's planner, reading each of its orders only once. */
function schedulePlaces(entityManager: EntityStore): (task: Task, shift: DateShift) => Patch[] {
  const { user } = entityManager;
  const orders = new Map<DateAttribute, ScheduleOrder>();
  return (task, shift) => {
    const patches = new PatchBuilder();
    for (const taskAttribute of ['startAt', 'dueAt'] as const) {
      const date = shift[taskAttribute];
      if (!user || !date || isSameUserDate(date, task.get(taskAttribute))) continue;
      const order = orders.get(taskAttribute) ?? new ScheduleOrder({ userId: user.id, taskAttribute, entityManager });
      orders.set(taskAttribute, order);
      patches.updateByKey('schedule', user.id, scheduleFields[taskAttribute], order.place(task.id, date));
    }
    return patches.getPatches();
  };
}
