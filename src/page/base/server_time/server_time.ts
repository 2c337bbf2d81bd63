let localClockAheadMs = 0;

/** How the local clock stands to one that nobody can set, and that stands still while the computer sleeps. */
export const readClockSetting = (): number => Date.now() - performance.now();
let measuredIn = readClockSetting();
/** They drift apart by themselves, too. */
const unnoticedMs = 1000;

/** Keeps how far the local clock is ahead of the service's, and how that clock stood when the service was asked. */
export function storeLocalServerTimeDifference(milliseconds: number, setting = readClockSetting()): void {
  if (!Number.isFinite(milliseconds)) return;
  localClockAheadMs = milliseconds;
  measuredIn = setting;
}

/** Whether the local clock was set since then, or the computer has slept. */
export const wasClockSet = (): boolean => Math.abs(readClockSetting() - measuredIn) > unnoticedMs;

/** The service's time: every stamp that goes into a record is taken from it. */
export const calculateServerTime = (): Date => new Date(Date.now() - localClockAheadMs);

/** The same as text, the form that records hold. */
export const serverNow = (): string => calculateServerTime().toISOString();
