export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** Asks the comment of this history record to be edited. */
    'taskComment:startEdit': [feedItemId: string];
  }
}
