import { expect, it } from 'vitest';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { ServerMessageRecord } from '../../shared/protocol/message';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { referencesOf } from './references';

const message = { _id: 'm', timestamp: '2026-01-01T00:00:00.000Z', sequenceNumber: 1 };
const created = (type: EntityKind, attributes: Record<string, unknown>): ServerMessageRecord => ({
  ...message,
  type: 'CREATE_ENTITY',
  data: { type, attributes, version: 1 },
});
const updated = (type: EntityKind, patches: Patch[]): ServerMessageRecord => ({
  ...message,
  type: 'UPDATE_ENTITY',
  data: { type, id: 'e', patches, version: 2 },
});
const build = (): PatchBuilder => new PatchBuilder();

it.each<[string, ServerMessageRecord, string[]]>([
  ['a task in a category', created('TASK', { groupId: 'g' }), ['GROUP g']],
  ['a task on its own', created('TASK', { groupId: null }), []],
  ['a category in another', created('GROUP', { parentId: 'g' }), ['GROUP g']],
  ['a new chat', created('DISCUSSION', { members: [{ userId: 'a' }, { userId: 'b' }] }), ['USER a', 'USER b']],
  [
    'a board shown on a whiteboard',
    created('PROJECT_BOARD_ITEM', { type: 'paper', referencedEntityId: 'p' }),
    ['PAPER p'],
  ],
  ['a moved task', updated('TASK', build().update('groupId', 'g').update('name', 'x').getPatches()), ['GROUP g']],
  ['a task that is brought back', updated('TASK', build().update('deleted', false).getPatches()), ['GROUP h']],
  [
    'a new colleague',
    updated('USER_GROUP', build().add('members', { userId: 'a', addedBy: 'b', addedAt: '2026' }).getPatches()),
    ['USER a'],
  ],
  [
    'imported maps',
    updated(
      'IMPORT_JOB',
      build()
        .updateByObject('items', {}, 'result', { paperIds: ['p', 'q'] })
        .getPatches(),
    ),
    ['PAPER p', 'PAPER q'],
  ],
])('names what must be held to show %s', (_, given, references) => {
  const attributesOf = (): unknown => ({ groupId: 'h' });
  expect(referencesOf(given, attributesOf).map(({ type, id }) => `${type} ${id}`)).toEqual(references);
});
