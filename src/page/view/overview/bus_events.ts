/*
 * Adds three events to the `BusEvents` interface by declaration merging, each carrying one value;
 * nothing here runs by itself.
 */
import type { OrderTasksBy } from '../../model/project';
import type { DateAttribute } from '../../model/task_reader';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** A user id, "anybody" or "nobody". */
    'overview:changeSelectedUserId': [userId: string];
    'overview:changeOrderTasksBy': [order: OrderTasksBy];
    'overview:changeScheduleViewBy': [viewBy: DateAttribute];
  }
}
