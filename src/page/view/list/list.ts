/*
 * Shows a board's or a person's open tasks in three columns, one for each urgency. One shared
 * query fetches them in order, applies the filter and drops completed ones; the columns receive a
 * function that reads its value and pick their own urgency from it. The filter state lives here,
 * so a new filter passes through setFilters, which renews the query and then tells the columns'
 * groups. A tour that introduces the lists is started shortly after construction.
 */
import { i18n } from '../../../shared/i18n/current';
import { View } from '../../base/halvoran/view';
import { track } from '../../base/tracking/tracking';
import type { FilterState } from '../../collection/filter_state';
import { getAllOrderedTasks, getProjectOrderedTasks } from '../../model/list_positions/list_positions';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import { anybody } from '../../model/task_reader';
import type { UploadStore } from '../../sync/upload/attachments';
import { SharedQuery } from '../column/shared_query';
import { startTour } from '../onboarding/start_tour';
import { ListColumn } from './list_column';
import { allThemes } from './task_look';

export interface ListOptions {
  entityManager: UploadStore;
  filterState: FilterState;
  /** Without a board: whose tasks are shown; also "anybody" and "nobody". */
  assignedUserId?: string | undefined;
  /**
   * Takes precedence: with a project the query goes by its id, and assignedUserId is not read.
   */
  project?: Project | undefined;
  sortable?: boolean | undefined;
}

/** Tasks in three columns by their urgency: those of one board, or those of one person. */
export class List extends View {
  readonly #columns: readonly ListColumn[];
  readonly #tasks: SharedQuery<readonly Task[]>;
  /**
   * Kept apart from the options because setFilters replaces it; the query reads it each time it
   * runs.
   */
  #filterState: FilterState;

  constructor(private readonly options: ListOptions) {
    super();
    const { entityManager, project, sortable = false } = options;
    this.el.className = 'scroller urgency-lists';
    this.#filterState = options.filterState;
    this.#tasks = new SharedQuery(this, entityManager, () => this.#query());
    // Themes are handed on for a board; without a project supportedThemes is undefined.
    const shared = {
      entityManager,
      project,
      sortable,
      supportedThemes: project && allThemes,
      // A function and not the value itself, so that a column which asks again after a clear gets
      // the new result.
      getTasks: () => this.#tasks.value,
    };
    // The order here is the order on screen, from NORMAL to VHIGH. The urgency also serves as the
    // name under which the column is added as a child view.
    this.#columns = (['NORMAL', 'HIGH', 'VHIGH'] as const).map((urgency) =>
      this.addView(urgency, new ListColumn({ ...shared, urgency })),
    );
    this.el.append(...this.#columns.map(({ el }) => el));
    this.after(0, () => this.maybeRenderOnboarding());
  }

  override render(): this {
    for (const column of this.#columns) column.render();
    return this;
  }

  setFilters(filterState: FilterState): void {
    this.#filterState = filterState;
    // Has to come after the new state is stored and before the groups hear of it; otherwise a
    // group could be handed tasks that were picked by the old filter.
    this.#tasks.clear();
    for (const { group } of this.#columns) group.setFilters(filterState);
  }

  /** The room has changed: the selected card may have gone under the details. */
  refreshWaypoints(): void {
    for (const { group } of this.#columns) group.showSelected();
  }

  #query(): readonly Task[] {
    // With neither a project nor a user id, the tasks of anybody are listed.
    const { entityManager, project, assignedUserId: userId = anybody } = this.options;
    const order = { entityManager, taskAttribute: 'urgency' } as const;
    const tasks = project
      ? getProjectOrderedTasks({ ...order, projectId: project.id })
      : getAllOrderedTasks({ ...order, userId });
    return tasks.filterByState(this.#filterState).filterByNotCompleted().models;
  }

  maybeRenderOnboarding(replaying = false): void {
    // Reads `tour`, which is assigned further down, so it may run only once startTour has
    // returned: reading a const before its assignment throws. startTour may also return nothing,
    // hence the optional call.
    const onRender = (): void => {
      track('OB view [urgency lists]');
      tour?.markAsSeen();
    };
    const tour = startTour(this, {
      entityManager: this.options.entityManager,
      seenInfoMessageKey: 'WEBAPP_ONBOARDING_URGENCY_LISTS',
      replaying,
      steps: {
        INTRO: {
          onRender,
          bubbles: [
            {
              animationDataKey: 'onboardingUrgencyListsIntro',
              colour: 'blue',
              class: 'waits-for-details',
              title: i18n.getSingular('Here are your Urgency Lists'),
              text: `<p>${i18n.getSingular('Stay on top of changing priorities with a flexible focus on your most urgent tasks.')}</p>`,
              actionButtons: [{ text: i18n.getSingular('Got it'), onClick: () => this.removeView('onboarding') }],
              position: { x: { align: 'center' }, y: { align: 'center' } },
              contentPercent: { top: 42, width: 62, height: 40 },
              baseResizePercent: 92,
            },
          ],
        },
      },
    });
  }
}
