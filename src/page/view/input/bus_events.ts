export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** While a text has the focus, maps leave the keys to it. */
    'input:focus:change': [hasFocus: boolean];
  }
}
