/*
 * Measures how long style records and tapered branch shapes take on a map of 5,001 items. One map
 * serves both figures: the first loop leaves the style of its last preset on the items, and the
 * shapes are then calculated from those same items.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { MemoryStore } from '../../collection/memory_store';
import type { PaperItem } from '../../model/paper_item';
import { BranchShapeCalculator } from '../renderer/shape/calculator/branch_shape_calculator';
import { Box } from './box';
import { Line } from './line';
import { Organic } from './organic';

const branchCount = 5_000;

/** Eight main branches with four children for each branch, all with the depth that a layout leaves on them. */
function aMap(store: MemoryStore): PaperItem[] {
  const items = [store.put('PAPER_ITEM', { type: 'mainidea', paperId: 'map' })];
  for (let i = 0; i < branchCount; i++) {
    // Items 1 to 8 hang on the central idea. After that i = 8 to 11 give parent 1, and i = 12
    // gives parent 2.
    const parent = items[i < 8 ? 0 : Math.floor((i - 8) / 4) + 1];
    const record = { type: 'node', paperId: 'map', parentId: parent?.id ?? null, creationIndex: i } as const;
    const item = store.put('PAPER_ITEM', record);
    item.marks.depth = (parent?.marks.depth ?? 0) + 1;
    items.push(item);
  }
  return items;
}

test('figures of map styles and branch shapes', async () => {
  const store = new MemoryStore();
  const items = aMap(store);
  // Organic has to come last, as the shapes below need its tapered edges on the items.
  for (const preset of [Box, Line, Organic]) {
    const ms = await medianMs(21, () => {
      for (const item of items) item.setStyleProps(preset.getStyleProperties(store, item), true);
    });
    // Milliseconds for the whole map become microseconds for one item.
    report({ name: `a style record of ${preset.name}`, value: (ms * 1000) / items.length, unit: 'µs', limit: 2 });
  }

  const textMetrics = [{ width: 90, height: 20 }];
  const root = { x: 0, y: 0, width: 130, height: 80, depth: 0 };
  const nodes = items.slice(1).map((model, index) => ({
    model,
    x: 170 + (index % 130),
    y: (index % 400) - 200,
    width: 1,
    children: [],
    textMetrics,
  }));
  const last = nodes.at(-1);
  if (!last) throw new Error('The map has no branches');
  // Makes sure that tapered shapes are what gets timed.
  expect(BranchShapeCalculator.calculate(store, last, root, true, true, 60).isTapered()).toBe(true);
  const value = await medianMs(21, () => {
    for (const node of nodes) BranchShapeCalculator.calculate(store, node, root, true, true, 60);
  });
  report({ name: `the organic shapes of ${branchCount} branches`, value, unit: 'ms', limit: 60 });
});
