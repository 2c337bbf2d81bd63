/*
 * Checks the geometry of the rings and what a drag on them comes to, with numbers small enough to
 * work out by hand. Trees written as nested objects become paper items, which `buildRings` lays
 * out as segments. The tests then look segments up by name and pass them, or a pointer position in
 * turns and radius, to the functions for lookup, moving and resizing. Layouts are built anew
 * inside the tests, so none depends on the order in which they run.
 */
import { describe, expect, test } from 'vitest';
import { PaperItem } from '../../model/paper_item';
import { type Arc, isReversed, outlineOfMany, type Polar, rectOf } from './arcs';
import { findPair, findSnap, getCursorBasedOnAngle, listPositionBetween, previewOf, resized } from './drags';
import { buildRings, getAdjacentNode, getMiddleChild, nextInRing, nodeAt, type RingNode } from './rings';

/** A number is the importance of a leaf. */
type Tree = { [name: string]: Tree | number };

/**
 * Names double as ids, so a name may occur only once in a tree, and `centre` is taken by the root.
 * `make` calls itself for the children and fills the map on the way; as it is an argument of
 * `buildRings`, the map is complete before the layout asks for children.
 */
function ringsOf(tree: Tree, depthLimit = 3) {
  const children = new Map<string, PaperItem[]>();
  const make = (_id: string, below: Tree | number, listPosition: number): PaperItem => {
    const entries = typeof below === 'number' ? [] : Object.entries(below);
    // The order in which they are held says nothing.
    children.set(_id, entries.map(([name, each], at) => make(name, each, at)).toReversed());
    // Parents get 9, far from the sums of their leaves here, so a layout that counted it would
    // give other angles.
    return new PaperItem({
      _id,
      paperId: 'map',
      type: 'node',
      listPosition,
      importance: typeof below === 'number' ? below : 9,
    });
  };
  const nodes = buildRings(make('centre', tree, 0), (id) => children.get(id) ?? [], depthLimit);
  const get = (name: string): RingNode => {
    const node = nodes.find(({ id }) => id === name);
    if (!node) throw new Error(`There is no ${name}`);
    return node;
  };
  return { nodes, get };
}

const spanOf = ({ x, dx }: Arc): number[] => [x, dx].map((turn) => Number(turn.toFixed(4)));
/** In the middle of a ring. */
const at = (turn: number, ring: number): Polar => ({ turn, radius: 120 * ring + 60 });
/**
 * By turns: soup 0 to 0.25, bread to 0.5, tea to 0.75, music to 1. Music has no children, so the
 * second ring is empty from 0.75 on.
 */
const party = { food: { soup: 1, bread: 1 }, drinks: { tea: 1 }, music: 1 };

