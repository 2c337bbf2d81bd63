import type { Status } from '../protocol/fields/task';
import type { Patch } from '../protocol/patch';
import type { Acting } from './acting';
import { updatePatch } from './change';
import { patchesAfterStatusChange } from './task_status';

/** Who archived a board or category and when; both go when it is restored. */
export const archiveStamps = (isArchived: boolean, { userId, now }: Acting): Patch[] => [
  updatePatch('archivedBy', isArchived ? userId : null),
  updatePatch('archivedAt', isArchived ? now : null),
];

/**
 * What becomes of a task in an archived category: it is in the archive too. One that was just brought back, from there or after
 * its deletion, stands without a category.
 */
export function patchesInArchivedCategory(
  before: { status: Status; deleted: boolean } | undefined,
  status: Status,
  acting: Acting,
): Patch[] {
  if (status === 'ARCHIVED') return [];
  if (before?.deleted || before?.status === 'ARCHIVED') return [updatePatch('groupId', null)];
  return [updatePatch('status', 'ARCHIVED'), ...patchesAfterStatusChange(status, 'ARCHIVED', acting)];
}
