import { expect, it } from 'vitest';
import { planCopy } from './picture_copy';

const medium = { id: 'medium', size: 600, urlProperty: 'mediumUrl' };
const thumbnail = { id: 'thumbnail', size: 256, forceSquare: true, urlProperty: 'thumbnailUrl' };

it.each([
  [medium, 1000, 1000, [600, 600], [0, 0, 1000, 1000]],
  [medium, 2000, 1000, [1200, 600], [0, 0, 2000, 1000]],
  [medium, 800, 500, [600, 375], [0, 0, 800, 500]],
  [medium, 500, 400, [500, 400], [0, 0, 500, 400]],
  [medium, 9000, 3, [600, 1], [0, 0, 9000, 3]],
  [thumbnail, 2000, 1000, [256, 256], [500, 0, 1000, 1000]],
  [thumbnail, 200, 100, [200, 200], [50, 0, 100, 100]],
  [thumbnail, 300, 200, [200, 200], [50, 0, 200, 200]],
  [thumbnail, 100, 100, [100, 100], [0, 0, 100, 100]],
  [thumbnail, 1000, 1000, [256, 256], [0, 0, 1000, 1000]],
])('plans the $id copy of a picture of %i by %i pixels', (size, width, height, copy, part) => {
  const plan = planCopy({ width, height }, size);
  expect([plan.width, plan.height]).toEqual(copy);
  expect([plan.part.x, plan.part.y, plan.part.width, plan.part.height]).toEqual(part);
});
