/*
 * Stalls a page artificially by moving the faked clock while no timer runs, and counts how often
 * the watcher then reports that the computer woke.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { conf } from '../conf';
import { Events } from '../halvoran/events';
import { watchSleep } from './sleep';

it.each([
  ['linux-desktop', 30_000, 1],
  ['linux-desktop', 12_000, 0],
  // A tab behind others has its timers once a minute.
  ['web', 60_000, 0],
  ['web', 100_000, 1],
])('tells in %s after %i ms whether the page has slept or was only busy', (platform, pauseMs, times) => {
  vi.useFakeTimers();
  vi.spyOn(conf, 'platform', 'get').mockReturnValue(platform);
  const heard = vi.fn<() => void>();
  Events.on('computer:woke', heard);
  const stop = watchSleep();
  onTestFinished(() => {
    stop();
    Events.off('computer:woke', heard);
    vi.restoreAllMocks();
    vi.useRealTimers();
  });
  vi.advanceTimersByTime(60_000);
  expect(heard).not.toHaveBeenCalled();
  // This moves only the clock, so the next look, one second later, measures the jump plus 1000 ms:
  // 31,000 against the limit of 15,000 on the desktop, 61,000 against 75,000 on the web.
  vi.setSystemTime(Date.now() + pauseMs);
  vi.advanceTimersByTime(60_000);
  expect(heard).toHaveBeenCalledTimes(times);
});
