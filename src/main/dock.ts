import type { Log } from './daily_log';
import type { Dock } from './platform/platform';

/** Shows how much is unread. Without a dock it is only logged. */
export function updateDockState(dock: Dock | undefined, log: Log, total: number, isBouncing: boolean): void {
  log.info(`update for badge ${total} ${isBouncing}`);
  dock?.setBadgeCount(total);
  if (isBouncing) dock?.bounce();
}
