import { expect, test } from 'vitest';
import { getPopoverPosition, missingRoom } from './placement';

test.each([
  ['right of a right branch', 300, 200, 1, 300, [410, 194]],
  ['left of it where the window ends', 700, 200, 1, 300, [385, 194]],
  ['left of a left branch', 500, 200, -1, 300, [185, 194]],
  ['right of it where the window ends', 100, 200, -1, 300, [220, 194]],
  ['never on the other side of the central idea', 700, 200, 0, 300, [690, 194]],
  ['above the lower edge', 300, 600, 1, 300, [410, 390]],
  ['with its top in sight when it is too tall', 300, 600, 1, 900, [410, 10]],
])('the panel stands %s', (_name, x, y, side, height, [left, top]) => {
  const anchor = { x, y, width: 100, height: 40 };
  const place = { anchor, side, zoom: 1, panel: { width: 300, height }, container: { width: 1000, height: 700 } };
  expect(getPopoverPosition(place)).toEqual({ x: left, y: top });
});

test.each([
  ['under the idea', 640, 900, 0],
  ['beside it', 1200, 500, 0],
  ['only when the map moves', 640, 500, 170],
  ['nowhere: the idea stays in sight', 400, 500, 140],
])('the chooser of a look has room %s', (_name, width, height, missing) => {
  const anchor = { x: width / 2 - 50, y: 200, width: 100, height: 60 };
  const place = { anchor, side: 0, zoom: 1, minimal: true, panel: { width: 380, height: 400 } };
  expect(missingRoom({ ...place, container: { width, height } })).toBe(missing);
});
