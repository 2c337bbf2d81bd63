import type { SlideRequest } from '../../tvl/handler/presenter_handler';

/** The canvas selects exactly these elements. */
export interface SelectionRequest {
  ids: readonly string[];
  /** Zooms so that they fill the window. */
  fit?: boolean | undefined;
  animate?: boolean | undefined;
}

/** What becomes of a board that is made from a whiteboard. */
export interface CreateOptions {
  prefillUsers?: boolean;
  openBoard?: boolean;
  openTaskBar?: boolean;
}

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    'projectboard:selectionChange': [ids: readonly string[]];
    'projectBoard:zoomChanged': [zoom: { scale: number }];
    'projectBoard:paste_start': [];
    'projectBoard:paste_end': [];
    'projectboard:multiSelectMode:enter': [];
    'projectboard:multiSelectMode:exit': [];
    'projectboard:autocenter:update': [isOn: boolean];
    'deleteConfirmation:closed': [isConfirmed: boolean];
    'presenter:requestSelection': [request: SelectionRequest | SlideRequest];
    'event:new-paper': [options?: CreateOptions];
    'event:new-project': [options?: CreateOptions];
    'event:new-project-board': [options?: CreateOptions];
    'event:watch-whiteboards-video': [event?: Event];
    [event: `event:task-bar:${string}:open-board`]: [board: { projectId: string }];
  }
}
