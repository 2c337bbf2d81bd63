import { Events } from '../halvoran/events';
import { calculateServerTime, wasClockSet } from '../server_time/server_time';
import { localTimeZone, today } from './today';

const longestWaitMs = 10_000;

function msUntilMidnight(): number {
  const now = calculateServerTime();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1).getTime() - now.getTime();
}

/**
 * Raises "day:changed" whenever `today()` has become another day, or clocks here go by another time zone, and "clock:set". Answers how
 * to stop it.
 */
export function startDayClock(): () => void {
  const read = (): string => `${today()} ${localTimeZone()}`;
  let known = read();
  let timer: ReturnType<typeof setTimeout>;
  const check = (): void => {
    clearTimeout(timer);
    // Timers stand still while the computer sleeps: one set for midnight could come hours late.
    timer = setTimeout(check, Math.min(msUntilMidnight(), longestWaitMs));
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
