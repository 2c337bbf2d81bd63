/*
 * Times a layout of 5,000 circles that have no place yet, and a further layout of 1,000 packed
 * ones after one of them was put elsewhere.
 */
import { expect, test } from 'vitest';
import { medianMs, report } from '../../../../tools/bench/figure';
import { type LayoutNode, NodeLayout } from './mixin/node_layout';
import { Packed } from './packed';

const someTasks = (count: number): LayoutNode[] =>
  Array.from({ length: count }, (_, i) => {
    const node = { ...NodeLayout, radius: 44 + (i % 4) * 4 };
    node.setLayoutModel({ _id: `task-${i}`, groupId: 'g' });
    return node;
  });

test('packing circles', async () => {
  // The circles are made anew for each run, since a layout leaves them placed.
  const fromNothing = await medianMs(7, () => new Packed().setNodes(someTasks(5000)).calculateLayout());
  report({ name: 'packing 5,000 circles from nothing', value: fromNothing, unit: 'ms', limit: 100 });

  const tasks = someTasks(1000);
  const packed = new Packed().setNodes(tasks).calculateLayout();
  let drops = 0;
  const drop = await medianMs(9, () => {
    // Another one each time, into the thick of it.
    const dropped = tasks[(drops++ * 101) % tasks.length];
    // The first drop puts circle 0 at (317, -147), the second puts circle 101 at (324, -144).
    if (dropped) Object.assign(dropped, { packedX: 310 + drops * 7, packedY: -150 + drops * 3 });
    packed.calculateLayout();
  });
  expect(drops).toBe(10);
  report({ name: 'a drop among 1,000 circles', value: drop, unit: 'ms', limit: 50 });
});
