export {};

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** For the shell: the sheet that something would be lost with, if there is one. */
    'sketch:unsaved': [sheet: Element | undefined];
    /** What a panel is about has been deleted by somebody else: a sketch that was opened from it has no place to go. */
    'sketch:homeless': [panel: Element];
  }
}
