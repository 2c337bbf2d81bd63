/*
 * Checks `ViewLayout` by the places and radii that it writes into small trees of circles.
 * `picture` runs one update and returns the result by id. With a fresh layout it shows how a board
 * opens; with a shared one, what a change does to circles that already have a place.
 */
import { expect, test } from 'vitest';
import type { Point } from '../../canvas/math/vector';
import { type Placed, ViewLayout } from './view_layout';

/**
 * `order` is the id, so circles are sorted by their ids as strings.
 */
const aTask = (id: string, position: Point | null = null): Placed => ({
  id,
  order: id,
  position,
  x: 0,
  y: 0,
  r: 50,
  margin: 0,
});
const aGroup = (id: string, children: Placed[], position: Point | null = null): Placed => ({
  ...aTask(id, position),
  children,
});
/**
 * Counting from 100 keeps the ids equally long, so their order as strings is that of their
 * numbers.
 */
const some = (count: number, prefix: string): Placed[] =>
  Array.from({ length: count }, (_, i) => aTask(`${prefix}${100 + i}`));
const origin: Point = { x: 0, y: 0 };
const distance = (a: Point, b: Point): number => Math.hypot(a.x - b.x, a.y - b.y);
const all = (circles: Placed[]): Placed[] => circles.flatMap((circle) => [circle, ...all(circle.children ?? [])]);

/**
 * Only x and y are rounded. The circles passed in are changed too, and tests read them afterwards.
 */
function picture(top: Placed[], isAuto = false, layout = new ViewLayout()): Record<string, Point & { r: number }> {
  layout.update(top, isAuto);
  return Object.fromEntries(all(top).map(({ id, x, y, r }) => [id, { x: Math.round(x), y: Math.round(y), r }]));
}

/**
 * A function, because an update writes into the circles and sorts the arrays. The hard cases are a
 * task far out, two on the same point, and a loose one almost in the middle of category `c`.
 */
const aBoard = (): Placed[] => [
  aGroup('a', [...some(30, 'a'), aTask('far', { x: 4000, y: 0 }), aGroup('b', some(5, 'b'), { x: 0, y: 0 })]),
  aGroup('c', [aTask('c1', { x: 9, y: 9 }), aTask('c2', { x: 9, y: 9 })], { x: 6000, y: 6000 }),
  aTask('loose', { x: 6020, y: 6000 }),
  ...some(6, 'free'),
];

test.each([false, true])('no circles overlap, and each lies inside its category (auto layout: %s)', (isAuto) => {
  const top = aBoard();
  picture(top, isAuto);
  // `undefined` stands for the canvas, which has no edge to stay inside.
  for (const parent of [undefined, ...all(top)]) {
    const level = parent ? (parent.children ?? []) : top;
    const overlapping = level.filter((a) => level.some((b) => a !== b && distance(a, b) < a.r + b.r));
    // A child keeps at least 28 between its own edge and that of its category.
    const outside = level.filter((child) => parent && distance(parent, child) + child.r > parent.r - 28);
    expect([...overlapping, ...outside].map(({ id }) => id)).toEqual([]);
  }
});

test('the same records open with the same picture, whatever their order', () => {
  const reversed = aBoard().map((circle) => ({ ...circle, children: circle.children?.toReversed() }));
  expect(picture(reversed.toReversed())).toEqual(picture(aBoard()));
});

test.each([false, true])(
  'a task that changes its category leaves others in their places (auto layout: %s)',
  (isAuto) => {
    // Both drawings share this layout, since only its memory of the first can hold circles in
    // place in the second.
    const layout = new ViewLayout();
    const draw = (left: Placed[], right: Placed[]): ReturnType<typeof picture> =>
      picture([aGroup('l', left, { x: 3000, y: 3000 }), aGroup('r', right, { x: 5000, y: 3000 })], isAuto, layout);
    // The one-letter ids of the two categories are left out, and a shift of up to 1 is put down to
    // rounding.
    const movedBetween = (one: ReturnType<typeof picture>, other: typeof one): string[] =>
      Object.keys(one).filter((id) => id.length > 1 && distance(one[id] ?? origin, other[id] ?? origin) > 1);
    const before = draw(some(12, 'l'), some(7, 'r'));
    const after = draw(some(12, 'l').toSpliced(3, 1), [...some(7, 'r'), aTask('l103', { x: 150, y: 30 })]);
    // It closes the gap behind it with one or two of those that lay further out.
    expect(movedBetween(before, after).filter((id) => id.startsWith('r'))).toEqual([]);
    // `l103` itself counts as moved, so at most two others may follow.
    expect(movedBetween(before, after).length).toBeLessThan(4);
    expect(after['r']?.r).toBeGreaterThan(before['r']?.r ?? Infinity);
  },
);

test('on the bare canvas a circle stays where it was put, and those that nobody has placed stay too', () => {
  const before = picture(some(5, 't'));
  // Each picture has a new layout, so nothing is remembered: `t101` to `t104` stay because a seat
  // is still reckoned for `t100`. The extra `t105` is ignored by `toMatchObject`.
  const after = picture([aTask('t100', { x: 3000, y: 2000 }), ...some(6, 't').slice(1)]);
  expect(after).toMatchObject({ ...before, t100: { x: 3000, y: 2000 } });
  expect(picture([aTask('a'), aTask('b', { x: 6010, y: 6000 })])['b']).toMatchObject({ x: 6010, y: 6000 });
});

test('circles far apart are pulled together inside a category, and on the canvas by the auto layout', () => {
  const apart = (): Placed[] => [aTask('left', { x: 1000, y: 5000 }), aTask('right', { x: 9000, y: 5000 })];
  // A missing circle gives NaN, which fails each comparison.
  const gap = ({ left, right }: ReturnType<typeof picture>): number => (right?.x ?? NaN) - (left?.x ?? NaN);
  expect(gap(picture(apart()))).toBe(8000);
  // The precision of -1 allows a difference of less than 5, so 105 to 115 passes.
  expect(gap(picture(apart(), true))).toBeCloseTo(110, -1);
  // Left 8000 apart, the two would need a radius of more than 4000.
  expect(picture([aGroup('g', apart())])['g']?.r).toBeLessThan(175);
});
