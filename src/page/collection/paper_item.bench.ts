import { expect, test } from 'vitest';
import { medianMs, report } from '../../../tools/bench/figure';
import { Idea } from '../model/paper_item/mainidea';
import { Node } from '../model/paper_item/node';
import type { PaperItem } from '../model/paper_item';
import type { EntityStore } from './entities';
import { CollectionPaperItem } from './paper_item';

const paperCount = 4;
const branchesPerPaper = 5_000;

/** Main branches, and below them up to four children each, in no order of theirs. */
function aMap(paperId: string): PaperItem[] {
  const root = new Idea({ _id: `${paperId}-0`, type: 'mainidea', paperId });
  const branches = Array.from({ length: branchesPerPaper - 1 }, (_, index) => {
    const parentId = `${paperId}-${Math.floor(index / 4)}`;
    const listPosition = ((index * 7) % 4) * 1024;
    return new Node({ _id: `${paperId}-${index + 1}`, type: 'node', paperId, parentId, listPosition });
  });
  return [root, ...branches];
}

test('figures of map items', async () => {
  const items = new CollectionPaperItem();
  items.add(Array.from({ length: paperCount }, (_, index) => aMap(`map-${index}`)).flat(), 'load');
  // Only this collection is asked for.
  const store = { getCollection: () => items } as unknown as EntityStore;
  const walk = (item: PaperItem): number => {
    let count = 1;
    for (const child of item.getChildModels(store)) count += walk(child);
    return count;
  };
  const root = items.filterRootsByPaperId('map-2').first();
  if (!root) throw new Error('The map has no central idea');
  expect(walk(root)).toBe(branchesPerPaper);

  const value = await medianMs(21, () => walk(root));
  const name = `walk a map of ${branchesPerPaper} branches among ${items.length} items`;
  report({ name, value, unit: 'ms', limit: 20 });
});
