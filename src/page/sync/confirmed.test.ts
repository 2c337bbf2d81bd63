/*
 * Checks what people see of an entity when own changes lie on top of its confirmed record, and how
 * a version told by the service is judged. Records are plain objects and `confirmedAfter` plays
 * the messages of the service, so neither store nor queue is needed. The cases go from echoes and
 * the edits of others to creation and changes that no longer fit.
 */
import { describe, expect, it } from 'vitest';
import { type Attributes, type Patch, patchedAttributes } from '../../shared/protocol/patch';
import { PatchBuilder } from '../../shared/protocol/patch_builder';
import { type OwnChange, shownRecord, standingOf } from './confirmed';

const own = (messageId: string, patches: Patch[]): OwnChange => ({ messageId, patches });
const build = (): PatchBuilder => new PatchBuilder();

/**
 * The order of the spreads matters: patched attributes replace the old ones and the version comes
 * last. Without a version the record keeps the one it had.
 */
const confirmedAfter = (confirmed: Attributes, patches: readonly Patch[], version?: number): Attributes => ({
  ...confirmed,
  ...patchedAttributes(confirmed, patches),
  ...(version !== undefined && { version }),
});

describe('an entity with own changes on top of its confirmed record', () => {
  it('looks the same before and after the echo of an own change, except for its version', () => {
    const note = { _id: 'n1', text: 'Hi', addedBy: 'u1', addedAt: '2026', notifiedUsers: [], attachments: [] };
    // The second change edits the comment that the first one adds, so it works only on top of it.
    // `red` is among the tags already and isn't added again.
    const changes = [
      own('m1', build().update('name', 'Mine').add('comments', note).add('tags', 'red').getPatches()),
      own('m2', build().updateByObject('comments', { _id: 'n1' }, 'text', 'Hello').getPatches()),
    ];
    const before = { _id: 'a', version: 4, name: 'Old', comments: [], tags: ['red', 'blue'] };
    const shown = shownRecord({ confirmed: before, own: changes });

    // Only `m1` has come back, while both changes are still laid on top. Comment `n1` is now in
    // the record and is passed over by its `_id`; `m2` turns its text from Hi to Hello once more.
    const echoed = confirmedAfter(before, changes[0]?.patches ?? [], 5);

    expect(shown).toMatchObject({ name: 'Mine', comments: [{ _id: 'n1', text: 'Hello' }], tags: ['red', 'blue'] });
    expect(shownRecord({ confirmed: echoed, own: changes })).toEqual({ ...shown, version: 5 });
  });

  it('keeps own work visible while others change the same entity, and loses a refused change with its result', () => {
    const mine = own('m1', build().update('name', 'Mine').getPatches());
    const confirmed = confirmedAfter(
      { _id: 'a', version: 1, name: 'Old', textColour: 'red' },
      build().update('name', 'Theirs').update('textColour', 'blue').getPatches(),
      2,
    );

    expect(shownRecord({ confirmed, own: [mine] })).toMatchObject({ name: 'Mine', textColour: 'blue' });
    expect(shownRecord({ confirmed, own: [] })).toMatchObject({ name: 'Theirs' });
  });

  it('adds an element without match object once, also when two of them have no ids', () => {
    const reaction = { emoji: '+1', addedBy: 'u1', addedAt: '2026' };
    const add = own('m1', build().add('reactions', reaction).getPatches());

    expect(shownRecord({ confirmed: { reactions: [] }, own: [add] })).toEqual({ reactions: [reaction] });
    // The record holds a copy, so the match must come from equal contents and not from being the
    // same object.
    expect(shownRecord({ confirmed: { reactions: [{ ...reaction }] }, own: [add] })).toEqual({ reactions: [reaction] });
  });

  it('shows the record of the service in place of what was sent to create the entity', () => {
    const created: OwnChange = { messageId: 'm1', created: { _id: 'a', name: 'New' }, patches: [] };

    expect(shownRecord({ confirmed: undefined, own: [created] })).toEqual({ _id: 'a', name: 'New' });
    expect(shownRecord({ confirmed: { _id: 'a', name: 'Renamed' }, own: [created] })).toMatchObject({
      name: 'Renamed',
    });
    expect(shownRecord({ confirmed: undefined, own: [own('m2', build().update('name', 'x').getPatches())] })).toBe(
      undefined,
    );
  });

  it('leaves out an own change that no longer fits, and keeps the others', () => {
    // The settings are a string, so the second patch of `m1` fails and takes the new name with it:
    // the patches of one change count together or not at all.
    const changes = [
      own('m1', build().update('name', 'Mine').updateObject('settings', 'peopleSortBy', 'x').getPatches()),
      own('m2', build().update('textColour', 'red').getPatches()),
    ];

    expect(shownRecord({ confirmed: { name: 'Old', settings: 'none' }, own: changes })).toEqual({
      name: 'Old',
      settings: 'none',
      textColour: 'red',
    });
  });

  // At version 5 the next one is 6. Versions 4 and 5 are behind that, and 7 leaves a gap where 6
  // should have come first.
  it.each([
    [undefined, 'unnumbered'],
    [4, 'older'],
    [5, 'older'],
    [6, 'next'],
    [7, 'ahead'],
  ])('judges the version %s told for a record at version 5 as %s', (version, standing) => {
    expect(standingOf({ version: 5 }, version)).toBe(standing);
  });
});
