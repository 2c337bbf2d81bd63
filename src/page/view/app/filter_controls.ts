import type { FilterBar } from './contracts';

/** Which controls of the filter bar serve a screen. */
export interface FilterControls {
  status: boolean;
  assignees: boolean;
  /** Shown when not given. */
  projects?: false;
  /** Left as it is when not given. */
  planner?: true;
}

/** Without controls the bar is hidden. */
export function setFilterControls(filters: FilterBar, controls: FilterControls | undefined): void {
  if (!controls) {
    filters.reset();
    filters.hide();
    return;
  }
  filters.show();
  if (controls.projects === false) filters.hideProjectsFilter();
  else filters.showProjectsFilter();
  if (controls.status) filters.showStatusFilter();
  else filters.hideStatusFilter();
  if (controls.assignees) filters.showAssigneesFilter();
  else filters.hideAssigneesFilter();
  if (controls.planner) filters.showPlannerFilter();
}
