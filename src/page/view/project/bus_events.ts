import type { OrderTasksBy } from '../../model/project';
import type { ModeId } from './modes';

declare module '../../base/halvoran/bus_events' {
  interface BusEvents {
    /** `remote`: the presenter has selected it. */
    'group:select': [selected: { groupId: string | null; remote?: boolean }];
    /** Another mode has been picked, and is about to be asked for. */
    'project:view:changed': [];
    'update:projectView': [mode: ModeId];
    'project:changeOrderTasksBy': [order: OrderTasksBy];
  }
}
