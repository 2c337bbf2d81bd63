import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Display, Rectangle } from './platform/platform';
import { placeWindow, readWindowBounds, saveWindowBounds } from './window_bounds';

const folder = mkdtempSync(join(tmpdir(), 'zuvo-'));
const file = join(folder, 'windowBounds.json');
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['a small window is raised', '{"x":10,"y":-20,"width":300,"height":900}', { x: 10, y: -20, width: 500, height: 900 }],
  ['no JSON', '{"x":10,', undefined],
  ['no record', '[1,2,3,4]', undefined],
  ['a text for a number', '{"x":"10","y":0,"width":600,"height":600}', undefined],
  ['a missing side', '{"x":10,"y":0,"width":600}', undefined],
  ['no size', '{"x":0,"y":0,"width":0,"height":0}', undefined],
])('of a stored place with %s, the usable is taken', async (_case, text, expected) => {
  writeFileSync(file, text);
  expect(await readWindowBounds(file)).toEqual(expected);
});

test('a saved place is read again, and a missing one is none', async () => {
  expect(await readWindowBounds(join(folder, 'missing'))).toBeUndefined();
  const bounds = { x: 1, y: 2, width: 700, height: 800 };
  saveWindowBounds(file, bounds);
  expect(await readWindowBounds(file)).toEqual(bounds);
});

const laptop: Display = {
  bounds: { x: 0, y: 0, width: 1440, height: 900 },
  workArea: { x: 0, y: 30, width: 1440, height: 870 },
};
const besideIt: Display = {
  bounds: { x: 1440, y: 0, width: 1920, height: 1080 },
  workArea: { x: 1440, y: 0, width: 1920, height: 1080 },
};
const aboveIt: Display = {
  bounds: { x: -300, y: -1080, width: 1920, height: 1080 },
  workArea: { x: -300, y: -1050, width: 1920, height: 1050 },
};
const small: Display = {
  bounds: { x: 0, y: 0, width: 1024, height: 480 },
  workArea: { x: 0, y: 0, width: 1024, height: 480 },
};
const place = (x: number, y: number, width: number, height: number): Rectangle => ({ x, y, width, height });

test.each([
  ['on a display that is there', place(2000, 100, 1600, 900), [laptop, besideIt]],
  ['partly outside', place(900, 300, 900, 800), [laptop]],
  ['over two displays', place(100, 100, 2500, 700), [laptop, besideIt]],
  ['on a display above the first', place(-200, -1000, 1500, 900), [laptop, aboveIt]],
  ['over the whole display, with edges that nobody sees', place(1432, -8, 1936, 1096), [laptop, besideIt]],
])('a window stays %s', (_case, now, displays) => {
  expect(placeWindow(now, false, displays)).toBeUndefined();
});

test.each([
  ['whose display has gone', place(2000, 100, 1600, 600), [laptop], place(0, 30, 1440, 600)],
  ['from a larger display', place(100, 60, 1920, 1040), [laptop], place(0, 30, 1440, 870)],
  ['from a larger second display', place(1500, 20, 2500, 1300), [laptop, besideIt], place(1440, 0, 1920, 1080)],
  ['whose title is hardly in sight', place(1300, 700, 800, 600), [laptop], place(0, 30, 800, 600)],
  ['that is as small as it gets, but not small enough', place(0, 0, 1024, 500), [small], small.workArea],
])('a window %s is brought back whole', (_case, now, displays, expected) => {
  expect(placeWindow(now, false, displays)).toEqual(expected);
});

test('the first window fills the work area, unless the system has seen to it', () => {
  expect(placeWindow(place(10, 40, 1050, 850), true, [laptop, besideIt])).toEqual(laptop.workArea);
  expect(placeWindow(place(0, 54, 1440, 846), true, [laptop, besideIt])).toBeUndefined();
});
