import { conf } from '../conf';
import { Events } from '../halvoran/events';
import { calculateServerTime, wasClockSet } from '../server_time/server_time';
import { localTimeZone, today } from './today';

const longestWaitMs = 10_000;
/** Longer than the page is ever busy. In an ordinary browser the timers of a tab that nobody looks at wait for up to a minute. */
const leastSleepMs = { program: 15_000, browser: 75_000 };

function msUntilMidnight(): number {
  const now = calculateServerTime();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).getTime() - now.getTime();
}

/**
 * Raises "day:changed" whenever `today()` has become another day, or clocks here go by another time zone, "clock:set" and
 * "computer:woke". Answers how to stop it.
 */
export function startDayClock(): () => void {
  const read = (): string => `${today()} ${localTimeZone()}`;
  let known = read();
  let timer: ReturnType<typeof setTimeout>;
  let dueAt = Infinity;
  const check = (): void => {
    clearTimeout(timer);
    // Timers stand still while the computer sleeps: one set for midnight could come hours late.
    const lateMs = Date.now() - dueAt;
    const waitMs = Math.min(msUntilMidnight(), longestWaitMs);
    dueAt = Date.now() + waitMs;
    timer = setTimeout(check, waitMs);
    if (lateMs > leastSleepMs[conf.platform === 'web' ? 'browser' : 'program']) Events.trigger('computer:woke');
    if (wasClockSet()) Events.trigger('clock:set');
    const now = read();
    if (now === known) return;
    known = now;
    Events.trigger('day:changed', today());
  };
  timer = setTimeout(check, 0);
  Events.on('app:visibility', check);
  return () => {
    clearTimeout(timer);
    Events.off('app:visibility', check);
  };
}
