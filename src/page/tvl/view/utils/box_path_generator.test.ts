/*
 * Checks the outlines by reading them back as text: whole paths are compared where the exact
 * string matters, and elsewhere the numbers are pulled out of the path and measured against the
 * box. The cache outlives a single test, so the first test looks up a key that its own call has
 * just filled.
 */
import { expect, test } from 'vitest';
import { BoxPathGenerator } from './box_path_generator';

const near = ({ x, y }: { x: number; y: number }) => [expect.closeTo(x, 2), expect.closeTo(y, 2)];
const numbersOf = (path: string | undefined): number[] => (path?.match(/-?[\d.]+(?:e-?\d+)?/g) ?? []).map(Number);

test('an outline is drawn once for each shape, size and seed', () => {
  const path = BoxPathGenerator.getBoxPath('cloud', 130, 80, 123456);
  expect(BoxPathGenerator.cache.get('cloud-130,80-123456')).toBe(path);
  expect(BoxPathGenerator.generateCloudPath(130, 80, 123456)).toBe(path);
  expect(BoxPathGenerator.generateCloudPath(130, 80, 7)).not.toBe(path);
  expect(BoxPathGenerator.getBoxPath('box', 100, 50, 1)).toBe('M 0,0 L 100,0 L 100,50 L 0,50 Z');
  expect(BoxPathGenerator.getBoxPath('none')).toBe(BoxPathGenerator.generateRoundedPath(130, 80));
  // Objects inherit a `constructor`, so this name shows that just the table's own keys count as
  // shapes.
  expect([BoxPathGenerator.getBoxPath('star'), BoxPathGenerator.getBoxPath('constructor')]).toEqual([
    undefined,
    undefined,
  ]);
});

test('an oval begins at the left and runs over the top', () => {
  const at = (angle: number) => BoxPathGenerator.getPointOnSuperEllipse(100, 60, angle);
  expect([at(0), at(Math.PI / 2), at(Math.PI)].map(({ x, y }) => [x, y])).toEqual([
    near({ x: 0, y: 30 }),
    near({ x: 50, y: 0 }),
    near({ x: 100, y: 30 }),
  ]);
  const { x, y } = at(Math.PI / 4);
  expect([x < 50, y < 30]).toEqual([true, true]);
});

test('a speech bubble has a tail at its lower left when it is wide enough', () => {
  expect(BoxPathGenerator.generateSpeechPath(100, 80)).toBe(BoxPathGenerator.generateOvalPath(100, 80));
  const path = BoxPathGenerator.generateSpeechPath(130, 80);
  // The tail holds the only Q of the path; the two points before it are where the tail leaves the
  // oval and its tip.
  const [, from = '', tip = ''] = /L ([\d.,]+) L ([\d.,]+) Q/.exec(path) ?? [];
  const [startX = 0, startY = 0] = numbersOf(from);
  expect([startX, startY]).toEqual([expect.closeTo(23.6, 0), expect.closeTo(79.8, 0)]);
  const [tipX = 0, tipY = 0] = numbersOf(tip);
  // CALLOUT_HEIGHT is 6, and the tip hangs 2 lower.
  expect(tipY).toBeCloseTo(startY + 8, 6);
  expect(tipX).toBeLessThan(10);
});

test('a cloud has as many bumps as fit, each outside its chord', () => {
  const path = BoxPathGenerator.generateCloudPath(130, 80, 123456);
  const bumps = path.split('C ').slice(1).map(numbersOf);
  expect(bumps).toHaveLength(13);
  // A bump has six numbers, two control points and its end; the last end has to be the start.
  expect(numbersOf(path).slice(0, 2)).toEqual(bumps.at(-1)?.slice(4));
  expect(path).not.toMatch(/\.\d\d/);
  for (const [x = 0, y = 0] of bumps) expect(x > 10 && x < 120 && y > 10 && y < 70).toBe(false);
});

// At 18 the inner outline of the cloud shrinks to nothing, 18 - 2 * 9 = 0, so the smaller sizes
// test the fallback to an oval.
test.each([1, 12, 18, 20, 26, 27, 35, 45])('a box with sides of %d has every outline, without NaN', (size) => {
  for (const shape of ['cloud', 'oval', 'speech', 'stadium', 'parallelogram', 'flag', 'curlyBrackets']) {
    const path = BoxPathGenerator.getBoxPath(shape, size, size, 123456);
    expect(path).toMatch(/^M .+ Z$/);
    expect(path).not.toMatch(/NaN|Infinity|undefined/);
  }
});
