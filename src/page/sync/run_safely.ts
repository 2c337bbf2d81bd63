import { reportFailure } from '../base/error_reporting/error_reporting';

/**
 * For callbacks of screens, and for what sets them off: one that fails must not keep others, or the synchronisation, from going on.
 * Answers whether it succeeded.
 */
export function runSafely(callback: () => void): boolean {
  try {
    callback();
    return true;
  } catch (error) {
    reportFailure('EM: a callback failed', error);
    return false;
  }
}
