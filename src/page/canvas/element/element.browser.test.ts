import { afterEach, beforeEach, expect, test } from 'vitest';
import { ArcPath } from './arc_path';
import { Circle } from './circle';
import type { Element } from './element';
import { Group } from './group';
import { Image } from './image';
import { Path } from './path';
import { restAll } from './rest';
import { SVG } from './svg';

let root: SVG;
beforeEach(() => {
  root = new SVG().size(2000, 2000);
  document.body.append(root.el);
});
afterEach(() => root.el.remove());

/** The middle of what is seen, and how large it is. */
function seen({ el }: Element): number[] {
  const { left, top, width, height } = el.getBoundingClientRect();
  return [left + width / 2, top + height / 2, width].map(Math.round);
}
const countTransforms = (): number => root.el.querySelectorAll('[transform]').length;

test('a drawing looks the same while it moves and at rest, when its places stand in the shapes', () => {
  const outer = new Group().appendTo(root).position(100, 50);
  const inner = new Group().appendTo(outer).position(30, 20);
  const disc = new Circle().radius(10).appendTo(inner).position(5, 5);
  const line = new Path().path('M-10 0A10 10 0 0 1 10 0L0 10Z').appendTo(inner);
  expect([seen(disc), countTransforms()]).toEqual([[135, 75, 20], 0]);

  outer.position(300, 200);
  expect([seen(disc), seen(line), countTransforms()]).toEqual([[335, 225, 20], [330, 220, 20], 1]);
  restAll();
  expect([seen(disc), seen(line), countTransforms()]).toEqual([[335, 225, 20], [330, 220, 20], 0]);

  outer.scale(0.5).rotate(90);
  expect([seen(disc), countTransforms()]).toEqual([[288, 218, 10], 1]);
  inner.switchTo(root);
  outer.scale(1).rotate(0).position(0, 0);
  inner.position(0, 0);
  restAll();
  expect([seen(disc), countTransforms()]).toEqual([[5, 5, 20], 0]);
});

test('in a large group that has moved, and keeps its transform, all else works as before', () => {
  const large = new Group().appendTo(root);
  const discs = Array.from({ length: 101 }, () => new Circle().radius(10).appendTo(large));
  large.position(100, 50);
  restAll();
  const small = new Group().appendTo(large).position(20, 20);
  const [disc = new Circle()] = discs;
  disc.switchTo(small).position(5, 5);
  small.position(40, 20);
  restAll();
  expect([seen(disc), countTransforms()]).toEqual([[145, 75, 20], 1]);
  small.switchTo(root);
  expect([seen(disc), countTransforms()]).toEqual([[45, 25, 20], 1]);
});

test('the way through nested places leads there and back', () => {
  const outer = new Group().appendTo(root).position(100, 50).scale(2).rotate(90);
  const inner = new Group().appendTo(outer).position(30, 20);
  const way = inner.getAbsoluteTransform();
  const there = way.transformVector({ x: 1, y: 0 });
  expect([there.x, there.y].map(Math.round)).toEqual([60, 112]);
  const back = way.invert().transformVector(there);
  expect([back.x, back.y]).toEqual([expect.closeTo(1), expect.closeTo(0)]);
  const alone = new Group();
  expect(alone.getParentTransform().transformVector({ x: 3, y: 4 })).toMatchObject({ x: 3, y: 4 });
});

test('settings chain and answer what was last set; sizes below 0 change nothing', () => {
  const disc = new Circle();
  expect([disc.visibility(), disc.opacity(), disc.el.attributes.length]).toEqual(['hidden', 1, 0]);
  expect(disc.radius(4).radius()).toBe(4);
  expect(() => disc.radius(-1)).toThrow(TypeError);
  expect([disc.radius(), disc.el.getAttribute('r')]).toEqual([4, '4']);
  expect(new Image().href('a.png').href('')).toBe('a.png');
  disc.deltaLimit = 1;
  expect(disc.position(5, 5).position(5.5, 5.5).position()).toMatchObject({ x: 5, y: 5 });
});

test('a text on a ring can start at its top and read either way', () => {
  const { el } = new ArcPath().radius(10).appendTo(root);
  if (!(el instanceof SVGPathElement)) throw new Error('A ring is a path');
  const length = el.getTotalLength();
  expect(length).toBeCloseTo(40 * Math.PI, 1);
  const tops = [0.25, 0.75].map((part) => el.getPointAtLength(length * part));
  expect(tops.map(({ x, y }) => [Math.round(x) + 0, Math.round(y)])).toEqual([
    [0, -10],
    [0, -10],
  ]);
});
