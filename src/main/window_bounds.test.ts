import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Display } from './platform/platform';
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
const onSecond = { x: 2000, y: 100, width: 1600, height: 1000 };

test.each([
  ['without a stored place it fills the work area', undefined, [laptop], { x: 0, y: 0, width: 1440, height: 870 }],
  ['on a display that is there it stays', onSecond, [laptop, besideIt], onSecond],
  ['from a display that has gone it comes back', onSecond, [laptop], { x: 0, y: 30, width: 1440, height: 870 }],
])('the window: %s', (_case, stored, displays, expected) => {
  expect(placeWindow(stored, displays)).toEqual(expected);
});
