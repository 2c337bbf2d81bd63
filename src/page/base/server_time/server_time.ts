let localClockAheadMs = 0;

/** Keeps how far the local clock is ahead of the service's. */
export function storeLocalServerTimeDifference(milliseconds: number): void {
  if (Number.isFinite(milliseconds)) localClockAheadMs = milliseconds;
}

/** The service's time: every stamp that goes into a record is taken from it. */
export const calculateServerTime = (): Date => new Date(Date.now() - localClockAheadMs);

/** The same as text, the form that records hold. */
export const serverNow = (): string => calculateServerTime().toISOString();
