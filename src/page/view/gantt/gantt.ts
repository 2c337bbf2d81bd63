/*
 * Holds the chart together with the filter, the order and the options that decide its rows, and
 * leaves the choice of tasks and parents to its subclasses. Every change of these goes through
 * `rebuild`, which gathers calls into one `#build` a frame; that build filters the tasks, hands
 * rows and links to the chart and renders. The first `render` starts it all through `#begin`, and
 * until then `rebuild` does nothing. Methods that need rows to be up to date flush a waiting build
 * first.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { i18n } from '../../../shared/i18n/current';
import type { UserDate } from '../../../shared/protocol/fields/user_date';
import { localTimeZone } from '../../base/date/today';
import { View } from '../../base/halvoran/view';
import { serverNow } from '../../base/server_time/server_time';
import { oncePerFrame } from '../../base/timing/throttle';
import { type FilterState, taskFilter } from '../../collection/filter_state';
import type { CollectionTask } from '../../collection/task';
import { GanttChart } from '../../kit/gantt/chart';
import { join, type Span } from '../../kit/gantt/scale';
import type { Landing } from '../../kit/gantt/tree';
import type { MenuItem } from '../../kit/menu';
import type { Dependency } from '../../model/dependency';
import type { Project } from '../../model/project';
import type { Task } from '../../model/task';
import type { ShellEntityManager } from '../app/contracts';
import { getSelection } from '../common/selection';
import type { SubHeaderSlots } from '../common/sub_header_slots';
import { openDetails } from '../common/open_details';
import { openExporter } from '../export/open_exporter';
import type { OnboardingStep } from '../onboarding/onboarding';
import { CreateEntityOptions } from './add_entity';
import { ArchivedTasks } from './archived';
import { Cells } from './cells';
import { drawControls } from './controls';
import { chartTimeOf, dateOfDay } from './dates';
import { followEdits } from './editing';
import { drawEmptyPlaceholder } from './empty_placeholder';
import { followChanges } from './live';
import { buildRows, type Parent, type Row, type TaskPlace } from './rows';
import type { SortOrder } from './sort_by';
import { GanttTour } from './tour';

export interface GanttOptions {
  entityManager: ShellEntityManager;
  filterState?: FilterState | undefined;
  /** The "New" button goes into its "create-entity-dropdown-wrapper". */
  slots?: SubHeaderSlots | undefined;
}

/**
 * Only the due date is required: a new milestone is given nothing else.
 */
export interface NewTask {
  startAt?: UserDate;
  dueAt: UserDate;
  parentId?: string | null;
  milestone?: boolean;
}

/** Tasks on a timeline. Its kinds say which tasks, under which parent rows, and what moving a row or adding a task means. */
export abstract class GanttView extends View {
  readonly entityManager: ShellEntityManager;
  readonly chart: GanttChart<Row>;
  /**
   * Read again by each build, so that the rows of one build share a zone even if the device has
   * moved to another.
   */
  timeZone = localTimeZone();
  filterState: FilterState;
  sortBy: SortOrder = 'CUSTOM';
  showUnscheduled = true;
  /** Whether the tray offers the options. */
  abstract readonly showGanttOptions: boolean;
  protected abstract readonly allowParentlessTasks: boolean;
  /** The instant that the range is made around while no row has dates. */
  protected abstract readonly blankGanttRangeStartDate: string;
  protected readonly archived: ArchivedTasks;
  readonly #slots: SubHeaderSlots | undefined;
  readonly #buildSoon = oncePerFrame(() => this.#build());
  readonly #tour = new GanttTour(this);
  /**
   * The items are fetched through a function because `canCreateTask` belongs to the subclass,
   * whose own fields aren't set yet while this one is.
   */
  readonly #addButton = new CreateEntityOptions(() => this.getCreateEntityOptions());
  /**
   * Set by the first render. It holds back rebuilds that filters or changed tasks ask for earlier.
   */
  #hasBegun = false;
  /** The task that was opened by a click here, until it is selected. */
  #openedId: string | undefined;
  /** How many tasks are hidden for want of dates, while the chart has no rows. */
  #empty: { hiddenCount: number } | undefined;

