import { describe, expect, it } from 'vitest';
import type { ReactionEntry } from './fields/entries';
import { findAttributePatch, isMerged, patchedAttributes, type Patch, resolvedPatches } from './patch';
import { PatchBuilder } from './patch_builder';

const held = {
  name: 'Old',
  tags: ['a', 'b', 'a'],
  members: [
    { _id: '1', userId: 'u1', group: 'ADMIN' },
    { _id: '2', userId: 'u2', group: 'DEFAULT' },
  ],
  zones: { u1: { zone: 'NOW' } },
  text: 'plain',
};
const by = (matchObject: Record<string, unknown>): Pick<Patch, '_p0'> => ({ _p0: { matchObject } });

describe('a patch list', () => {
  it.each<[string, Patch[], Record<string, unknown>]>([
    ['sets an attribute', [{ op: 'UPDATE', path: '/name', value: 'New' }], { name: 'New' }],
    ['makes missing records on its way', [{ op: 'UPDATE', path: '/a/b/c', value: 1 }], { a: { b: { c: 1 } } }],
    [
      'makes the member that a key names',
      [{ op: 'UPDATE', path: '/zones/_p0/zone', value: 'NEXT', _p0: { matchKey: 'u2' } }],
      { zones: { u1: { zone: 'NOW' }, u2: { zone: 'NEXT' } } },
    ],
    [
      'removes a member that is updated without a value',
      [{ op: 'UPDATE', path: '/zones/_p0', _p0: { matchKey: 'u1' } }],
      { zones: {} },
    ],
    [
      'changes an element that an earlier patch added',
      [
        { op: 'ADD', path: '/members/_p0', value: { userId: 'u3' }, _p0: { push: true } },
        { op: 'UPDATE', path: '/members/_p0/group', value: 'DEFAULT', ...by({ userId: 'u3' }) },
      ],
      { members: [...held.members, { userId: 'u3', group: 'DEFAULT' }] },
    ],
    [
      'leaves an empty list where none was',
      [{ op: 'UPDATE', path: '/x/_p0/y', value: 1, ...by({ _id: '1' }) }],
      { x: [] },
    ],
    [
      'keeps a text once, at its first place',
      [{ op: 'ADD', path: '/tags/_p0', value: 'a', _p0: {} }],
      { tags: ['a', 'b'] },
    ],
    [
      'replaces the element that it matches',
      [{ op: 'ADD', path: '/members/_p0', value: { userId: 'u2' }, ...by({ userId: 'u2' }) }],
      { members: [held.members[0], { userId: 'u2' }] },
    ],
    ['removes every equal value', [{ op: 'REMOVE', path: '/tags/_p0', _p0: { matchValue: 'a' } }], { tags: ['b'] }],
    [
      'removes what it matches',
      [{ op: 'REMOVE', path: '/members/_p0', ...by({ _id: '1' }) }],
      { members: [held.members[1]] },
    ],
    ['removes a key', [{ op: 'REMOVE', path: '/zones/_p0', _p0: { matchKey: 'u1' } }], { zones: {} }],
    ['removes nothing without a selector', [{ op: 'REMOVE', path: '/name' }], {}],
    [
      'starts from null when the list itself set null',
      [
        { op: 'UPDATE', path: '/zones', value: null },
        { op: 'UPDATE', path: '/zones/u3', value: 1 },
      ],
      { zones: { u3: 1 } },
    ],
  ])('%s', (_, patches, changed) => {
    const before = structuredClone(held);
    expect(patchedAttributes(held, patches)).toEqual(changed);
    expect(held).toEqual(before);
  });

  it.each<[string, unknown]>([
    ['an unknown operation', { op: 'MOVE', path: '/name' }],
    ['a step into a text', { op: 'UPDATE', path: '/text/length', value: 1 }],
    ['a step into the prototype', { op: 'UPDATE', path: '/__proto__/polluted', value: 1 }],
    [
      'a selector that names the prototype',
      { op: 'UPDATE', path: '/zones/_p0/x', value: 1, _p0: { matchKey: '__proto__' } },
    ],
    ['an addition to a record', { op: 'ADD', path: '/zones/_p0', value: 1, _p0: {} }],
    ['an update that ends in a list selector', { op: 'UPDATE', path: '/tags/_p0', value: 1, _p0: { matchValue: 'a' } }],
    ['no attribute at all', { op: 'UPDATE', path: '', value: 1 }],
  ])('is refused whole for %s', (_, patch) => {
    expect(() => patchedAttributes(held, [{ op: 'UPDATE', path: '/name', value: 'New' }, patch as Patch])).toThrow(
      /nvalid|not implemented|Expected|no members/,
    );
    expect(Object.hasOwn(Object.prototype, 'polluted')).toBe(false);
  });

  it.each<[string, unknown, unknown, unknown, unknown]>([
    ['a place', { x: 10, y: 10 }, { x: 40, y: 5 }, { x: 100, y: 100 }, { x: 130, y: 95 }],
    ['a place that is there already', { x: 10, y: 10 }, { x: 40, y: 5 }, { x: 40, y: 5 }, { x: 40, y: 5 }],
    ['a length', 200, 150, 300, 250],
    ['a length of which nothing would be left', 200, 50, 100, 50],
    ['a length that had none', null, 150, 300, 150],
  ])('changes %s by as much, whatever others have made of it', (_, base, value, present, result) => {
    expect(patchedAttributes({ size: present }, [{ op: 'UPDATE', path: '/size', value, base }])).toEqual({
      size: result,
    });
  });

  it('keeps what others have put into a list inside an entry, or taken out, and tells them the whole list', () => {
    const by = (addedBy: string, emoji: string, addedAt = 'Monday'): ReactionEntry => ({ addedBy, emoji, addedAt });
    const [gone, kept, fresh, own, second] = [
      by('ann', '👍'),
      by('ann', '🎉'),
      by('bob', '💡'),
      by('eve', '🔥'),
      by('eve', '💤'),
    ];
    const comments = [{ _id: 'b' }, { _id: 'c', reactions: [kept, fresh, own] }];
    const patches = new PatchBuilder()
      .rewriteByObject('comments', { _id: 'c' }, 'reactions', [gone, kept, by('eve', '🔥', 'Sunday')], [gone, kept])
      .rewriteByObject('comments', { _id: 'c' }, 'reactions', [gone, kept, own, second], [gone, kept, own])
      .rewriteByObject('comments', { _id: 'b' }, 'reactions', [second], [])
      .getPatches();
    const changed = patchedAttributes({ comments }, patches);
    const both = [kept, fresh, own, second];
    expect(changed).toEqual({
      comments: [
        { _id: 'b', reactions: [second] },
        { _id: 'c', reactions: both },
      ],
    });
    const told = resolvedPatches(patches, changed);
    expect(patchedAttributes({ comments }, told)).toEqual(changed);
    expect(told.some(isMerged)).toBe(false);
  });

  it('writes into several entries what it tells of the first', () => {
    const [old, mine] = [
      { addedBy: 'ann', emoji: '👍', addedAt: 'Monday' },
      { addedBy: 'eve', emoji: '🔥', addedAt: 'Monday' },
    ];
    const comments = [{ text: 'Hi' }, { text: 'Hi', reactions: [old] }];
    const patches = new PatchBuilder()
      .rewriteByObject('comments', { text: 'Hi' }, 'reactions', [mine], [])
      .getPatches();
    const changed = patchedAttributes({ comments }, patches);
    expect(patchedAttributes({ comments }, resolvedPatches(patches, changed))).toEqual(changed);
  });

  it('gives what its patches give one by one', () => {
    let seed = 7;
    const one = <T>(...choices: T[]): T => choices[(seed = (seed * 48_271) % 2_147_483_647) % choices.length] as T;
    const aPatch = (): Patch => {
      const matchObject = one<Record<string, unknown>>(
        { id: one(1, 2, 3) },
        { id: one(1, 2), kind: one<unknown>({ a: 1 }, 'b') },
      );
      const value = one<unknown>({ ...matchObject, text: one('x', 'y') }, { id: one(1, 2, 3) }, 'plain', 'other');
      return one<Patch>(
        { op: 'ADD', path: '/list/_p0', value, _p0: one({ push: true }, { matchObject }) },
        { op: 'REMOVE', path: '/list/_p0', _p0: one({ matchObject }, { matchValue: one('plain', 'other') }) },
        { op: 'UPDATE', path: `/list/_p0/${one('text', 'id')}`, value: one(1, 2, 3), _p0: { matchObject } },
      );
    };
    for (let round = 0; round < 2000; round++) {
      // Patches of one kind come in a row.
      const patches = Array.from({ length: 4 }, aPatch).toSorted((a, b) => one(0, a.op < b.op ? -1 : 1));
      const list: unknown[] = [{ id: 1 }, 'plain', { id: 2, kind: { a: 1 } }, 'plain', { id: 1, kind: 'b' }];
      const expected = patches.reduce((record, patch) => ({ ...record, ...patchedAttributes(record, [patch]) }), {
        list,
      });
      expect({ list, ...patchedAttributes({ list }, patches) }).toEqual(expected);
    }
  });

  it('tells the first update of an attribute, also inside it', () => {
    const nested: Patch = { op: 'UPDATE', path: '/settings/theme', value: 'DARK' };
    const added: Patch = { op: 'ADD', path: '/settings/_p0', value: 1 };
    expect(findAttributePatch([added, nested], 'settings')).toBe(nested);
  });
});
