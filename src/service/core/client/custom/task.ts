import { deletion } from '../../../../shared/derive/deletion';
import { inListOrder, listItemOf } from '../../../../shared/derive/list_position';
import { remindersOfCopy, untickedCopy } from '../../../../shared/derive/task_repeat';
import { groupDefaults } from '../../../../shared/protocol/fields/group';
import { taskDefaults, type TaskFields } from '../../../../shared/protocol/fields/task';
import type { ClientMessageData } from '../../../../shared/protocol/message';
import { type Entity, held } from '../../entity';
import { invalid } from '../../refusal';
import { requireContentChange, requireCreation, requireSight } from '../../rights';
import { boardPlacesBehind, schedulePlacesBehind } from '../../rules/task_places';
import { isTemplate } from '../../sight';
import type { Work } from '../../work';

/** What of a task is the work itself, as opposed to what has happened to it. The copy is still to be done, unless told otherwise. */
export function copiedTaskFields(work: Work, task: Entity<'TASK'>, isDone = false): TaskFields {
  const { environment } = work;
  const { status, percentComplete, completedAt, completedBy, subtasks } = task;
  const newId = (): string => environment.newId();
  return {
    ...taskDefaults(),
    name: task.name,
    notes: task.notes,
    richNotes: task.richNotes,
    tags: task.tags,
    ...(isDone && { status, percentComplete, completedAt, completedBy }),
    subtasks: isDone ? subtasks.map((subtask) => ({ ...subtask, _id: newId() })) : untickedCopy(subtasks, newId),
    attachments: task.attachments,
    coverImage: task.coverImage,
    startAt: task.startAt,
    dueAt: task.dueAt,
    repeats: task.repeats,
    importantDates: task.importantDates.map((entry) => ({ ...entry, _id: newId() })),
    importance: task.importance,
    urgency: task.urgency,
    size: task.size,
    milestone: task.milestone,
    position: task.position,
    projectListPosition: task.projectListPosition,
    urgencyListPosition: task.urgencyListPosition,
    createdBy: work.actor.userId,
  };
}

export function duplicateTask(work: Work, data: ClientMessageData['DUPLICATE_TASK']): void {
  const { userId } = work.actor;
  const task = work.require('TASK', data.taskId);
  requireSight(work, held('TASK', task), userId);
  const projectId = data.projectId ?? task.projectId;
  const isSameBoard = projectId === task.projectId;
  // A board without a category means none, also on the task's own board.
  const groupId = data.groupId ?? (data.projectId ? null : task.groupId);
  if (groupId && work.require('GROUP', groupId).projectId !== projectId) throw invalid('groupId');
  const copy = {
    ...copiedTaskFields(work, task),
    // Beside the original, not exactly on it.
    position: isSameBoard && task.position ? { x: task.position.x + 40, y: task.position.y + 40 } : null,
    projectId,
    groupId,
    assigned: task.assigned.map((entry) => ({ ...entry, byUserId: userId, addedAt: work.actor.now })),
  };
  requireCreation(work, held('TASK', { ...task, ...copy }), userId);
  const [places] = isSameBoard
    ? boardPlacesBehind(work, task)
    : [{ projectListPosition: null, urgencyListPosition: null }];
  const created = work.create('TASK', { ...copy, ...places, schedule: schedulePlacesBehind(work, task) });
  const reminders = work.linked('DATE_REMINDER.entityId', task._id).filter((reminder) => reminder.userId === userId);
  for (const reminder of remindersOfCopy(reminders, task, created)) work.create('DATE_REMINDER', reminder);
}

/** The checklist of the task becomes the tasks of a new category in its place. */
export function convertTaskToGroup(work: Work, { taskId }: ClientMessageData['CONVERT_TASK_TO_GROUP']): void {
  const { userId } = work.actor;
  const task = work.require('TASK', taskId);
  if (!task.projectId) throw invalid('task without a board');
  requireSight(work, held('TASK', task), userId);
  requireContentChange(work, held('TASK', task), deletion, userId);
  const { projectId, position } = task;
  const fields = {
    ...groupDefaults(),
    name: task.name,
    projectId,
    position,
    parentId: task.groupId,
    createdBy: userId,
  };
  const parent = work.find('GROUP', task.groupId);
  const group = { ...fields, style: parent?.style ?? fields.style };
  requireCreation(work, held('GROUP', { ...task, ...group }), userId);
  const { _id: groupId } = work.create('GROUP', group);
  const subtasks = inListOrder(task.subtasks, listItemOf);
  const places = boardPlacesBehind(work, task, subtasks.length);
  // The tasks of a template stay open.
  const isForTemplate = isTemplate(work.require('PROJECT', projectId));
  for (const [index, { name, status }] of subtasks.entries()) {
    work.create('TASK', {
      ...taskDefaults(),
      name,
      projectId,
      groupId,
      ...places[index],
      createdBy: userId,
      ...(status === 'COMPLETED' &&
        !isForTemplate && {
          status,
          percentComplete: 100,
          completedAt: work.actor.now,
          completedBy: userId,
        }),
    });
  }
  work.update('TASK', taskId, deletion);
}
