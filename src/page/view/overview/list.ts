/*
 * Shows one person's tasks as a `List`, which is made only once `TaskLoad` has tasks. The
 * constructor starts the load; until the list exists, the template has just the state of the load
 * to draw.
 */
import { html, type TemplateResult } from 'lit-html';
import { View } from '../../base/halvoran/view';
import type { FilterState } from '../../collection/filter_state';
import { List } from '../list/list';
import type { PlannerMode, PlannerModeOptions } from './modes';
import { askingFor, TaskLoad } from './task_load';

/** The urgency lists of one person over all boards. */
export class OverviewList extends View implements PlannerMode {
  readonly #load: TaskLoad;
  #filterState: FilterState;
  #list: List | undefined;

  constructor(private readonly options: PlannerModeOptions) {
    super();
    const { entityManager, assignedUserId } = options;
    this.el.className = 'overview-list';
    this.#filterState = options.filterState;
    const request = { ...askingFor(assignedUserId, 'assignedUserId'), includeTasksWithoutProjects: true };
    this.#load = new TaskLoad(this, {
      entityManager,
      what: 'assigned',
      isOwn: assignedUserId === entityManager.user?.id,
      ask: (done) => entityManager.getAPI().getAllTasks(request, done),
    });
    // Comes last, since `render` reads `#load` and may be called from here on.
    this.#load.start();
  }

  setFilters(filterState: FilterState): void {
    // Kept as well as passed on: a list that is made later starts with it.
    this.#filterState = filterState;
    this.#list?.setFilters(filterState);
  }

  refreshWaypoints(): void {
    this.#list?.refreshWaypoints();
  }

  override render(): this {
    // Once the list exists, a render redraws this view's own template and doesn't make the list
    // again.
    if (this.#list || !this.#load.hasTasks) return super.render();
    const { entityManager, assignedUserId } = this.options;
    this.#list = this.addView('list', new List({ entityManager, assignedUserId, filterState: this.#filterState }));
    super.render();
    // Follows `super.render()`, which draws the slot that the list stands in.
    this.#list.render();
    return this;
  }

  protected override template(): TemplateResult {
    return html`${this.#load.drawState()}${this.slot('list')}`;
  }
}
