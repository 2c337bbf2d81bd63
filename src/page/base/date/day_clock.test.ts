import { afterEach, expect, it, vi } from 'vitest';
import { Events } from '../halvoran/events';
import { startDayClock } from './day_clock';

afterEach(() => {
  vi.useRealTimers();
});

it('tells of each new day once, at midnight and after a sleep', () => {
  vi.useFakeTimers({ now: new Date('2026-03-07T23:50:00') });
  const days: string[] = [];
  const note = (day: string): number => days.push(day);
  Events.on('day:changed', note);
  const stop = startDayClock();

  vi.advanceTimersByTime(10 * 60_000 - 1);
  expect(days).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(days).toEqual(['2026-03-08']);

  // Asleep: the clock goes on, the timers don't.
  vi.setSystemTime(new Date('2026-03-10T08:00:00'));
  vi.advanceTimersByTime(60_000);
  expect(days).toEqual(['2026-03-08', '2026-03-10']);

  vi.setSystemTime(new Date('2026-03-11T08:00:00'));
  Events.trigger('app:visibility', true);
  expect(days.at(-1)).toBe('2026-03-11');

  stop();
  vi.setSystemTime(new Date('2026-03-12T08:00:00'));
  vi.advanceTimersByTime(3_600_000);
  Events.trigger('app:visibility', true);
  expect(days).toHaveLength(3);
  expect(vi.getTimerCount()).toBe(0);
  Events.off('day:changed', note);
});
