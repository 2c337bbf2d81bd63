import { test } from 'vitest';
import { report } from '../../../../tools/bench/figure';
import { computeOutline } from './category_outline';

test('the outline of 1,000 boxes', () => {
  const partitionGroups = Array.from({ length: 1000 }, (_, index) => {
    const position = { x: (index % 5) * 145, y: Math.floor(index / 5) * 56 };
    return [{ _id: String(index), position, width: 130, height: 42, reactions: [] }];
  });
  const start = performance.now();
  computeOutline({ partitionGroups, edgeGroups: [], edgeData: {} });
  report({ name: 'outline of 1,000 boxes', value: performance.now() - start, unit: 'ms', limit: 100 });
});
