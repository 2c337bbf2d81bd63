import { isTimeZone } from '../../../shared/days';
import { PatchBuilder } from '../../../shared/protocol/patch_builder';
import { localTimeZone } from '../../base/date/today';
import { serverNow } from '../../base/server_time/server_time';
import { UserPresence } from '../../base/user/presence';
import type { App } from './app';

/** One minute before the person would count as offline. */
const waitMs = (UserPresence.INACTIVE_TIMEOUTS_IN_MINUTES.OFFLINE - 1) * 60_000;
/** For whoever types all day. */
const zoneWaitMs = 5000;

/** Of all clocks only this one goes on while the computer sleeps. It can be set back, too. */
const isOver = (ms: number, since: number): boolean => Math.abs(Date.now() - since) >= ms;

/** Tells from what somebody does that they are there, and by which clock they live. */
export class Activity {
  #lastToldAt = -Infinity;
  #zoneReadAt = -Infinity;

  constructor(private readonly app: App) {
    for (const type of ['mousemove', 'keydown', 'mousedown', 'touchstart'] as const) {
      app.listenToDom(document, type, () => this.updateUserLastActiveAt(), { passive: true });
    }
    // First of all: what the click or key itself does may hang on it, such as the next day of a task that repeats.
    for (const type of ['keydown', 'pointerdown'] as const) {
      app.listenToDom(document, type, () => this.#followTimeZone(), { passive: true, capture: true });
    }
  }

  updateUserLastActiveAt(): void {
    if (!isOver(waitMs, this.#lastToldAt)) return;
    this.#lastToldAt = Date.now();
    if (this.app.isOnline) this.#update('lastActiveAt', serverNow());
  }

  /** The next activity is told at once, as after a time without connection. */
  resetLastActiveAtThrottle(): void {
    this.#lastToldAt = -Infinity;
  }

  /**
   * The service reckons a person's days by their account. Where a window is used, there the person is; one that stands open elsewhere
   * says nothing.
   */
  #followTimeZone(): void {
    const { user } = this.app.entityManager;
    if (!user || !isOver(zoneWaitMs, this.#zoneReadAt)) return;
    this.#zoneReadAt = Date.now();
    const zone = localTimeZone();
    // A system that doesn't know where it is names no zone that counts.
    if (!user.isAnonUser() && user.get('timezone') !== zone && isTimeZone(zone)) this.#update('timezone', zone);
  }

  #update(field: 'lastActiveAt' | 'timezone', value: string): void {
    const { entityManager } = this.app;
    const { user: entity } = entityManager;
    if (!entity || entity.isRenderer()) return;
    entityManager.updateEntity({ entity, patches: new PatchBuilder().update(field, value).getPatches() });
  }
}
