import { isEqual } from '../../../shared/json';
import { updatePatch } from '../../../shared/derive/change';
import { remindersAfterTaskChange } from '../../../shared/derive/date_reminder';
import { type DependencyNet, shiftedDependants, shiftPatches } from '../../../shared/derive/dependant_dates';
import { missingPlaces } from '../../../shared/derive/list_position';
import { membersOnly, patchesAfterAssignment } from '../../../shared/derive/task_people';
import { nextTaskOf, remindersOfCopy } from '../../../shared/derive/task_repeat';
import {
  achievementPatches,
  completersOf,
  frogCompletion,
  isDone,
  patchesAfterStatusChange,
} from '../../../shared/derive/task_status';
import { knownTagPatches, taskExchangePatches } from '../../../shared/derive/user';
import { missingIn } from '../../../shared/missing_in';
import type { TaskFeedItemType } from '../../../shared/protocol/fields/task_feed_item';
import type { Patch } from '../../../shared/protocol/patch';
import { type Entity, held } from '../entity';
import { taskHappenings, writeFeed } from '../feed';
import { entityXml, otherXml } from '../markup';
import { introduceNamed } from '../named';
import { actorXml, amongReaders, notify, notifyOfTask } from '../notify';
import { notifyMentionedInTask } from '../notify_comments';
import { timeZoneOf } from '../people';
import { isMember, memberIds, readersOf } from '../sight';
import type { Work } from '../work';
import { followCategory } from './contents';
import { judgeRemindersOf } from './reminder';
import { boardPlacesBehind, schedulePlacesBehind } from './task_places';

type Task = Entity<'TASK'>;

/** Puts the task into the lists in which it has no place yet. */
export const taskPlacePatches = (work: Work, task: Task): Patch[] =>
  missingPlaces(task, {
    onBoard: (value) => work.storage.countEntities({ name: 'TASK.projectId', value }),
    assignedTo: (value) => work.storage.countEntities({ name: 'TASK.assigned', value }),
  });

const dateFields = ['startAt', 'dueAt', 'importantDates', 'milestone'] as const;

export function afterTask(work: Work, before: Task | undefined, after: Task): void {
  if (after.deleted) return;
  introduceNamed(work, before, after);
  tellStory(work, before, after);
  const id = after._id;
  // First of all: what is completed counts for those who are assigned to it.
  keepMembersOnly(work, id);
  if (before && before.status !== after.status) afterStatus(work, before, work.require('TASK', id));
  followCategory(work, id, before);
  if (before && before.projectId !== after.projectId) takeDependencies(work, id);
  const task = work.require('TASK', id);
  const wasAway = (state: Task): boolean =>
    state.deleted || state.status === 'ARCHIVED' || state.projectId !== after.projectId;
  if (before && wasAway(before) && after.status !== 'ARCHIVED') showCompanions(work, task);
  const patches = [...patchesAfterAssignment(before ?? { assigned: [] }, task), ...taskPlacePatches(work, task)];
  if (patches.length) work.update('TASK', id, patches, { isWhole: true });
  const hasNewDates = !!before && dateFields.some((field) => !isEqual(before[field], after[field]));
  if (hasNewDates) {
    const reminders = work.linked('DATE_REMINDER.entityId', id);
    const settingsOf = (userId: string): Entity<'USER'>['settings'] => work.find('USER', userId)?.settings ?? {};
    work.apply(remindersAfterTaskChange(before, after, reminders, settingsOf), { isWhole: true });
    judgeRemindersOf(work, id);
    // Important dates push nobody.
    if (!isEqual(before.startAt, after.startAt) || !isEqual(before.dueAt, after.dueAt)) shiftDependants(work, id);
  }
  const actor = work.find('USER', work.actor.userId);
  const tags = missingIn(before?.tags, after.tags);
  if (actor && tags.length) {
    work.apply([{ type: 'USER', id: actor._id, patches: knownTagPatches(actor, tags) }], { isWhole: true });
  }
  noteExchange(work, task);
}

/** Who has loaded everything anew while a task was away holds neither its reminders nor the dependencies that wait for it. */
function showCompanions(work: Work, task: Task): void {
  const readers = readersOf(work, held('TASK', task));
  for (const one of work.remindersOf(task._id)) {
    const { userId } = one.entity;
    if (readers.includes(userId)) work.show(one, [userId]);
  }
  for (const dependency of work.linked('DEPENDENCY.task', task._id)) {
    const one = held('DEPENDENCY', dependency);
    if (dependency.projectId === task.projectId) work.show(one, readersOf(work, one));
  }
}

