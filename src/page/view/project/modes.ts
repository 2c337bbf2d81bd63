/*
 * Turns the id of a mode into the code that builds its view, and into an icon and a name. The
 * entries of the loader table fetch their module when asked for, not together with this one, and
 * then yield a function that takes the options and returns a view. The project view resolves the
 * asked name to an id, waits for that function and hands it the options. The Record types tie both
 * tables to the id list, so a new id does not compile until it has a loader and a look.
 */
import { i18n } from '../../../shared/i18n/current';
import type { SubView } from '../../base/halvoran/view';
import { lazy } from '../../base/lazy';
import type { FilterState } from '../../collection/filter_state';
import type { Project } from '../../model/project';
import type { FilterBar, ShellEntityManager } from '../app/contracts';
import type { SubHeaderSlots } from '../common/sub_header_slots';

export const modeIds = ['visual', 'column', 'list', 'gantt', 'archived', 'feed'] as const;
export type ModeId = (typeof modeIds)[number];

export interface ModeOptions {
  entityManager: ShellEntityManager;
  model: Project;
  filterState: FilterState;
  filterView: FilterBar | undefined;
  /** The places of the sub-header that a mode may fill with its own tools. */
  slots: SubHeaderSlots | undefined;
}

/** One way to show a board. It stands in the page before it is drawn. */
export interface ModeView extends SubView {
  setFilters?(filterState: FilterState): void;
  /** The room for it has changed. */
  refreshWaypoints?(): void;
  /** The presenter has selected a category, or none. */
  onGroupSelected?(groupId: string | null): void;
  maybeRenderOnboarding?(isReplay?: boolean): void;
}

/**
 * The loaded module is bound as the first argument, so the caller holds a function of the options
 * alone and need not know which class lies behind it.
 */
const mode = <M>(load: () => Promise<M>, make: (module: M, options: ModeOptions) => ModeView) =>
  lazy(async () => make.bind(undefined, await load()));

export const modes: Readonly<Record<ModeId, ReturnType<typeof mode>>> = {
  visual: mode(
    () => import('./visual'),
    ({ Visual }, options) => new Visual(options),
  ),
  column: mode(
    () => import('./column'),
    ({ Column }, options) => new Column(options),
  ),
  list: mode(
    () => import('../list/list'),
    ({ List }, options) => new List({ ...options, project: options.model, sortable: true }),
  ),
  gantt: mode(
    () => import('./gantt'),
    ({ BoardGantt }, options) => new BoardGantt(options),
  ),
  feed: mode(
    () => import('./project_feed'),
    ({ ProjectFeed }, options) => new ProjectFeed(options),
  ),
  archived: mode(
    () => import('../completed/completed'),
    ({ Completed }, options) => new Completed({ ...options, project: options.model }),
  ),
};

/** An unknown mode opens as the workflow. */
export const resolveMode = (asked: string): ModeId => modeIds.find((id) => id === asked) ?? 'column';

/**
 * The labels are functions, so the translation is looked up when a label is asked for and not once
 * when the module loads.
 */
export const modeLooks: Readonly<Record<ModeId, { icon: string; label: () => string }>> = {
  visual: { icon: 'canvas', label: () => i18n.getSingular('Canvas') },
  column: { icon: 'task-board', label: () => i18n.getSingular('Workflow') },
  list: { icon: 'list', label: () => i18n.getSingular('List') },
  gantt: { icon: 'gantt', label: () => i18n.getSingular('Gantt') },
  archived: { icon: 'archive', label: () => i18n.getSingular('Archived') },
  feed: { icon: 'history', label: () => i18n.getSingular('History') },
};
