/*
 * Checks that packed circles end without overlap, in the same places whatever their order, and
 * around one that is held; then that a category grows with its content. Nodes are plain copies of
 * the mixins with a small record, so no drawing is needed. The layout writes its result into the
 * nodes themselves, which is why each case makes its own and reads the packed centres afterwards.
 */
import { describe, expect, test } from 'vitest';
import { GroupLayout, type GroupLayoutNode } from './mixin/group_layout';
import { type LayoutNode, type LayoutRecord, NodeLayout } from './mixin/node_layout';
import { Packed } from './packed';

/**
 * The record is set last, because that copies its position into the packed centre. Without a
 * position the centre stays null, and the layout has to find a place.
 */
function aNode(record: Partial<LayoutRecord> = {}, change: Partial<LayoutNode> = {}): LayoutNode {
  const node = { ...NodeLayout, ...change };
  node.setLayoutModel({ _id: 'a', ...record });
  return node;
}

const many = (count: number, make: (i: number) => LayoutNode): LayoutNode[] =>
  Array.from({ length: count }, (_, i) => make(i));

/** A number from 0 to 1 that is the same in each run. */
const noise = (i: number): number => (Math.sin(i * 12.9898) * 43758.5453) % 1 ** 2;

/**
 * The deepest overlap of any two circles, or 0 when there is none. The padding that the layout
 * adds is not counted here.
 */
function worstOverlap(nodes: readonly LayoutNode[]): number {
  let worst = 0;
  for (const [i, a] of nodes.entries()) {
    for (const b of nodes.slice(i + 1)) {
      const distance = Math.hypot((a.packedX ?? 0) - (b.packedX ?? 0), (a.packedY ?? 0) - (b.packedY ?? 0));
      worst = Math.max(worst, a.getCollisionRadius() + b.getCollisionRadius() - distance);
    }
  }
  return worst;
}

const placesOf = (nodes: readonly LayoutNode[]): unknown[] =>
  nodes.map(({ packedX, packedY }) => [Math.round(packedX ?? NaN), Math.round(packedY ?? NaN)]);

describe('packed circles', () => {
  test.each([
    ['that were never placed', 500, (i: number) => aNode({ _id: `t${i}`, groupId: 'g' })],
    ['that all have one centre', 150, (i: number) => aNode({ _id: `t${i}`, groupId: 'g', position: { x: 0, y: 0 } })],
    [
      'that lie scattered',
      400,
      (i: number) => aNode({ _id: `t${i}`, groupId: 'g', position: { x: noise(i) * 600, y: noise(i + 0.5) * 600 } }),
    ],
    [
      'of several sizes',
      200,
      (i: number) =>
        aNode({ _id: `t${i}`, position: { x: 6000 + noise(i) * 900, y: 6000 } }, { radius: 30 + (i % 9) * 40 }),
    ],
  ])('%s do not overlap in the end', (_, count, make) => {
    const nodes = many(count, make);
    new Packed().setNodes(nodes).calculateLayout();
    expect(worstOverlap(nodes)).toBeLessThanOrEqual(0);
  });

  test('lie the same way whatever order they come in', () => {
    const make = () => many(40, (i) => aNode({ _id: `t${i}` }));
    // Two separate sets, since the first layout would otherwise leave the second one nothing to
    // place.
    const [nodes, others] = [make(), make()];
    new Packed().setNodes(nodes).calculateLayout();
    new Packed().setNodes(others.toReversed()).calculateLayout();
    expect(placesOf(others)).toEqual(placesOf(nodes));
    // A place found for a new circle is written to its record as well. It still equals the packed
    // centre because circles packed from nothing are not pulled to the middle afterwards.
    expect(nodes[7]?.nodeModel?.position).toEqual({ x: nodes[7]?.packedX, y: nodes[7]?.packedY });
  });

  test('make way for the one that is held, which stays', () => {
    const held = aNode({ _id: 'held', groupId: 'g', position: { x: 30, y: 10 } }, { fixed: true });
    const others = many(60, (i) => aNode({ _id: `t${i}`, groupId: 'g' }));
    new Packed().setNodes([held, ...others]).calculateLayout();
    expect(placesOf([held])).toEqual([[30, 10]]);
    expect(worstOverlap([held, ...others])).toBeLessThanOrEqual(0);
  });

  // Each circle counts with 50 and a padding of 5, so two of them need 110. At a distance of 80
  // they lack 30: each moves by 15, or the free one by all 30. At the edge a centre cannot come
  // nearer than 55.
  test.each([
    ['part by half of the overlap each', [{ x: 1000 }, { x: 1080 }], [985, 1095]],
    ['leave all the way to the free one', [{ x: 1000, fixed: true }, { x: 1080 }], [1000, 1110]],
    ['stay when they just touch', [{ x: 1000 }, { x: 1110 }], [1000, 1110]],
    ['are kept on the canvas', [{ x: 20 }], [55]],
  ])('%s', (_, given, expected) => {
    const nodes = given.map(({ x, fixed = false }, i) => aNode({ _id: `${i}`, position: { x, y: 500 } }, { fixed }));
    const packed = new Packed().setNodes(nodes);
    packed.moveToCenter = false;
    packed.clipToBounds = true;
    // One step settles a single pair, and it starts from the centres that the records gave.
    packed.iterateLayout();
    expect(nodes.map(({ packedX }) => Math.round(packedX ?? NaN))).toEqual(expected);
  });
});

describe('a category', () => {
  const aCategory = (tasks: LayoutNode[], groups: LayoutNode[] = [], collapsed = false): GroupLayoutNode => {
    const category = { ...GroupLayout, collapsed };
    category.setTasks(tasks);
    category.setGroups(groups);
    category.calculateRadius();
    return category;
  };
  const inGroup = (_id: string) => aNode({ _id, groupId: 'g' });

  // Empty or collapsed, the base of 140 and the stroke of 28 make 168; an only sub-category adds
  // 60.
  test.each([
    ['is small when empty', [], [], false, 168],
    ['is small when collapsed', many(20, (i) => inGroup(`${i}`)), [], true, 168],
    ['leaves room around its only sub-category', [], [inGroup('a')], false, 228],
  ])('%s', (_, tasks, groups, collapsed, radius) => {
    expect(aCategory(tasks, groups, collapsed).getRadius()).toBe(radius);
  });

  test('holds what it contains, with its own centre in the middle', () => {
    const tasks = many(30, (i) => aNode({ _id: `t${i}`, groupId: 'g', position: { x: 400 + i, y: 90 } }));
    new Packed().setNodes(tasks).calculateLayout();
    const category = aCategory(tasks);
    // Read after the category was calculated, since that moves the centres of the tasks. The 50 is
    // the radius of a task.
    const furthest = Math.max(...tasks.map(({ packedX, packedY }) => Math.hypot(packedX ?? NaN, packedY ?? NaN) + 50));
    // The gap is 30, with a little room for rounding. The second bound makes sure that the circle
    // is also tight: thirty tasks need far more than the base radius.
    expect(furthest).toBeLessThanOrEqual(category.getInnerRadius() - 29.9);
    expect(furthest).toBeGreaterThan(category.getInnerRadius() - 31);
  });
});
