import type { Task } from '../../../model/task';

declare module '../../../base/halvoran/bus_events' {
  interface BusEvents {
    /** The signed-in user has made it in a create form. */
    'task/created': [task: Task];
    'change:preSelectedProject': [];
  }
}
