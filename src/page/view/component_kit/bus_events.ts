/**
 * Declares the event of the opened board menu, which carries no arguments.
 */
declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'paperBoardOptions:shown': [];
  }
}
/**
 * Makes this a module, as augmenting another one requires.
 */
export {};