/** Writes the change into the task's history, and tells the people whom it concerns. */
function tellStory(work: Work, before: Task | undefined, after: Task): void {
  const items = writeFeed(work, after._id, after.projectId, taskHappenings(work, before, after));
  const readers = readersOf(work, held('TASK', after));
  const ofType = (type: TaskFeedItemType): Entity<'TASK_FEED_ITEM'>[] => items.filter((item) => item.type === type);
  const old = new Set(before?.assigned.map(({ userId }) => userId));
  const assigned = after.assigned.map(({ userId }) => userId).filter((id) => !old.has(id) && readers.includes(id));
  notifyOfTask(work, after, assigned, before ? ofType('UPDATE_ASSIGNED_ADD') : items);
  const mentioned = notifyMentionedInTask(work, before ?? { comments: [] }, after, items, readers);
  const told = new Set([...assigned, ...mentioned]);
  const following = after.followers.map(({ userId }) => userId).filter((id) => readers.includes(id) && !told.has(id));
  const completions = after.status === 'COMPLETED' ? ofType('UPDATE_STATUS') : [];
  notifyOfTask(work, after, following, [...ofType('UPDATE_COMMENTS_ADD'), ...completions]);
  if (before) notifyOfCongrats(work, before, after);
}

function notifyOfCongrats(work: Work, before: Task, after: Task): void {
  const { _id: taskId, name: taskName, congrats } = after;
  if (after.status !== 'COMPLETED' || congrats.length <= before.congrats.length) return;
  const users = congrats.flatMap(({ userId }) => work.find('USER', userId) ?? []);
  const data = {
    taskId,
    taskName,
    congratsUserIds: users.map(({ _id }) => _id),
    congratsUserNames: users.map(({ fullname }) => fullname),
  };
  // Names all so far: it takes the place of the one that is still there.
  const about = held('TASK', after);
  const fresh = amongReaders(work, completersOf(after), about).filter((userId) => {
    const [open] = work.linked('NOTIFICATION.openCongrats', `${userId}/${taskId}`);
    const patches = [updatePatch('timestamp', work.actor.now), updatePatch('data', data)];
    if (open) work.update('NOTIFICATION', open._id, patches, { isWhole: true });
    return !open;
  });
  notify(work, fresh, about, {
    type: 'CONGRATS',
    data,
    text: `${actorXml(work)} congratulated you on completing ${entityXml('TASK', taskId, taskName)}.`,
  });
}

function afterStatus(work: Work, before: Task, after: Task): void {
  const { actor, environment } = work;
  const id = after._id;
  const patches = patchesAfterStatusChange(before.status, after.status, actor);
  const user = work.find('USER', actor.userId);
  if (after.status === 'COMPLETED') countCompletion(work, after);
  if (isDone(after, user?.settings.autoArchiveTasks === true)) {
    const readers = readersOf(work, held('TASK', after));
    const frogs = work
      .linked('FROG.taskId', id)
      .filter(({ completedAt, createdBy = '' }) => !completedAt && readers.includes(createdBy));
    work.apply(frogs.map((frog) => ({ type: 'FROG', id: frog._id, patches: frogCompletion(actor) })));
    const { now } = actor;
    const next = nextTaskOf(after, { now, timeZone: timeZoneOf(work), newId: () => environment.newId() });
    if (next) {
      const [places] = boardPlacesBehind(work, after);
      work.create('TASK', { ...next, ...places, schedule: schedulePlacesBehind(work, after) });
      const reminders = work.linked('DATE_REMINDER.entityId', id);
      for (const reminder of remindersOfCopy(reminders, after, next)) work.create('DATE_REMINDER', reminder);
      patches.push(updatePatch('repeats', null));
    }
  }
  work.update('TASK', id, patches, { isWhole: true });
}

/** It counts for whoever completed the task, and for those assigned to it; for them not again when it is ticked once more. */
function countCompletion(work: Work, { _id: taskId, assigned }: Task): void {
  const { userId: completedBy } = work.actor;
  for (const id of new Set([completedBy, ...assigned.map(({ userId }) => userId)])) {
    const user = work.find('USER', id);
    if (!user || (id !== completedBy && user.completedTasksAchievementCurrentChangeTaskId === taskId)) continue;
    const patches = achievementPatches(user, taskId, completedBy);
    work.apply([{ type: 'USER', id, patches }], { isWhole: true });
  }
}

