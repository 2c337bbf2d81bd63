import type { Task } from '../../model/task';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** The list of this name has opened its form: there is one on a screen. */
    'columnGroup:renderInlineAddTask': [identifier: string];
    /** A card was dropped in the workflow. */
    'task/moved': [task: Task, move: { hasChangedGroup: boolean }];
  }
}
