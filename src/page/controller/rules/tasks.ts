/*
 * Keeps a task consistent when it moves to another project or its assigned people change. Both
 * handlers reduce its people to the members of its board. A change of the assigned people can also
 * take tasks away from the signed-in user, and renews the rights on a task without a project.
 */
import { updatePatch } from '../../../shared/derive/change';
import { recalculatedTaskPermissions } from '../../../shared/derive/permissions';
import { membersOnly, peopleOfTask } from '../../../shared/derive/task_people';
import type { EntityStore } from '../../collection/entities';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { EntityManager } from '../../sync/entity_manager';
import type { RuledRun } from './ruled_run';
import { removeUnassignedTasks } from './assigned_tasks';
import { changeLocally } from './local_change';

const boardOf = (task: Task, entityManager: EntityStore): Project | undefined =>
  entityManager.getCollection('PROJECT').get(task.get('projectId'));

/** On a board only its members are assigned to a task and follow it. */
function keepMembersOnly(task: Task, entityManager: EntityStore): void {
  // Without a board at hand there is no list of members to compare with, so the people of the task
  // stay as they are.
  const board = boardOf(task, entityManager);
  if (board) changeLocally(entityManager, task, membersOnly(task.attributes, board.getSortedMemberUserIds()));
}

export const onChangeTaskProjectId = (task: Task, { entityManager }: RuledRun): void =>
  keepMembersOnly(task, entityManager);

/** Somebody who was replaced counts as removed, and the other as added. */
export function onChangeTaskAssigned(task: Task, { entityManager }: RuledRun): void {
  const { user } = entityManager;
  if (!user) return;
  // Compares user ids, not entries. With a and b before, and b and c after, a run of user a takes
  // the removal path, and a run of b or c does not.
  const [before, after] = [task.previous('assigned'), task.get('assigned')].map(
    (assigned) => new Set(assigned.map(({ userId }) => userId)),
  );
  if (before?.has(user.id) && !after?.has(user.id)) processUserTaskAssignmentRemoved(task, entityManager);
  keepMembersOnly(task, entityManager);
  maybeRecalculateLocalTaskPermissions(task, entityManager);
}

function processUserTaskAssignmentRemoved(task: Task, entityManager: EntityManager): void {
  const { user } = entityManager;
  if (task.get('projectId')) {
    const board = boardOf(task, entityManager);
    // The whole board is passed on, not just this task. Without a project, the user loses the task
    // only if `peopleOfTask` no longer lists them in another way.
    if (board) removeUnassignedTasks(board, entityManager);
  } else if (user && !peopleOfTask(task.attributes).includes(user.id)) entityManager.removeEntities('TASK', [task.id]);
}

/** The rights on a task of a board are those on the board. */
function maybeRecalculateLocalTaskPermissions(task: Task, entityManager: EntityStore): void {
  const { user } = entityManager;
  const { projectId, permissions, assigned } = task.attributes;
  // A task with a project stops here, as does one without permissions to start from.
  if (!user || projectId || !permissions) return;
  const recalculated = recalculatedTaskPermissions(permissions, assigned, user.id);
  changeLocally(entityManager, task, [updatePatch('permissions', recalculated)]);
}
