import type { Assignment, Follower, TaskFields } from '../protocol/fields/task';
import type { Patch } from '../protocol/patch';
import { PatchBuilder } from '../protocol/patch_builder';
import { updatePatch } from './change';

type People = Readonly<Pick<TaskFields, 'assigned' | 'followers'>>;

/** Makes the users followers of the task, where they aren't yet. */
export function followerPatches({ followers }: Pick<People, 'followers'>, userIds: readonly string[]): Patch[] {
  const following = new Set(followers.map(({ userId }) => userId));
  const builder = new PatchBuilder();
  for (const userId of new Set(userIds)) {
    if (!following.has(userId)) builder.add('followers', { userId }, { userId });
  }
  return builder.getPatches();
}

/** The users that a change has assigned follow the task from then on. */
export function patchesAfterAssignment(before: Pick<People, 'assigned'>, after: People): Patch[] {
  const held = new Set(before.assigned.map(({ userId }) => userId));
  return followerPatches(
    after,
    after.assigned.map(({ userId }) => userId).filter((userId) => !held.has(userId)),
  );
}

/** On another board only its members stay assigned to the task and follow it. */
export function membersOnly({ assigned, followers }: People, memberIds: Iterable<string>): Patch[] {
  const members = new Set(memberIds);
  const isMember = ({ userId }: Assignment | Follower): boolean => members.has(userId);
  return [updatePatch('assigned', assigned.filter(isMember)), updatePatch('followers', followers.filter(isMember))];
}

/** Who sees a task that is on no board: its maker, and everybody who was given it or has given it to somebody. */
export function peopleOfTask({ createdBy, assigned }: Readonly<Pick<TaskFields, 'createdBy' | 'assigned'>>): string[] {
  const people = [createdBy, ...assigned.flatMap(({ userId, byUserId }) => [userId, byUserId])];
  return [...new Set(people.flatMap((id) => id ?? []))];
}
