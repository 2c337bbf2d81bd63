import { minuteMs } from '../days';
import type { LinkedEntity } from '../protocol/fields/entries';
import type { AnyFields, EntityRecord } from '../protocol/kinds';
import type { Patch } from '../protocol/patch';
import type { Acting } from './acting';
import { type DerivedChange, updatePatch } from './change';
import { LIST_POSITION_INCREMENT } from './list_position';

interface Updated {
  readonly lastUpdatedBy?: string | null;
  readonly lastUpdatedAt?: string | null;
}

/** In these, people note something for themselves, or show what they look at: whoever only reads writes them, too. */
const readersFields: ReadonlySet<string> = new Set<keyof AnyFields>([
  'presentation',
  'userIdEditing',
  'userIdEditingRichNotes',
  'followers',
  'congratsSeen',
  'zones',
  'schedule',
]);

/** Whether there is more in it than that: only then has the board changed. */
export const changesBoard = (patches: readonly Patch[]): boolean =>
  patches.some(({ path }) => !readersFields.has(path.split('/')[1] ?? ''));

/** Who changed something in a board or folder last, and when: of one person it is noted once a minute at most. */
export function lastUpdatedStamps({ lastUpdatedBy, lastUpdatedAt }: Updated, { userId, now }: Acting): Patch[] {
  const isFresh = lastUpdatedAt && Date.parse(now) - Date.parse(lastUpdatedAt) < minuteMs;
  if (isFresh && lastUpdatedBy === userId) return [];
  return [updatePatch('lastUpdatedBy', userId), updatePatch('lastUpdatedAt', now)];
}

/** An archived map is no longer shown to the public; bringing it back does not publish it again. */
export const visibilityAfterArchive = (isArchived: boolean): Patch[] =>
  isArchived ? [updatePatch('visibility', 'PRIVATE')] : [];

/** The task board that holds the tasks of a map's branches is archived, brought back and renamed with the map. */
export function linkedProjectChange(
  paper: Readonly<EntityRecord<'PAPER'>>,
  changed: 'archived' | 'name',
  projectId: string,
): DerivedChange<'PROJECT'> {
  const patches =
    changed === 'name'
      ? [updatePatch('name', paper.name)]
      : (['archived', 'archivedAt', 'archivedBy'] as const).map((field) => updatePatch(field, paper[field]));
  return { type: 'PROJECT', id: projectId, patches };
}

/** Puts the tasks of a branch in order when its map begins to show them as a list; a list that has an order keeps it. */
export function taskPositionPatches(linkedEntities: readonly LinkedEntity[]): Patch[] {
  if (linkedEntities.some(({ listPosition }) => typeof listPosition === 'number')) return [];
  let next = 0;
  const positioned = linkedEntities.map((entry) => {
    if (entry.entityType !== 'TASK') return entry;
    const listPosition = next;
    next += LIST_POSITION_INCREMENT;
    return { ...entry, listPosition };
  });
  return next === 0 ? [] : [updatePatch('linkedEntities', positioned)];
}