describe('the rings', () => {
  test('leaves share the circle by importance; that of a parent does not count', () => {
    const { get } = ringsOf({ a: 1, b: { c: 0.5, d: 2.5, e: 0 } });
    // The leaves add up to 4: `a` gets 1/4, `c` 0.5/4 and `d` 2.5/4, while `b` spans its children.
    // `e` has no width but still a place, at the end.
    expect(['centre', 'a', 'b', 'c', 'd', 'e'].map((name) => spanOf(get(name)))).toEqual([
      [0, 1],
      [0, 0.25],
      [0.25, 0.75],
      [0.25, 0.125],
      [0.375, 0.625],
      [1, 0],
    ]);
  });

  test('importances that are all zero, or no numbers, give angles all the same', () => {
    expect(spanOf(ringsOf({ a: 0, b: 0 }).get('b'))).toEqual([0, 0]);
    expect(spanOf(ringsOf({ a: Number.NaN, b: 1 }).get('b'))).toEqual([0.5, 0.5]);
  });

  test('one more level opens the first thin ring and moves the others outwards', () => {
    const chain = { a: { b: { c: { d: 1 } } } };
    const radii = (limit: number) => ringsOf(chain, limit).nodes.map(({ y, dy }) => Math.round(y + dy));
    // These are outer edges. With a limit of 3, `c` and `d` are thin, 12 units each; with 4, `c`
    // takes a full 120 and pushes `d` out to 490.
    expect([radii(3), radii(4)]).toEqual([
      [118, 238, 358, 370, 382],
      [118, 238, 358, 478, 490],
    ]);
  });

  test('the ring closes on itself, however the shares add up', () => {
    for (let count = 2; count < 40; count++) {
      // Shares such as 1/3 and 1/4 are inexact in binary, so the last end may miss a full turn by
      // a rounding error.
      const leaves = Array.from({ length: count }, (_, index) => [`n${index}`, 1 / (index + 3)]);
      const { nodes, get } = ringsOf(Object.fromEntries(leaves));
      const [first, last] = [get('n0'), get(`n${count - 1}`)];
      expect([getAdjacentNode(nodes, first, 'before')?.id, getAdjacentNode(nodes, last, 'after')?.id]).toEqual([
        last.id,
        'n0',
      ]);
    }
  });

  test('only what touches is adjacent, while the keys cross a gap', () => {
    const { nodes, get } = ringsOf(party);
    // Bread and tea touch at 0.5 though their parents differ.
    expect([getAdjacentNode(nodes, get('bread'), 'after')?.id, getAdjacentNode(nodes, get('tea'), 'after')]).toEqual([
      'tea',
      undefined,
    ]);
    expect([nextInRing(nodes, get('tea'), 1)?.id, nextInRing(nodes, get('soup'), -1)?.id]).toEqual(['soup', 'tea']);
    expect(getMiddleChild(get('food'))?.id).toBe('soup');
  });

  test.each([
    [0.3, 0, 'centre'],
    [0.3, 2, 'bread'],
    [-0.7, 2, 'bread'],
    [0.9, 1, 'music'],
    [0.9, 2, undefined],
  ])('at %f turns in ring %i stands %s', (turn, ring, name) => {
    expect(nodeAt(ringsOf(party).nodes[0], at(turn, ring))?.id).toBe(name);
  });

  // Exactly 0.25 and 0.75 are not reversed, since the comparison is strict, with a small margin
  // for rounding.
  test.each([
    [0.25, false],
    [0.26, true],
    [0.75, false],
    [-0.4, true],
    [-0.1, false],
    [2.5, true],
  ])('text around %f turns is reversed: %s', (middle, reversed) => {
    expect(isReversed({ x: middle - 0.05, dx: 0.1, y: 120, dy: 120 })).toBe(reversed);
  });

  test('a segment reaches as far as its bulge, turned or not', () => {
    // The arc crosses 0.25, where the outer edge reaches 200; its corners alone would reach only
    // about 190.
    const right = rectOf({ x: 0.2, dx: 0.2, y: 100, dy: 100 });
    expect([right.x + right.width, rectOf({ x: -0.4, dx: 0.3, y: 100, dy: 100 }).x]).toEqual([200, -200]);
  });

  test('fine pieces that touch are drawn as one', () => {
    // Each piece is about 0.57 units wide, below the 2.5 that would be drawn alone. The jump of
    // 0.2 turns in the middle splits them into two runs, hence two `M` commands.
    const pieces = Array.from({ length: 2000 }, (_, index) => ({
      x: index / 4000 + (index < 1000 ? 0 : 0.2),
      dx: 1 / 4000,
      y: 360,
      dy: 8,
    }));
    expect(outlineOfMany(pieces).match(/M/g)).toHaveLength(2);
  });
});