/** Nobody is assigned to a task on a board without being its member. */
function keepMembersOnly(work: Work, id: string): void {
  const task = work.require('TASK', id);
  const board = work.find('PROJECT', task.projectId);
  if (!board || [...task.assigned, ...task.followers].every(({ userId }) => isMember(board, userId))) return;
  work.update('TASK', id, membersOnly(task, memberIds(board)), { isWhole: true });
}

/** A dependency stands on the board of its tasks. While they are on two boards, or on none, it waits where it is. */
function takeDependencies(work: Work, id: string): void {
  const { projectId } = work.require('TASK', id);
  if (!projectId) return;
  const isHere = (taskId: string): boolean => work.find('TASK', taskId)?.projectId === projectId;
  const links = work
    .linked('DEPENDENCY.task', id)
    .filter(({ predecessorTaskId, successorTaskId }) => isHere(predecessorTaskId) && isHere(successorTaskId));
  const patches = [updatePatch('projectId', projectId)];
  work.apply(
    links.map((link) => ({ type: 'DEPENDENCY', id: link._id, patches })),
    { isWhole: true },
  );
}

/** Moves the tasks that have to make way, where the board wants it. */
function shiftDependants(work: Work, taskId: string): void {
  const board = work.find('PROJECT', work.find('TASK', taskId)?.projectId);
  if (!board?.autoUpdateDependantTaskDates) return;
  const net: DependencyNet = {
    datesOf: (id) => work.find('TASK', id),
    successorsOf: (id) => links(id).flatMap((link) => (link.predecessorTaskId === id ? link.successorTaskId : [])),
    predecessorsOf: (id) => links(id).flatMap((link) => (link.successorTaskId === id ? link.predecessorTaskId : [])),
  };
  const links = (id: string): Entity<'DEPENDENCY'>[] => work.linked('DEPENDENCY.task', id);
  const shifts = shiftedDependants(taskId, net, timeZoneOf(work));
  const byAssignee = new Map<string, { taskFeedItemId: string }[]>();
  for (const shift of shifts) {
    const before = work.require('TASK', shift.taskId);
    const patches = shiftPatches(before, shift);
    if (patches.length === 0) continue;
    const after = work.update('TASK', shift.taskId, patches, { isWhole: true });
    judgeRemindersOf(work, shift.taskId);
    const items = writeFeed(work, after._id, board._id, taskHappenings(work, before, after));
    for (const { userId } of after.assigned) {
      const told = byAssignee.get(userId) ?? [];
      told.push(...items.map(({ _id }) => ({ taskFeedItemId: _id })));
      byAssignee.set(userId, told);
    }
  }
  // The task that began it is not named: not every assignee sees it.
  const text = `${actorXml(work)} moved dates that your tasks on ${entityXml('PROJECT', board._id, board.name)} depend on.`;
  notify(work, byAssignee.keys(), held('PROJECT', board), (userId) => ({
    type: 'DEPENDANT_TASKS',
    data: { projectId: board._id, taskFeedItems: byAssignee.get(userId) ?? [] },
    text,
  }));
}

export function afterDependency(
  work: Work,
  before: Entity<'DEPENDENCY'> | undefined,
  after: Entity<'DEPENDENCY'>,
): void {
  if (before) return;
  shiftDependants(work, after.predecessorTaskId);
  const predecessor = work.find('TASK', after.predecessorTaskId);
  if (!predecessor) return;
  const text = `Depends on ${otherXml('TASK', predecessor._id)}.`;
  const data = { value: after._id };
  writeFeed(work, after.successorTaskId, after.projectId, [{ type: 'DEPENDENCY_CREATE', text, data }]);
}

/** Both sides of a task that one person gave to another find it marked as changed, as long as they see it. */
function noteExchange(work: Work, task: Task): void {
  const { assigned } = task;
  const exchanged = assigned.filter(({ userId, byUserId }) => byUserId && userId !== byUserId);
  const people = exchanged.flatMap(({ userId, byUserId }) => [userId, byUserId]);
  for (const id of amongReaders(work, people, held('TASK', task))) {
    const user = work.find('USER', id);
    if (user) {
      work.apply([{ type: 'USER', id, patches: taskExchangePatches(user, assigned, work.actor) }], { isWhole: true });
    }
  }
}
