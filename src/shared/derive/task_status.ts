import type { Status, TaskFields } from '../protocol/fields/task';
import type { Patch } from '../protocol/patch';
import type { Acting } from './acting';
import { updatePatch } from './change';

type Progress = Readonly<Pick<TaskFields, 'status' | 'percentComplete'>>;

/** The change by which a task takes a status: its progress follows at both ends. */
export function statusPatches({ percentComplete }: Progress, status: Status): Patch[] {
  const patches = [updatePatch('status', status)];
  if (status === 'COMPLETED' && percentComplete !== 100) patches.unshift(updatePatch('percentComplete', 100));
  if (status === 'NOT_STARTED' && percentComplete !== 0) patches.unshift(updatePatch('percentComplete', 0));
  return patches;
}

/** The status that a task gets with its progress; none when it keeps its own. */
export function statusOfProgress(
  { status }: Progress,
  percentComplete: number,
  isArchivedWhenDone: boolean,
): Status | undefined {
  if (percentComplete === 100) {
    if (status === 'COMPLETED') return undefined;
    return isArchivedWhenDone ? 'ARCHIVED' : 'COMPLETED';
  }
  const next = percentComplete === 0 ? 'NOT_STARTED' : 'IN_PROGRESS';
  return status === next ? undefined : next;
}

/**
 * Whether the work is done. Whoever has completed tasks archived at once never completes one; everybody else also archives what
 * they have given up.
 */
export const isDone = ({ status, percentComplete }: Progress, isArchivedWhenDone: boolean): boolean =>
  status === 'COMPLETED' || (status === 'ARCHIVED' && (isArchivedWhenDone || percentComplete === 100));

/** The status of a task that is open again. One that was archived with its work still to do goes on where it stood. */
export const statusWhenReopened = (task: Progress, isArchivedWhenDone: boolean): Status =>
  task.status === 'ARCHIVED' && task.percentComplete > 0 && !isDone(task, isArchivedWhenDone)
    ? 'IN_PROGRESS'
    : 'NOT_STARTED';

/** Who completed or archived the task and when. A completed task no longer repeats: the next one does. */
export function statusStamps(status: Status, { userId, now }: Acting): Patch[] {
  const isArchived = status === 'ARCHIVED';
  const isCompleted = status === 'COMPLETED';
  const patches = [
    updatePatch('archivedAt', isArchived ? now : null),
    updatePatch('archivedBy', isArchived ? userId : null),
  ];
  if (isCompleted) patches.push(updatePatch('repeats', null));
  if (!isArchived) {
    patches.push(updatePatch('completedAt', isCompleted ? now : null));
    patches.push(updatePatch('completedBy', isCompleted ? userId : null));
  }
  return patches;
}

/** Congratulations end with the completion that they were for. */
export const congratsReset = (): Patch[] => [updatePatch('congrats', []), updatePatch('congratsSeen', {})];

/** All that follows on the task itself from a new status. */
export const patchesAfterStatusChange = (from: Status, to: Status, acting: Acting): Patch[] =>
  from === to ? [] : [...(from === 'COMPLETED' ? congratsReset() : []), ...statusStamps(to, acting)];

/** Who is congratulated on a completed task: whoever completed it. Of old ones only the assignees are known. */
export const completersOf = ({
  completedBy,
  assigned,
}: Readonly<Pick<TaskFields, 'completedBy' | 'assigned'>>): string[] =>
  completedBy ? [completedBy] : assigned.map(({ userId }) => userId);

/** Counts a completed task for a user who completed it, or who shared it with somebody who did. */
export const achievementPatches = (
  user: Readonly<{ completedTasksAchievementCurrentCount?: number | null }>,
  taskId: string,
  completedBy: string,
): Patch[] => [
  updatePatch('completedTasksAchievementCurrentCount', (user.completedTasksAchievementCurrentCount ?? 0) + 1),
  updatePatch('completedTasksAchievementCurrentChangeUserId', completedBy),
  updatePatch('completedTasksAchievementCurrentChangeTaskId', taskId),
];

/** An open frog on the task is completed with it. */
export const frogCompletion = ({ userId, now }: Acting): Patch[] => [
  updatePatch('completedAt', now),
  updatePatch('completedBy', userId),
];
