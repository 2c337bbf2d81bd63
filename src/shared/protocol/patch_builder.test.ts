import { expect, test } from 'vitest';
import { changedPatches, updatePatch } from '../derive/change';
import type { TaskFields } from './fields/task';
import type { Replaceable } from './kinds';
import { patchedAttributes } from './patch';
import { PatchBuilder } from './patch_builder';

const build = (): PatchBuilder => new PatchBuilder();

/** The compiler is what is tested here: each line is refused for what is named. */
export const refused: unknown[] = [
  // @ts-expect-error -- a misspelt field
  updatePatch('gruopId', 'a'),
  // @ts-expect-error -- a value that no kind has there
  updatePatch('status', 'NONSENSE'),
  // @ts-expect-error -- a misspelt way into a record
  updatePatch('presentation/folowers', []),
  // @ts-expect-error -- nothing for a field that may not be missing
  build().update('name', undefined),
  // @ts-expect-error -- a text that others may be writing, too
  build().update('richNotes', 'Dig'),
  // @ts-expect-error -- another type than the text has
  build().rewrite('richNotes', 5, null),
  // @ts-expect-error -- a misspelt name in a record
  build().updateObject('settings', 'tagMustMatchAll', true),
  // @ts-expect-error -- a wrong value in a record
  build().updateObject('settings', 'tagsMustMatchAll', 'yes'),
  // @ts-expect-error -- a wrong value under a key
  build().updateByKey('levelWidths', '1', undefined, 'HUGE'),
  // @ts-expect-error -- a misspelt field of what stands under a key
  build().updateByKey('projectSettings2', 'a', 'them', 'NEON'),
  // @ts-expect-error -- a wrong value in what stands under a key
  build().updateByKey('projectSettings2', 'a', 'theme', 'GREY'),
  // @ts-expect-error -- a misspelt field to find an entry by
  build().updateByObject('subtasks', { id: 'a' }, 'name', 'Dig'),
  // @ts-expect-error -- a misspelt field of an entry
  build().updateByObject('subtasks', { _id: 'a' }, 'nam', 'Dig'),
  // @ts-expect-error -- a wrong value in an entry
  build().updateByObject('members', { userId: 'a' }, 'permissionGroup', 'OWNER'),
  // @ts-expect-error -- an entry that lacks fields
  build().add('subtasks', { _id: 'a' }),
  // @ts-expect-error -- an entry for what is no list
  build().add('name', 'a'),
  // @ts-expect-error -- a value that the list can't hold
  build().removeByValue('tags', 7),
  // @ts-expect-error -- a misspelt record
  build().removeByKey('zone', 'a'),
  // @ts-expect-error -- a misspelt field of what is to go
  build().removeByObject('assigned', { id: 'a' }),
];

/** A function that changes any field of one kind needs no word more. */
const set = <N extends keyof Replaceable<TaskFields>>(name: N, value: TaskFields[N]): PatchBuilder =>
  build().update(name, value);

test('what differs from a record takes in what others have written since', () => {
  const patches = changedPatches({ name: 'Bed', notes: 'Dig, rest' }, { name: 'Beds', notes: 'Dig deep, rest' });
  const held = { name: 'Border', notes: 'Dig, rest, water' };
  expect(patchedAttributes(held, patches)).toEqual({ name: 'Beds', notes: 'Dig deep, rest, water' });
});

test('a way into a record goes where the name of its member leads', () => {
  expect(build().add('presentation/followers', 'a').getPatches()).toEqual([
    { op: 'ADD', path: '/presentation/followers/_p0', value: 'a', _p0: { push: true } },
  ]);
  expect(build().update('settings/peopleSortBy', 'name').getPatches()).toEqual(
    build().updateObject('settings', 'peopleSortBy', 'name').getPatches(),
  );
  expect(set('name', 'Dig').getPatches()).toEqual([updatePatch('name', 'Dig')]);
});
