/*
 * Pins down how page paths become app addresses, including the extra part on Android and paths
 * with two names to change.
 */
import { expect, test } from 'vitest';
import { toAppUrl } from './mobile';

test.each([
  ['/mindmaps/abc', 'iphone', 'halvoran://paper/abc'],
  ['/mindmaps/abc', 'android', 'halvoran://halvoran/paper/abc'],
  ['/projects/p1/tasks/t1', 'ipad', 'halvoran://project/p1/task/t1'],
  ['/branches/b1', 'ipad', 'halvoran://paperitem/b1'],
])('%s opens in the app of an %s', (path, device, url) => {
  expect(toAppUrl(path, device)).toBe(url);
});
