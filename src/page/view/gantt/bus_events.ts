declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'gantt:loadedAllArchivedTasks': [];
  }
}

export {};
