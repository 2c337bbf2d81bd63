import { withFrom } from '../../shared/derive/change';
import { isRecord } from '../../shared/json';
import { type AnyFields, isPlace } from '../../shared/protocol/kinds';
import { type Attributes, matches, type Patch, patchedAttributes } from '../../shared/protocol/patch';

/** Rights, marks of who does what, and what each person folds away: no undo may bring these back. */
const ignoredAttributes: ReadonlySet<string> = new Set<keyof AnyFields | 'updatedBy'>([
  'archived',
  'archivedAt',
  'archivedBy',
  'collapsedUserIds',
  'defaultPermissionGroupAddMembers',
  'defaultPermissionGroupDeleteEntities',
  'deletedAt',
  'deletedBy',
  'lastUpdatedAt',
  'lastUpdatedBy',
  'localUndoRedo',
  'members',
  'permissions',
  'presentation',
  'previewImageUrl',
  'publicPasswordSet',
  'publicPermissions',
  'thumbnailUrl',
  'updatedBy',
  'userIdEditing',
  'userIdEditingRichNotes',
  'version',
  'visibility',
]);

/** Without these an element is nowhere: a new one that gets its first place keeps it. */
const neverEmptied: ReadonlySet<string> = new Set<keyof AnyFields>([
  'paperId',
  'position',
  'projectBoardId',
  'relative',
  'type',
]);

/** What has been said was read by others: it stays, with the files that came with it. */
const isSaid = (patch: Patch): boolean => attributeOf(patch) === 'comments';

/** The patches that bring the attributes back to what they are now, after `patches` have changed them. */
export function inversePatches(attributes: Attributes, patches: readonly Patch[]): Patch[] {
  if (patches.some(isSaid)) return [];
  const inverse: Patch[] = [];
  let present = attributes;
  for (const patch of patches) {
    const restoring = isMark(patch) ? [] : invertPatch(present, patch);
    // The last change is taken back first.
    inverse.unshift(...restoring.filter((restored) => !emptiesTooMuch(restored)));
    present = { ...present, ...patchedAttributes(present, [patch]) };
  }
  return inverse;
}

/**
 * The same patches, whose places give way to whoever has moved the entity since it had these attributes. One that only goes on from
 * where the entity is does so from anywhere, but nothing is taken along into something else.
 */
export function yielding(attributes: Attributes, patches: readonly Patch[]): Patch[] {
  const present = { ...attributes };
  const isTakenIn = patches.some(({ path, value }) => path === '/parentId' && value && value !== present['parentId']);
  return patches.map((patch) => {
    const name = patch.path.slice(1);
    if (patch.op !== 'UPDATE' || !isPlace(name) || name.includes('/')) return patch;
    if (patch.base !== undefined && !isTakenIn) return patch;
    const guarded = withFrom(patch, present[name]);
    present[name] = patch.value;
    return guarded;
  });
}

/** What nobody does on purpose, or what each person keeps for themselves. */
export const isMark = (patch: Patch): boolean => ignoredAttributes.has(attributeOf(patch));

const attributeOf = ({ path }: Patch): string => path.split('/')[1] ?? '';

const emptiesTooMuch = ({ path, value }: Patch): boolean => (value ?? null) === null && neverEmptied.has(path.slice(1));

/** Nothing when the patch changes nothing. */
function invertPatch(attributes: Attributes, patch: Patch): Patch[] {
  const segments = patch.path.split('/').slice(1);
  const selected = segments.findIndex((segment) => segment.startsWith('_p'));
  if (selected < 0) {
    if (patch.op !== 'UPDATE') return [];
    const former = formerValue(attributes, segments);
    // Of a text only what was written here goes back.
    const [name = ''] = segments;
    const still = patch.isStill && { isStill: true };
    if (patch.base === undefined) return [{ ...former, ...still }];
    return [{ ...former, ...still, base: patchedAttributes(attributes, [patch])[name] ?? null }];
  }
  const way = segments.slice(0, selected);
  const rest = segments.slice(selected + 1);
  const holder = valueAt(attributes, way);
  const { op, path, value } = patch;
  const { matchKey, matchObject, matchValue } = patch._p0 ?? {};

  if (op === 'ADD') {
    const list = Array.isArray(holder) ? holder : [];
    if (typeof value === 'string' || typeof value === 'number')
      return list.includes(value) ? [] : [{ op: 'REMOVE', path, _p0: { matchValue: value } }];
    const isReplacement = matchObject && list.some((element) => matches(element, matchObject));
    if (isReplacement || !isRecord(value)) return [formerValue(attributes, way)];
    return [{ op: 'REMOVE', path, _p0: { matchObject: '_id' in value ? { _id: value['_id'] } : value } }];
  }

  if (matchKey !== undefined) {
    if (!isRecord(holder)) return op === 'UPDATE' ? [formerValue(attributes, way)] : [];
    const isHeld = Object.hasOwn(holder, matchKey);
    if (op === 'REMOVE' && !isHeld) return [];
    if (isHeld && rest.length) return [{ op, path, value: valueAt(holder[matchKey], rest), _p0: { matchKey } }];
    // Without a value the entry goes away again.
    return [{ op: 'UPDATE', path: `/${way.join('/')}/_p0`, value: holder[matchKey], _p0: { matchKey } }];
  }
  if (!Array.isArray(holder)) return [];

  if (matchObject) {
    const found = holder.filter((element) => matches(element, matchObject));
    const [element] = found;
    if (!found.length) return [];
    if (found.length > 1) return [formerValue(attributes, way)];
    if (op === 'REMOVE') return [{ op: 'ADD', path, value: element, _p0: { push: true, matchObject } }];
    return [{ op, path, value: valueAt(element, rest), _p0: { matchObject } }];
  }
  if (op === 'UPDATE' || !holder.includes(matchValue)) return [];
  return [{ op: 'ADD', path, value: matchValue, _p0: { push: true } }];
}

/** Sets what stands at the end of the way; a record that the change itself makes on the way goes as a whole. */
function formerValue(attributes: Attributes, way: readonly string[]): Patch {
  const missing = way.findIndex((_segment, depth) => !isContainer(valueAt(attributes, way.slice(0, depth + 1))));
  const known = missing < 0 ? way : way.slice(0, missing + 1);
  return { op: 'UPDATE', path: `/${known.join('/')}`, value: valueAt(attributes, known) };
}

const isContainer = (value: unknown): boolean => Array.isArray(value) || isRecord(value);

function valueAt(holder: unknown, way: readonly string[]): unknown {
  let value = holder;
  for (const segment of way) value = isRecord(value) && Object.hasOwn(value, segment) ? value[segment] : undefined;
  return value;
}
