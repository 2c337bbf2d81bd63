/*
 * Checks both debouncers on fake timers, so time passes only where a test advances it.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { debounce, debounceReduce } from './debounce';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('runs once after a pause, with what all calls brought', () => {
  const run = vi.fn<(ids: string[]) => void>();
  const gather = debounceReduce(run, 100, ([gathered], [ids]) => [[...gathered, ...ids]]);
  gather(['a']);
  vi.advanceTimersByTime(99);
  gather(['b', 'c']);
  // The call at 99 ms started the wait anew, so at 198 ms nothing has run; one more millisecond
  // completes its 100.
  vi.advanceTimersByTime(99);
  expect(run).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  gather(['d']);
  gather.flush();
  gather(['e']);
  // Drops `e` for good: the long wait afterwards adds no third run.
  gather.cancel();
  vi.advanceTimersByTime(1000);
  expect(run.mock.calls).toEqual([[['a', 'b', 'c']], [['d']]]);
});

it('keeps the last arguments alone when nothing combines them', () => {
  const run = vi.fn<(id: string) => void>();
  const last = debounce(run, 100);
  last('a');
  last('b');
  vi.advanceTimersByTime(100);
  expect(run.mock.calls).toEqual([['b']]);
});
