import { reportFailure } from '../base/error_reporting/error_reporting';

/** For callbacks of screens: one that fails must not keep others, or the synchronisation, from going on. */
export function runSafely(callback: () => void): void {
  try {
    callback();
  } catch (error) {
    reportFailure('EM: a callback failed', error);
  }
}
