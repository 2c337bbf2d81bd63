import type { BusEvents } from './bus_events';
import { Emitter } from './emitter';

class EventBus extends Emitter<BusEvents> {
  /** Who raises an event on the bus learns of the failure; the handlers after it are not called. */
  protected override onError(error: unknown): void {
    throw error;
  }
}

/** The one bus of the page, through which modules talk that do not hold each other. */
export const Events = new EventBus();
