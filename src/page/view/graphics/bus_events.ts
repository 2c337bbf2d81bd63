declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** The canvas is to show this category. */
    'event:group:pan-to': [category: { groupId: string }];
    'event:canvas-onboarding-finished': [];
  }
}

export {};
