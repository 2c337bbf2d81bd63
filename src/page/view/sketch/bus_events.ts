export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** For the shell: the sheet that something would be lost with, if there is one. */
    'sketch:unsaved': [sheet: Element | undefined];
  }
}
