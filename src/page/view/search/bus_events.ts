declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** A found whiteboard element is about to be opened. */
    'projectboard:search': [projectBoardItemId: string];
  }
}

export {};
