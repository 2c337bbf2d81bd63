declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** The service has answered a request of this window. The job may be over already. */
    'exportJob:started': [exportJobId: string];
  }
}

export type {};
