import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { serverNow } from '../../base/server_time/server_time';
import { UserPresence } from '../../base/user/presence';
import type { App } from './app';

/** One minute before the person would count as offline. */
const waitMs = (UserPresence.INACTIVE_TIMEOUTS_IN_MINUTES.OFFLINE - 1) * 60_000;

/** Tells that the person is there, seldom enough for somebody who types all day. */
export class Activity {
  #lastToldAt = -Infinity;

  constructor(private readonly app: App) {
    for (const type of ['mousemove', 'keydown', 'mousedown', 'touchstart'] as const) {
      app.listenToDom(document, type, () => this.updateUserLastActiveAt(), { passive: true });
    }
  }

  updateUserLastActiveAt(): void {
    const now = performance.now();
    if (now - this.#lastToldAt < waitMs) return;
    this.#lastToldAt = now;
    const { entityManager, isOnline } = this.app;
    const { user } = entityManager;
    if (!isOnline || !user || user.isRenderer()) return;
    const patches = new PatchBuilder().update('lastActiveAt', serverNow()).getPatches();
    entityManager.updateEntity({ entity: user, patches });
  }

  /** The next activity is told at once, as after a time without connection. */
  resetLastActiveAtThrottle(): void {
    this.#lastToldAt = -Infinity;
  }
}