describe('moving', () => {
  // In the first ring an edge catches a drop within about 0.012 turns, so 0.017, 0.265 and 0.483
  // miss the edges of food but lie within 0.02 of where a child begins or ends.
  test.each([
    ['the first edge of a first child', 'music', 0.002, 2, 'food: - soup'],
    ['the edge between two', 'music', 0.248, 2, 'food: soup bread'],
    ['the last edge of a last child', 'music', 0.498, 2, 'food: bread -'],
    ['a leaf', 'tea', 0.87, 1, 'music: - -'],
    ['a parent, near its first child', 'music', 0.017, 1, 'food: - soup'],
    ['a parent, near where two children meet', 'music', 0.265, 1, 'food: soup bread'],
    ['a parent, near the end of its last child', 'music', 0.483, 1, 'food: bread -'],
    ['the middle, across twelve o’clock', 'tea', 0.995, 0, 'centre: - food'],
    ['a parent, far from all edges', 'music', 0.12, 1, undefined],
    ['where it stands already', 'soup', 0.252, 2, undefined],
    ['its own child', 'food', 0.12, 2, undefined],
    ['the background', 'food', 0.9, 2, undefined],
  ])('a drop on %s', (_, moving, turn, ring, place) => {
    const { nodes, get } = ringsOf(party);
    const snap = findSnap(nodes[0], at(turn, ring), 3, get(moving));
    expect(snap && `${snap.parent.id}: ${snap.previous?.id ?? '-'} ${snap.next?.id ?? '-'}`).toBe(place);
  });

  test.each([
    [undefined, 3072, 1536],
    [undefined, 0, -1024],
    [3072, undefined, 6144],
    [-2048, undefined, -1024],
    [-1024, 0, -512],
    [undefined, undefined, 1024],
  ])('between the positions %s and %s lies %i', (previous, next, position) => {
    expect(listPositionBetween(previous, next)).toBe(position);
  });

  test('a narrow neighbour that makes room keeps a size', () => {
    const { get } = ringsOf({ a: 0.001, b: 1 });
    // Room is wanted for about 0.012 turns on either side. `b` gives that in full, but `a` has
    // only about 0.001 and gives half.
    const { gap, neighbours } = previewOf({ parent: get('centre'), previous: get('a'), next: get('b') });
    const [a, b] = neighbours.values();
    expect(a?.dx).toBeCloseTo(get('a').dx / 2, 9);
    expect([gap.x, gap.x + gap.dx]).toEqual([expect.closeTo(a?.dx ?? 0, 9), expect.closeTo(b?.x ?? 0, 9)]);
  });
});

describe('resizing', () => {
  // 0.001 and 0.999 grip the same edge from either side of twelve o'clock, and the pair comes out
  // in clockwise order both times.
  test.each([
    [0.001, 1, 'music food'],
    [0.999, 1, 'music food'],
    [0.501, 2, 'bread tea'],
    [0.749, 2, undefined],
    [0.1, 1, undefined],
  ])('at %f turns in ring %i the edge is that of %s', (turn, ring, names) => {
    expect(
      findPair(ringsOf(party).nodes, at(turn, ring), 3)
        ?.map(({ id }) => id)
        .join(' '),
    ).toBe(names);
  });

  test('the pair keeps its importance, and neither vanishes', () => {
    const { get } = ringsOf({ a: 2, b: 1, c: 7, d: 0.05, e: 0.05 });
    const pair = [get('a'), get('b')] as const;
    expect(resized(pair, get('b').dx / 2).importances).toEqual([expect.closeTo(2.5), expect.closeTo(0.5)]);
    // Moves of three turns are clamped: the smaller one keeps 0.1 radians, which is 0.0159 turns.
    expect([resized(pair, 3).arcs[1].dx, resized(pair, -3).arcs[0].dx]).toEqual([
      expect.closeTo(0.0159, 4),
      expect.closeTo(0.0159, 4),
    ]);
    // Together these two have less than twice that minimum, so the smaller keeps a quarter of
    // their sum instead: 0.025 of 0.1.
    expect(resized([get('d'), get('e')], 1).importances).toEqual([expect.closeTo(0.075, 6), expect.closeTo(0.025, 6)]);
  });

  test('the cursor lies across the edge', () => {
    // Edges half a turn apart share a cursor, so 3.2 radians gives the same as 0.1. The negative
    // angle wraps into the last twelfth, which falls back to `ew`.
    const cursors = [0.1, 0.6, 1.6, 2.2, 3.2, 3.8, 4.7, 5.5, -0.3].map((radians) =>
      getCursorBasedOnAngle(radians / 2 / Math.PI),
    );
    expect(cursors.join(' ').replaceAll('-resize', '')).toBe('ew nwse ns nesw ew nwse ns nesw ew');
  });
});
