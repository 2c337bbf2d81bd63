import { expect, test } from 'vitest';
import { freePlace, nearestTowards, overlaps, resized, snap } from './geometry';

const box = (x: number, y: number, width = 100, height = 50) => ({ x, y, width, height });

test.each([
  ['an edge to the same edge', box(203, 300), { x: -3, y: 0 }, 1],
  ['an edge to the opposite edge', box(96, 300), { x: 4, y: 0 }, 1],
  ['the middle to the middle', box(232, 300, 40), { x: -2, y: 0 }, 1],
  ['both ways at once', box(303, 98), { x: -3, y: 2 }, 2],
  ['nothing beyond its reach', box(210, 300), { x: 0, y: 0 }, 0],
])('A moving box snaps %s', (_, moving, by, guides) => {
  const snapped = snap(moving, [box(200, 100)], 5);
  expect([snapped.by, snapped.guides.length]).toEqual([by, guides]);
});

test.each([
  ['the opposite corner stays', { x: -1, y: -1 }, { x: -20, y: -10 }, false, box(-20, -10, 120, 60)],
  ['a side moves one way only', { x: 1, y: 0 }, { x: 30, y: 99 }, false, box(0, 0, 130, 50)],
  ['it stops at the least size', { x: -1, y: 1 }, { x: 500, y: -500 }, false, box(80, 0, 20, 20)],
  ['a picture keeps its proportions', { x: 1, y: 1 }, { x: 100, y: 0 }, true, box(0, 0, 200, 100)],
])('In a resize %s', (_, grip, by, keepsRatio, expected) => {
  expect(resized(box(0, 0), grip, by, { width: 20, height: 20 }, keepsRatio)).toEqual(expected);
});

test('Something new stays where it is wanted, or steps aside from what lies there', () => {
  const taken = [box(0, 0), box(120, 0)];
  expect(freePlace(box(0, 200), taken)).toEqual(box(0, 200));
  expect(taken.some((rect) => overlaps(rect, freePlace(box(10, 10), taken)))).toBe(false);
  // Whole in a section, or beside it
  const section = box(0, 0, 400, 300);
  expect(freePlace(box(100, 100), [], [section])).toEqual(box(100, 100));
  expect(overlaps(section, freePlace(box(390, 100), [], [section]))).toBe(false);
});

test('The neighbour in line beats a nearer one askew', () => {
  const others = Object.entries({ inLine: box(300, 0), askew: box(120, 120), behind: box(-120, 0) });
  expect(nearestTowards(box(0, 0), { x: 1, y: 0 }, others)).toBe('inLine');
  expect(nearestTowards(box(0, 0), { x: 0, y: -1 }, others)).toBeUndefined();
});
