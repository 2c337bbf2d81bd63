import type { PaperView } from './paper';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** A board that was not held here has come from the service. */
    'event:board-loaded': [boardId: string];
    'paper:viewLoaded': [];
    /** The open map answers with "paper:returnedView". */
    'paper:requestView': [];
    'paper:returnedView': [view: PaperView];
    'paperDisplayOptions:setStyle': [styleId: string];
    'paperDisplayOptions:shown': [];
    'radial:focusChanged': [view: PaperView];
    'paper:toggleSpeedKeys': [];
    'paper:cleanUp': [];
    /** The sidebar of an item has been closed by its own button, or with its item. */
    'paper:sidebarClosed': [];
    'paper:freehandToggle': [];
    'presenter:previous': [];
    'presenter:next': [];
    'presenter:start': [];
    'presenter:stop': [];
    'presenter:fullScreen': [];
    /** While Shift is held. */
    'paper:multiSelectMode:enter': [];
    'paper:multiSelectMode:exit': [];
    /** The idea bank of a map has been requested. */
    'papers:toggleIdea': [];
    /** Auto-Focus has been switched. */
    'paper:collapse:changed': [isOn: boolean];
    /** The import that fills a new map has ended; the map knows the name of its own event. */
    [imported: `import:${string}`]: [];
  }
}
