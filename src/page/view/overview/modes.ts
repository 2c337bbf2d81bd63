import type { SubView } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import type { FilterState } from '../../collection/filter_state';
import type { OrderTasksBy } from '../../model/project';
import type { DateAttribute } from '../../model/task_reader';
import type { FilterBar, ShellEntityManager } from '../app/contracts';
import type { SubHeaderSlots } from '../common/sub_header_slots';

export type PlannerModeId = 'zones' | 'gantt' | 'calendar' | 'list' | 'archived';

/** A mode is made anew when one of these changes, but for the filter. */
export interface PlannerModeOptions {
  entityManager: ShellEntityManager;
  filterState: FilterState;
  filterView: FilterBar | undefined;
  /** "create-entity-dropdown-wrapper" at the left of the sub-header. */
  slots: SubHeaderSlots | undefined;
  /** A user id, "anybody" or "nobody". */
  assignedUserId: string;
  orderTasksBy: OrderTasksBy;
  viewBy: DateAttribute;
  /** Outlasts the mode, so that its side column stays open for another person or order. */
  sidePanel: { isOpen: boolean };
}

/** One way to show a person's tasks. It stands in the page before it is drawn. */
export interface PlannerMode extends SubView {
  setFilters?(filterState: FilterState): void;
  /** The room for it has changed. */
  refreshWaypoints?(): void;
  maybeRenderOnboarding?(isReplay?: boolean): void;
}

const mode = <M>(load: () => Promise<M>, make: (module: M, options: PlannerModeOptions) => PlannerMode) =>
  lazy(async () => make.bind(undefined, await load()));

export const plannerModes: Partial<Record<PlannerModeId, ReturnType<typeof mode>>> = {
  zones: mode(
    () => import('../action_zone/action_zone'),
    ({ ActionZone }, options) => new ActionZone(options),
  ),
  gantt: mode(
    () => import('../action_zone/gantt'),
    ({ PlannerGantt }, options) => new PlannerGantt(options),
  ),
  calendar: mode(
    () => import('../schedule/schedule'),
    ({ Schedule }, options) => new Schedule(options),
  ),
  list: mode(
    () => import('./list'),
    ({ OverviewList }, options) => new OverviewList(options),
  ),
  archived: mode(
    () => import('../completed/completed'),
    ({ Completed }, options) => new Completed(options),
  ),
};

const modeByContent: Readonly<Record<string, PlannerModeId>> = {
  'overview-calendar': 'calendar',
  'overview-list': 'list',
  'overview-archived': 'archived',
};

/** What can't be shown opens as the zone board. */
export const modeOf = (viewName: string, { plannerView }: Readonly<Record<string, unknown>>): PlannerModeId =>
  modeByContent[viewName] ?? (plannerView === 'gantt' && plannerModes.gantt ? 'gantt' : 'zones');
