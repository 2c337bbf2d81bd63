import { expect, it, onTestFinished, vi } from 'vitest';
import { updatePatch } from '../../shared/derive/change';
import type { EntityKind } from '../../shared/protocol/kinds';
import type { Patch } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { Alert } from '../base/alert/alert';
import type { EntityStore } from '../collection/entities';
import type { RefusedEdit } from '../sync/entity_manager';
import { Message } from '../sync/message';
import { RefusedWork, refusedWords } from './refused_work';

const refused = (message: RefusedEdit['message']): RefusedEdit => ({
  message,
  result: { messageId: message._id, status: 403 },
});
const created = (type: EntityKind, attributes: object): RefusedEdit =>
  refused(Message.BuildCreateEntityMessage('c', type, { createdAt: '2024-05-01T00:00:00.000Z', ...attributes }));
const changed = (type: EntityKind, id: string, ...patches: Patch[]): RefusedEdit =>
  refused(Message.BuildUpdateEntityMessage('c', type, id, patches));

it.each([
  [
    'a branch as it was named last',
    [
      created('PAPER_ITEM', { _id: 'a', text: '', paperId: 'p' }),
      changed('PAPER_ITEM', 'a', updatePatch('text', 'Ro')),
      changed('PAPER_ITEM', 'a', updatePatch('text', 'Roses < tulips')),
    ],
    ['Roses < tulips'],
  ],
  [
    'what somebody has deleted themselves',
    [created('TASK', { _id: 'a', name: 'Dig' }), changed('TASK', 'a', updatePatch('deleted', true))],
    [],
  ],
  [
    'notes, comments and steps of a task',
    [
      changed('TASK', 'a', ...new PatchBuilder().rewrite('richNotes', '<p>Deep</p><p>Wide</p>', null).getPatches()),
      changed(
        'TASK',
        'a',
        { op: 'ADD', path: '/comments/_p0', value: { _id: 'c', text: 'Why?' }, _p0: { push: true } },
        { op: 'UPDATE', path: '/subtasks/_p0/name', value: 'Measure', _p0: { matchObject: { _id: 's' } } },
      ),
    ],
    ['Deep\n\nWide', 'Why?', 'Measure'],
  ],
  [
    'a note on a whiteboard',
    [
      created('PROJECT_BOARD_ITEM', {
        _id: 'a',
        name: 'New note',
        text: { blocks: [{ text: 'One' }, { text: 'Two' }] },
      }),
    ],
    ['One\nTwo'],
  ],
])('gives back %s', (_what, edits, words) => {
  expect(refusedWords(edits, String)).toEqual(words);
});

it('reads tags without an end in one go', () => {
  const text = '<a'.repeat(100_000);
  const before = performance.now();
  expect(refusedWords([changed('TASK', 'a', updatePatch('text', text))], String)).toEqual([text]);
  expect(performance.now() - before).toBeLessThan(2000);
});

it.each([
  ['a date', true, changed('TASK', 'a', updatePatch('dueAt', null))],
  [
    'a status with its marks',
    true,
    changed('TASK', 'a', updatePatch('status', 'ARCHIVED'), updatePatch('archivedBy', 'b')),
  ],
  ['a look', true, changed('PAPER_ITEM', 'a', updatePatch('sticker', 'star'))],
  ['a new shape on what somebody else deletes', true, created('PROJECT_BOARD_ITEM', { _id: 'a' }), 404],
  ['a mark that nobody sets by hand', false, changed('TASK', 'a', updatePatch('userIdEditing', null))],
  ['a move of what somebody else deletes', false, changed('TASK', 'a', updatePatch('groupId', 'b')), 404],
])('%s that the service refuses is told: %s', (_what, isTold, { message, result }, status = 403) => {
  vi.useFakeTimers();
  const told = vi.spyOn(Alert, 'custom').mockReturnValue(undefined);
  onTestFinished(() => void vi.useRealTimers().restoreAllMocks());
  new RefusedWork().add([{ message, result: { ...result, status } }], {} as unknown as EntityStore);
  vi.runAllTimers();
  expect(told).toHaveBeenCalledTimes(Number(isTold));
});