  constructor({ entityManager, filterState = {}, slots }: GanttOptions) {
    super();
    this.entityManager = entityManager;
    this.filterState = filterState;
    this.#slots = slots;
    this.chart = this.addView('chart', new GanttChart(new Cells(this)));
    this.chart.el.dataset['keepsDetails'] = '';
    this.archived = new ArchivedTasks(this, entityManager, () => this.rebuild());
    // A build still waiting for its frame must not run on a view that is gone.
    this.own(() => this.#buildSoon.cancel());
    this.listenTo(this.chart, 'zoom', () => this.requestRender());
    this.initTooltips();
    // These two come last, as they read `chart` and `entityManager` right away to listen to them.
    followEdits(this);
    followChanges(this);
  }

  // What its kinds decide

  /** Whether it would be among `getTasks`, if nothing were archived. */
  abstract isOwnTask(task: Task): boolean;
  abstract canCreateTask(): boolean;
  abstract showCreateTaskView(task: NewTask): void;
  abstract canMoveRow(row: Row): boolean;
  abstract moveRow(row: Row, landing: Landing): void;
  abstract getGanttExportEntityName(): string;
  protected abstract getTasks(): CollectionTask;
  protected abstract getParents(): readonly Parent[];
  protected abstract getDependencies(): readonly Dependency[];
  protected abstract getPlaceOf(task: Task): TaskPlace;

  canEditParents(): boolean {
    return false;
  }

  editParent(_id: string, _button: Element): void {}

  getOwnTourSteps(_tour: GanttTour): Record<string, OnboardingStep> {
    return {};
  }

  protected getClasses(): string {
    return '';
  }

  protected getCreateEntityOptions(): MenuItem[] {
    const isDisabled = !this.canCreateTask();
    // `now` has a fraction, which `dateOfDay` cuts off: 100.6 becomes day 100.
    const addMilestone = (): void => this.showCreateTaskView({ dueAt: dateOfDay(this.now), milestone: true });
    return [
      { icon: 'done', label: i18n.getSingular('New Task'), isDisabled, run: () => this.addTask() },
      { icon: 'milestone', label: i18n.getSingular('New Milestone'), isDisabled, run: addMilestone },
    ];
  }

  // For its screen and its parts

  /** On the chart. */
  get now(): number {
    // Counted in days on the local clock, so that noon ends in .5.
    return chartTimeOf({ date: serverNow(), hasTime: true }, this.timeZone);
  }

  setFilters(filterState: FilterState): void {
    this.filterState = filterState;
    this.rebuild();
  }

  setSortBy(order: SortOrder): void {
    this.sortBy = order;
    this.rebuild();
  }

  toggleShowUnscheduled(isShown: boolean): void {
    this.showUnscheduled = isShown;
    this.rebuild();
  }

  maybeRenderOnboarding(isReplay = false): void {
    this.#tour.start(isReplay);
  }

  /** Judges all rows anew, once before the next frame. */
  rebuild(): void {
    if (this.#hasBegun) this.#buildSoon();
  }

  /** Also one that has only just been made. */
  showRow(id: string): void {
    // Runs a waiting build at once; otherwise the chart wouldn't know the new row yet.
    this.#buildSoon.flush();
    this.chart.showRow(id);
  }

  /** The chart stays where it is: whoever clicks sees the task already. */
  openTask(task: Task, isByKey: boolean): void {
    // Remembered so that `selectTask` leaves the chart where it is when the selection of this task
    // comes back.
    this.#openedId = task.id;
    openDetails(task, isByKey);
  }

  selectTask(id: string | null, isAskedFor = false): void {
    this.chart.select(id ?? undefined);
    if (!id) return;
    // Brings the row into view only when that was asked for and the task wasn't opened from this
    // chart.
    if (isAskedFor && id !== this.#openedId) this.showRow(id);
    this.#openedId = undefined;
  }

  /** From today until tomorrow. */
  addTask(parentId: string | null = null): void {
    if (this.canCreateTask())
      this.showCreateTaskView({ parentId, startAt: dateOfDay(this.now), dueAt: dateOfDay(this.now + 1) });
  }

  getRangeFromGanttTasks(): Span {
    // Used only while the tree has no extent: the day in which the start instant falls, one day
    // long.
    const blank = Math.floor(chartTimeOf({ date: this.blankGanttRangeStartDate, hasTime: true }, this.timeZone));
    return this.chart.tree.extent ?? { start: blank, end: blank + 1 };
  }

  /** All rows over a span of days, in an element of that width that stands in no page yet. */
  drawPage(width: number, span?: Span): HTMLElement {
    // The page must show the latest rows, so a waiting build is done first. The class name is
    // copied for the styles that hang on it.
    this.#buildSoon.flush();
    const page = Object.assign(document.createElement('div'), { className: this.el.className });
    page.append(this.chart.drawPage(span ?? this.getRangeFromGanttTasks(), width));
    return page;
  }

  /** With a board, its tasks are offered as a table too. */
  showExporter(project?: Project): void {
    const options = { entityManager: this.entityManager, gantt: this, ...(project && { project }) };
    void openExporter(this, ({ ProjectExporter }) => new ProjectExporter(options));
  }

  override render(): this {
    this.el.className = `zuvo-gantt-wrapper ${this.getClasses()}`;
    super.render();
    // Comes after `super.render()`, so the chart stands in its slot before it begins.
    if (!this.#hasBegun) this.#begin();
    return this;
  }

  protected override template(): TemplateResult {
    const empty = this.#empty;
    const addTask = this.canCreateTask() ? () => this.addTask() : undefined;
    const loading = html`<p class="tray zuvo-gantt-loading" role="status">
      <span class="spinner small"></span>${i18n.getSingular('Loading...')}
    </p>`;
    // While archived tasks load, the notice takes the place of the controls.
    return html`${this.slot('chart')}${empty ? drawEmptyPlaceholder(empty.hiddenCount, addTask) : nothing}
    ${this.archived.state === 'loading' ? loading : drawControls(this)}`;
  }

  #begin(): void {
    const { chart } = this;
    // Must be set before `#build`, which calls `render` at its end; a flag still false there would
    // begin again without end.
    this.#hasBegun = true;
    chart.select(getSelection().taskId ?? undefined);
    this.#build();
    // The present is joined to the range, so that it is included even when all tasks lie in the
    // past or the future.
    chart.begin(join(this.getRangeFromGanttTasks(), { start: this.now, end: this.now }));
    const button = this.addView('add-entity', this.#addButton);
    this.#slots?.fill('create-entity-dropdown-wrapper', button.render(), this);
    this.after(0, () => this.maybeRenderOnboarding());
  }

  /**
   * Narrows the tasks step by step: own tasks outside archived groups, then those that pass the
   * filter, then those with dates if the others are hidden. Archived tasks take part only once
   * they are loaded.
   */
  #build(): void {
    const { chart, sortBy, allowParentlessTasks } = this;
    this.timeZone = localTimeZone();
    const passes = taskFilter(this.filterState);
    const living = this.getTasks().filterByNotInArchivedGroup(this.entityManager).models;
    const valid = living.filter((task) => (this.archived.state === 'loaded' || !task.isArchived()) && passes(task));
    const tasks = this.showUnscheduled ? valid : valid.filter((task) => task.hasStartAt() || task.hasDueAt());
    // By date there is a single list, so no parents are given.
    const parents = sortBy === 'CUSTOM' ? this.getParents() : [];
    const placeOf = (task: Task): TaskPlace => this.getPlaceOf(task);
    const links = this.getDependencies().map(({ id, attributes }) => ({
      id,
      source: attributes.predecessorTaskId,
      target: attributes.successorTaskId,
    }));
    chart.setData(buildRows({ tasks, parents, placeOf, allowParentlessTasks, sortBy, timeZone: this.timeZone }), links);
    // Counted before the tasks without dates were dropped: with three of them hidden and no
    // parents, `tasks` is empty and the count is 3. A single parent row is enough to keep the
    // placeholder away.
    this.#empty = tasks.length || parents.length ? undefined : { hiddenCount: valid.length };
    // The right to create tasks may have changed since, and with it whether the items are
    // disabled.
    this.#addButton.render();
    this.render();
  }
}
