import { afterEach, expect, it, vi } from 'vitest';
import { Events } from '../halvoran/events';
import { readClockSetting, storeLocalServerTimeDifference } from '../server_time/server_time';
import { startDayClock } from './day_clock';

afterEach(() => {
  vi.useRealTimers();
});

it('tells when the clock was set, until the service has been asked', () => {
  vi.useFakeTimers({ now: new Date('2026-03-07T12:00:00') });
  storeLocalServerTimeDifference(0);
  const heard = vi.fn<() => void>();
  Events.on('clock:set', heard);
  const stop = startDayClock();
  vi.advanceTimersByTime(60_000);
  expect(heard).not.toHaveBeenCalled();

  const setting = readClockSetting();
  vi.setSystemTime(new Date('2026-03-07T19:00:00'));
  vi.advanceTimersByTime(10_000);
  expect(heard).toHaveBeenCalledOnce();
  // Set while the question was on its way, it has to be asked again.
  storeLocalServerTimeDifference(0, setting);
  vi.advanceTimersByTime(10_000);
  expect(heard).toHaveBeenCalledTimes(2);
  storeLocalServerTimeDifference(0);
  vi.advanceTimersByTime(60_000);
  expect(heard).toHaveBeenCalledTimes(2);

  stop();
  Events.off('clock:set', heard);
});

it('tells when clocks here go by another time zone, for dates and times are read otherwise', () => {
  vi.useFakeTimers();
  const { TZ } = process.env;
  const heard = vi.fn<() => void>();
  Events.on('day:changed', heard);
  process.env['TZ'] = 'Europe/Berlin';
  const stop = startDayClock();
  vi.advanceTimersByTime(0);
  process.env['TZ'] = 'Europe/Paris';
  vi.advanceTimersByTime(10_000);
  expect(heard).toHaveBeenCalledOnce();
  stop();
  Events.off('day:changed', heard);
  if (TZ === undefined) delete process.env['TZ'];
  else process.env['TZ'] = TZ;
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
