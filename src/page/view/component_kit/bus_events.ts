declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'paperBoardOptions:shown': [];
    /** A panel has come in at an edge of the open board. */
    'boardPanel:opened': [];
  }
}
export {};
