import { expect, test } from 'vitest';
import { updatePatch } from '../../shared/derive/change';
import type { EntityRecord } from '../../shared/protocol/kinds';
import { Node } from '../model/paper_item/node';
import { MemoryStore } from './memory_store';

type Item = Partial<EntityRecord<'PAPER_ITEM'>>;

function aMap(...branches: Item[]): MemoryStore {
  const store = new MemoryStore({ _id: 'me' });
  store.put('PAPER_ITEM', { _id: 'root', type: 'mainidea', paperId: 'map' });
  for (const branch of branches) store.put('PAPER_ITEM', { type: 'node', paperId: 'map', parentId: 'root', ...branch });
  return store;
}

const ids = (items: Iterable<{ id: string }>): string[] => [...items].map(({ id }) => id);

test('children stand in list order and follow a move to another parent, also a silent one', () => {
  const store = aMap({ _id: 'b', listPosition: 2 }, { _id: 'a', listPosition: 1 }, { _id: 'new' });
  const items = store.getCollection('PAPER_ITEM');
  expect(ids(items.filterChildModelsById('root'))).toEqual(['a', 'b', 'new']);

  store.updateEntity({ entity: items.get('b') ?? new Node(), patches: [updatePatch('parentId', 'a')], silent: true });

  expect(ids(items.filterChildModelsById('root'))).toEqual(['a', 'new']);
  expect(ids(items.filterChildModelsById('a'))).toEqual(['b']);
  expect(items.getParentIds(items.get('b') ?? new Node())).toEqual(['root', 'a']);
});

test('two branches that were moved below each other end every walk', () => {
  const store = aMap({ _id: 'a', parentId: 'b' }, { _id: 'b', parentId: 'a' });
  const items = store.getCollection('PAPER_ITEM');
  const a = items.get('a') ?? new Node();
  expect(ids(a.getDescendantModels(store))).toEqual(['b']);
  expect(items.getParentIds(a)).toEqual(['a', 'b']);
});

test('a known record becomes the class of its kind, an unknown one none', () => {
  const items = aMap().getCollection('PAPER_ITEM');
  expect(items.getModelForType({ type: 'node' })).toBe(Node);
  expect(
    [undefined, {}, { type: 'bubble' }, { type: 'constructor' }].map((record) => items.getModelForType(record)),
  ).toEqual([undefined, undefined, undefined, undefined]);
});

test('main branches run clockwise: down the right side, then up the left one', () => {
  let listPosition = 0;
  const at = (_id: string, x: number, y: number): Item => ({ _id, relative: { x, y }, listPosition: listPosition++ });
  const store = aMap(at('nw', -350, -100), at('se', 350, 100), at('sw', -350, 100), at('ne', 350, -100));
  const items = store.getCollection('PAPER_ITEM');
  const clockwise = (themeId: string): string[] =>
    ids(items.filterByParentId('root').orderByPositionClockwise({ model: { getThemeId: () => themeId } }));
  // Where people have put them on an organic map; the other styles stack them by list position, and rings have no sides.
  expect(clockwise('organic')).toEqual(['ne', 'se', 'sw', 'nw']);
  expect(clockwise('box')).toEqual(['se', 'ne', 'sw', 'nw']);
  expect(clockwise('radial')).toEqual(['nw', 'se', 'sw', 'ne']);
});

test('roots begin with the central idea; ideas kept for later hang on nothing', () => {
  const store = new MemoryStore();
  store.put('PAPER_ITEM', { _id: 'kept', type: 'node', paperId: 'map' });
  store.put('PAPER_ITEM', { _id: 'floating', type: 'floatingidea', paperId: 'map' });
  store.put('PAPER_ITEM', { _id: 'root', type: 'mainidea', paperId: 'map' });
  store.put('PAPER_ITEM', { _id: 'orphan', type: 'node', paperId: 'map', parentId: 'deleted' });
  const items = store.getCollection('PAPER_ITEM');
  expect(ids(items.filterRootsByPaperId('map'))).toEqual(['root', 'kept', 'floating']);
  expect(ids(items.filterOutOrphansForPaperId('map'))).toEqual(['root', 'orphan']);
});
