import type { Patch } from '../protocol/patch';
import type { Acting } from './acting';
import { updatePatch } from './change';

/** Who archived a board or category and when; both go when it is restored. */
export const archiveStamps = (isArchived: boolean, { userId, now }: Acting): Patch[] => [
  updatePatch('archivedBy', isArchived ? userId : null),
  updatePatch('archivedAt', isArchived ? now : null),
];
