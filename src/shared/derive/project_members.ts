import type { ProjectFields } from '../protocol/fields/project';
import type { EntityRecord } from '../protocol/kinds';
import { PatchBuilder } from '../protocol/patch_builder';
import type { DerivedChange } from './change';

type Members = Readonly<Pick<ProjectFields, 'members'>>;

/**
 * Who leaves a task board leaves its tasks. Who from now on sees only the tasks assigned to them no longer follows the others.
 * The tasks are asked for only when somebody is concerned.
 */
export function tasksAfterMembersChange(
  before: Members,
  after: Members,
  tasksOfBoard: () => Iterable<Readonly<EntityRecord<'TASK'>>>,
): DerivedChange<'TASK'>[] {
  const groups = new Map(after.members.map(({ userId, permissionGroup }) => [userId, permissionGroup]));
  const left = new Set<string>();
  const limited = new Set<string>();
  for (const { userId, permissionGroup } of before.members) {
    if (!groups.has(userId)) left.add(userId);
    else if (groups.get(userId) === 'ASSIGNED_TASKS' && permissionGroup !== 'ASSIGNED_TASKS') limited.add(userId);
  }
  if (!left.size && !limited.size) return [];
  const changes: DerivedChange<'TASK'>[] = [];
  for (const { _id: id, followers, assigned } of tasksOfBoard()) {
    const builder = new PatchBuilder();
    const assignees = new Set(assigned.map(({ userId }) => userId));
    for (const { userId } of followers) {
      const isGone = left.has(userId) || (limited.has(userId) && !assignees.has(userId));
      if (isGone) builder.removeByObject('followers', { userId });
    }
    for (const userId of assignees) if (left.has(userId)) builder.removeByObject('assigned', { userId });
    if (builder.getPatches().length) changes.push({ type: 'TASK', id, patches: builder.getPatches() });
  }
  return changes;
}
