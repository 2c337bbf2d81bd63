import { updatePatch } from '../../shared/derive/change';
import { Collection, type Origin } from '../base/halvoran/collection';
import { settle, type Settling, willSettle } from '../base/halvoran/settle';
import type { Notification } from '../model/notification';
import type { EntityStore } from './entities';

/**
 * The notifications held here are only the newest: how many of all are undismissed is counted apart, from the number that the
 * service gives at the start. The three handlers keep the count; the controller attaches them to the collection's own events.
 */
export class CollectionNotification extends Collection<Notification> {
  #undismissedCount = 0;
  #toldCount = 0;
  /** The count is stored and shown: that is done once for all that arrives or is dismissed together. */
  readonly #telling: Settling = {
    tellSettled: () => {
      if (this.#toldCount === this.#undismissedCount) return;
      this.#toldCount = this.#undismissedCount;
      this.raise('change:undismissedNotificationCount', [this.#toldCount]);
    },
  };

  /** The newest first. */
  orderByTimestamp(): this {
    return this.sorted((notification) => notification.get('timestamp'), { isDescending: true });
  }

  filterByNew(): this {
    return this.filtered((notification) => !notification.isDismissed());
  }

  filterByDismissed(): this {
    return this.filtered((notification) => notification.isDismissed());
  }

  getFirstNotificationTimestamp(): string | undefined {
    return this.orderByTimestamp().first()?.get('timestamp');
  }

  getUndismissedCount(): number {
    return this.#undismissedCount;
  }

  setUndismissedCount(count: number): void {
    this.#undismissedCount = Math.max(0, count);
    settle(() => willSettle(this.#telling));
  }

  /** Older pages of the feed are loaded; only what the service sends by itself is new. */
  readonly onAddNotification = (notification: Notification, origin: Origin): void => {
    if (origin !== 'live' || notification.isDismissed()) return;
    this.setUndismissedCount(this.#undismissedCount + 1);
    notification.trigger('add:undismissed:new', notification);
  };

  readonly onChangeDismissed = (_notification: Notification, isDismissed: boolean): void => {
    this.setUndismissedCount(this.#undismissedCount + (isDismissed ? -1 : 1));
  };

  readonly onNotificationChangeTimestamp = (notification: Notification): void => {
    if (!notification.isDismissed()) notification.trigger('update:undismissed:timestamp', notification);
  };

  override onChangeDeleted(notification: Notification, isDeleted: unknown): void {
    super.onChangeDeleted(notification, isDeleted);
    if (isDeleted === true && !notification.isDismissed()) this.setUndismissedCount(this.#undismissedCount - 1);
  }

  /** Up to this time, here at once; the service does the same with those that aren't held here, so it is not told of each. */
  dismissAllNotifications(timestamp: string, entityManager: EntityStore): void {
    settle(() => {
      for (const entity of this.filterByNew()) {
        if (entity.get('timestamp') > timestamp) continue;
        entityManager.updateEntity({ entity, patches: [updatePatch('dismissed', true)], sendToServer: false });
      }
      this.setUndismissedCount(this.filterByNew().length);
    });
  }
}
