import { expect, test } from 'vitest';
import type { PaperItemType } from '../protocol/fields/paper_item';
import type { EntityRecord } from '../protocol/kinds';
import { patchedAttributes } from '../protocol/patch';
import {
  cascadedStyles,
  changesAfterDeletion,
  changesAfterMove,
  type PaperItemSource,
  placePatches,
  spreadImportance,
} from './paper_item';

type Item = EntityRecord<'PAPER_ITEM'>;

const anItem = (_id: string, parentId: string | null, more: Partial<Item> = {}): Item =>
  ({ _id, parentId, type: 'node' satisfies PaperItemType, paperId: 'map', categoryMembers: [], ...more }) as Item;

const sourceOf = (items: Item[]): PaperItemSource => ({
  childrenOf: (id) => items.filter(({ parentId }) => parentId === id),
  relationshipsOf: (id) => items.filter(({ sourceId, targetId }) => sourceId === id || targetId === id),
  categoriesOf: (id) => items.filter(({ categoryMembers }) => categoryMembers.includes(id)),
});

const branch = [anItem('top', 'root'), anItem('a', 'top'), anItem('b', 'top'), anItem('a1', 'a')];

test('deleting a branch deletes what is below it, the relationships of all of them and a category left empty', () => {
  const items = [
    ...branch,
    anItem('other', 'root'),
    anItem('rel', null, { type: 'relationship', sourceId: 'other', targetId: 'a1' }),
    anItem('inside', null, { type: 'category', categoryMembers: ['a', 'top'] }),
    anItem('across', null, { type: 'category', categoryMembers: ['b', 'other'] }),
  ];

  const after = new Map(
    changesAfterDeletion('top', sourceOf(items)).map(({ id, patches }) => {
      const item = items.find(({ _id }) => _id === id);
      return [id, patchedAttributes({ ...item }, patches)];
    }),
  );

  expect(Object.fromEntries(after)).toEqual({
    inside: { categoryMembers: [], deleted: true },
    across: { categoryMembers: ['other'] },
    rel: { deleted: true },
    a: { deleted: true },
    a1: { deleted: true },
    b: { deleted: true },
  });
});

test('a branch takes its descendants to another map, even when two branches were moved below each other', () => {
  const loop = [anItem('x', 'y', { paperId: 'new map' }), anItem('y', 'x'), anItem('z', 'y')];
  expect(changesAfterMove('x', 'new map', sourceOf(loop)).map(({ id }) => id)).toEqual(['y', 'z']);
});

test('a branch hands down its own style and clears what it has none of', () => {
  const items = [
    anItem('top', 'root', { fillStartColour: '#69AAFF', strokeWidth: 8 }),
    anItem('a', 'top', { boxShape: 'cloud', strokeWidth: 8 }),
    anItem('a1', 'a', { fillStartColour: '#000000', strokeWidth: 3 }),
  ];
  const [top] = items;
  const changes = top ? cascadedStyles(top, sourceOf(items)) : [];
  expect(changes.map(({ patches }) => patchedAttributes({}, patches))).toEqual([
    { fillStartColour: '#69AAFF', boxShape: null, strokeWidth: 8 },
    { fillStartColour: '#69AAFF', strokeWidth: 8 },
  ]);
});

test('children share the importance of their parent evenly', () => {
  const shares = spreadImportance('top', 12, sourceOf(branch)).map(({ id, patches }) => [id, patches[0]?.value]);
  expect(Object.fromEntries(shares)).toEqual({ top: 12, a: 6, b: 6, a1: 6 });
});

test('a reported place moves the picture of a branch only where there is one', () => {
  const place = {
    paperItemId: 'a',
    relative: { x: 1, y: 2 },
    controlPoints: null,
    coverImage: { position: { x: 3, y: 4 }, rotation: 90 },
  };
  const held = { coverImage: { largeUrl: 'picture' } };
  expect(patchedAttributes(held, placePatches(place, true))).toEqual({
    relative: { x: 1, y: 2 },
    controlPoints: null,
    coverImage: { largeUrl: 'picture', position: { x: 3, y: 4 }, rotation: 90 },
  });
  expect(patchedAttributes({ coverImage: null }, placePatches(place, false))).not.toHaveProperty('coverImage');
});
