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

type Owned = Readonly<Pick<TaskFields, 'createdBy' | 'assigned' | 'keepers'>>;

const giversOf = ({ createdBy, assigned }: Owned): string[] =>
  [createdBy, ...assigned.map(({ byUserId }) => byUserId)].flatMap((id) => id || []);

/** Who sees a task that is on no board: its maker, and everybody who was given it or has given it to somebody. */
export function peopleOfTask(task: Owned): string[] {
  const { assigned, keepers = {} } = task;
  const givers = giversOf(task).filter((id) => keepers[id] !== false);
  const takers = Object.keys(keepers).filter((id) => keepers[id]);
  return [...new Set([...givers, ...assigned.map(({ userId }) => userId), ...takers])];
}

/** Leaving its board for none shows a task to nobody who didn't see it there, and takes it from nobody who does that. */
export function keepersOf(task: Owned, seenBy: readonly string[], userId: string): Record<string, boolean> {
  const left = giversOf(task).filter((id) => !seenBy.includes(id));
  return { ...Object.fromEntries(left.map((id) => [id, false])), [userId]: true };
}
