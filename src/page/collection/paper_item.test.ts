import { expect, test } from 'vitest';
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

  items.get('b')?.set({ parentId: 'a' }, { isSilent: true });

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
  a.relativeToAbsolute(store);
  a.recalculateAbsolute(store, true);
});

test('a known record becomes the class of its kind, an unknown one none', () => {
  const items = aMap().getCollection('PAPER_ITEM');
  expect(items.getModelForType({ type: 'node' })).toBe(Node);
  expect(
    [undefined, {}, { type: 'bubble' }, { type: 'constructor' }].map((record) => items.getModelForType(record)),
  ).toEqual([undefined, undefined, undefined, undefined]);
});

test('main branches run clockwise: down the right side, then up the left one', () => {
  const at = (_id: string, x: number, y: number): Item => ({ _id, relative: { x, y } });
  const store = aMap(at('nw', -350, -100), at('se', 350, 100), at('sw', -350, 100), at('ne', 350, -100));
  const items = store.getCollection('PAPER_ITEM');
  for (const item of items) item.recalculateAbsolute(store);
  const clockwise = (isOrganic: boolean): string[] => {
    const box = { x: 0, y: 0, width: 130, height: 80 };
    const curve = {
      getCurvePoints: () => [
        { x: 10, y: 0 },
        { x: 70, y: 300 },
      ],
    };
    const lookupNode = (id: string) => (id === 'ne' ? { ...box, parent: box, branchShape: { curve } } : undefined);
    const model = { isOrganicTheme: () => isOrganic, areControlPointsEnabled: () => true };
    return ids(items.filterByParentId('root').orderByPositionClockwise({ model, layout: { lookupNode } }));
  };
  expect(clockwise(false)).toEqual(['ne', 'se', 'sw', 'nw']);
  // A bent branch counts by where it leaves the central idea.
  expect(clockwise(true)).toEqual(['se', 'ne', 'sw', 'nw']);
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
