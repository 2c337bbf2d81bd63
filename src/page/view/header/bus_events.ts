export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** Closes the drop-downs of the header. */
    'menu/sidebar/main/close': [];
  }
}
