import type { GroupFields } from '../protocol/fields/group';
import type { Patch } from '../protocol/patch';
import { updatePatch } from './change';

/** What a category hands down to the categories directly below it; each of them hands it on when it changes. */
export const handedDownStyle = ({ style }: Pick<GroupFields, 'style'>): Patch[] => [updatePatch('style', style)];

export const handedDownArchive = (
  group: Readonly<Pick<GroupFields, 'archived' | 'archivedAt' | 'archivedBy'>>,
): Patch[] =>
  (['archived', 'archivedAt', 'archivedBy'] as const).map((attribute) => updatePatch(attribute, group[attribute]));
