import type { RendererHooks } from '../../../shared/protocol/renderer';
import type { BoardKind } from '../../../shared/derive/permissions';
import type { EntityTab } from '../../base/entity_tab';
import type { View } from '../../base/halvoran/view';
import type { AnyEntity } from '../../collection/entities';
import type { FilterState } from '../../collection/filter_state';
import type { User } from '../../model/user';
import type { Service } from '../../sync/api/service';
import type { EntityManager } from '../../sync/entity_manager';

// What the shell asks of the views that fill it. All of them belong to other features.

export type ShellEntityManager = EntityManager<Service>;

/** What the content region shows; told on the bus after every change. */
export interface ContentRecord {
  typeId: string;
  /** The mode of a screen that has several. */
  viewName?: string;
  opts: Readonly<Record<string, unknown>>;
}

export type SyncState = 'sync-ok' | 'sync-syncing' | 'sync-offline';

/** A board of any kind, the planner, or nothing in particular. */
export type OpenPlace = { kind: BoardKind; id: string } | 'PLANNER' | undefined;

export interface ScreenEvents {
  /** A screen with several modes shows this one now. */
  'event:loadView': [mode: string];
  'view:rendered': [];
  /** It has all that it shows, and still can't show it: a notice takes its place. The error follows. */
  'view:failed': [];
}

/** A screen in the content region. */
export interface ContentView extends View<ScreenEvents> {
  readonly currentView?: string | undefined;
  readonly model?: AnyEntity | undefined;
  loadView?(mode: string, options?: Readonly<Record<string, unknown>>): void;
  /** There once a board can be drawn for an export. */
  readonly rendererHooks?: RendererHooks | undefined;
  /** The room for the screen has changed. */
  refreshWaypoints?(): void;
  maybeRenderOnboarding?(isReplay?: boolean): void;
  /** Gives the focus to its drawing area. */
  takeKeys?(): void;
}

export interface SubHeaderEvents {
  'view/project/load': [mode: string, leavesGuide?: boolean];
  'view/overview/load': [viewName: string, options?: Readonly<Record<string, unknown>>];
}

/** The row of tools under the header. */
export interface SubHeaderView extends View<SubHeaderEvents> {
  updateViewType?(type: 'canvas' | 'column'): void;
  updateProjectView?(mode: string): void;
  selectMenuItem?(viewName: string, options?: Readonly<Record<string, unknown>>): void;
  maybeRenderOnboarding?(isReplay?: boolean): void;
}

export interface HeaderView extends View {
  setHeaderContentView(view: View): void;
  setHeaderContentTitle(title: string, showHome?: boolean): void;
  showHeaderSections(): void;
  setSubHeaderView(view: SubHeaderView): void;
  getSubHeaderView(): SubHeaderView | undefined;
  removeSubHeaderView(): void;
  showSubHeaderView(): void;
  hideSubHeaderView(): void;
  setOpenEntity(kind?: string, id?: string): void;
  updateSyncIndicator(state: SyncState): void;
  updateForLastLoggedInUserPulse?(): void;
}

export interface FilterBarEvents {
  'filters:updated': [filterState: FilterState];
}

export interface FilterBar extends View<FilterBarEvents> {
  /** The record that was raised last; empty after a reset. */
  readonly filterState: FilterState;
  /** The people whom the assignee filter offers, in their order. */
  updateUsers(users: readonly User[] | { readonly models: readonly User[] }): void;
  /** The screen knows which tasks it could show. */
  setTasksShownCount(count: { shown: number; total: number }): void;
  disableTasksShownCount(): void;
  reset(): void;
  show(): void;
  hide(): void;
  showStatusFilter(): void;
  hideStatusFilter(): void;
  showAssigneesFilter(): void;
  hideAssigneesFilter(): void;
  showProjectsFilter(): void;
  hideProjectsFilter(): void;
  showPlannerFilter(): void;
  updateFilterControls(): void;
  updateActiveFilters(): void;
}

export interface PeopleSidebarView extends View<{ 'event:minimize': [] }> {
  setOpenEntity(kind?: string, id?: string): void;
  updateSyncIndicator?(state: SyncState): void;
  maybeRenderOnboarding?(key: string, isReplay?: boolean): void;
}

export type PeopleSidebarToggleView = View<{ click: [] }>;

export interface MenuSidebarView extends View {
  updateMenuListScroll(): void;
  /** The place that the person is at, marked in the list. */
  setCurrentContent?(typeId: string): void;
}

/** The details of one task, branch or whiteboard element. */
export interface DetailsView extends View {
  readonly model: AnyEntity;
  readonly activeTab?: EntityTab | undefined;
  readonly openProject?: string | undefined;
  readonly openPaper?: string | undefined;
  readonly openProjectBoard?: string | undefined;
  /** There while the open tab is one to write in: puts the caret into its field. */
  readonly enterField?: (() => void) | undefined;
  /** False while something unsent would be lost; the next question is answered with yes. */
  canClose?(): boolean;
  onClickDeleteEntity?(): void;
  showStartAtPickerPopover?(): void;
  showDueAtPickerPopover?(): void;
}
